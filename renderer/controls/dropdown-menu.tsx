/*
 * Lays a menu below the element that it is rendered into, inside a portal so that no clipping
 * ancestor cuts it off. A hidden marker finds that element, and nothing else is drawn until it is
 * known. Arrow keys and typed letters move one shared `activeIndex`, which `MenuLevel` receives
 * along with the rows. Both a pick and a dismissal end in `onClose`, and the caller must then
 * unmount the menu.
 */
import {
  autoUpdate,
  FloatingFocusManager,
  FloatingNode,
  FloatingPortal,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useInteractions,
  useListNavigation,
  useTypeahead,
} from "@floating-ui/react";
import { useCallback, useState } from "react";
import { stopGridKeys } from "./keys.ts";
import { type MenuItem, MenuLevel, useMenuRows } from "./menu-level.tsx";
import { listPlacement } from "./placement.ts";

interface DropdownMenuProps {
  items: readonly MenuItem[];
  onClose: () => void;
  ariaLabel: string;
}

/**
 * A menu that drops from the element it stands in (class "dropdown-anchor"). It is open for as long as it
 * is mounted. Picking runs the entry first and then `onClose`.
 */
export function DropdownMenu({ items, onClose, ariaLabel }: DropdownMenuProps) {
  // Indexes count entries without dividers: for A, a divider and a chosen B, `chosen` is 1, not 2.
  // A disabled entry never counts as chosen.
  const entries = items.filter((item) => !item.divider);
  const chosen = entries.findIndex((item) => item.active && !item.disabled);
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  const rows = useMenuRows();
  const nodeId = useFloatingNodeId();
  const { refs, elements, floatingStyles, context } = useFloating({
    nodeId,
    open: true,
    // `open` is fixed at true, so a dismissal changes nothing here and is only passed on.
    onOpenChange: (isOpen) => {
      if (!isOpen) onClose();
    },
    placement: "bottom-start",
    middleware: listPlacement({ distance: 4, minHeight: 120 }),
    whileElementsMounted: autoUpdate,
  });
  const { setReference } = refs;
  // Has to stay the same function between renders. React calls a changed ref with null and then
  // with the element, which would clear the reference and set it again each time.
  const hangOnParent = useCallback(
    (marker: HTMLElement | null) => setReference(marker?.parentElement ?? null),
    [setReference],
  );
  const { getFloatingProps, getItemProps } = useInteractions([
    useDismiss(context),
    useListNavigation(context, {
      listRef: rows.elements,
      activeIndex,
      selectedIndex: chosen === -1 ? null : chosen,
      onNavigate: setActiveIndex,
      loop: true,
      focusItemOnOpen: true,
    }),
    useTypeahead(context, { listRef: rows.labels, activeIndex, onMatch: setActiveIndex }),
  ]);

  return (
    <FloatingNode id={nodeId}>
      <span hidden ref={hangOnParent} />
      {elements.reference && (
        <FloatingPortal>
          <FloatingFocusManager context={context} modal={false} returnFocus={false} initialFocus={-1}>
            <div
              ref={refs.setFloating}
              role="menu"
              className="dropdown-menu"
              aria-label={ariaLabel}
              style={floatingStyles}
              {...getFloatingProps({ onKeyDown: stopGridKeys })}
            >
              <MenuLevel
                items={items}
                rows={rows}
                navigation={{ activeIndex, getItemProps }}
                onPick={(item) => {
                  item.onSelect();
                  onClose();
                }}
              />
            </div>
          </FloatingFocusManager>
        </FloatingPortal>
      )}
    </FloatingNode>
  );
}
