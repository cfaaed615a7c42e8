/*
 * Opens a menu at the pointer, with submenus to any depth. The root menu and each submenu set up
 * their own floating panel, highlighted row and keyboard handling, then hand these to `MenuPanel`
 * together with `SubMenu` as the component for branches. A pick travels up through the same
 * `onPick` at every level and ends in the root, which closes before it runs the entry. Submenus of
 * one level tell each other of their opening through the events of the shared floating tree.
 */
import {
  autoUpdate,
  FloatingNode,
  FloatingTree,
  safePolygon,
  useClick,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useFloatingParentNodeId,
  useFloatingTree,
  useHover,
  useInteractions,
  useListNavigation,
  useMergeRefs,
  useTypeahead,
} from "@floating-ui/react";
import { type KeyboardEvent, useEffect, useLayoutEffect, useState } from "react";
import { classes } from "./classes.ts";
import { IconChevronRight } from "./icons/marks.tsx";
import { type MenuItem, MenuPanel, useMenuRow, useMenuRows } from "./menus.tsx";
import { listPlacement } from "./placement.ts";
import { useListDismiss } from "./use-list-dismiss.ts";

interface ContextMenuProps {
  /** The pointer's place in the window. */
  x: number;
  y: number;
  items: readonly MenuItem[];
  onClose: () => void;
  ariaLabel: string;
}

/**
 * The menu of a right click. It is open for as long as it is mounted. Picking anywhere in it calls
 * `onClose` first and then runs the entry.
 */
export function ContextMenu(props: ContextMenuProps) {
  return (
    <FloatingTree>
      <RootMenu {...props} />
    </FloatingTree>
  );
}

function RootMenu({ x, y, items, onClose, ariaLabel }: ContextMenuProps) {
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  const rows = useMenuRows();
  const nodeId = useFloatingNodeId();
  const { refs, context } = useFloating({
    nodeId,
    open: true,
    // `open` is fixed, so a wish to close can only be passed on; the menu goes away when the
    // caller unmounts it.
    onOpenChange: (isOpen) => {
      if (!isOpen) onClose();
    },
    placement: "bottom-start",
    middleware: listPlacement({ distance: 2, minHeight: 120 }),
  });
  const { getFloatingProps, getItemProps } = useInteractions([
    useListDismiss(context),
    useListNavigation(context, {
      listRef: rows.elements,
      activeIndex,
      onNavigate: setActiveIndex,
      loop: true,
      focusItemOnOpen: false,
    }),
    useTypeahead(context, { listRef: rows.labels, activeIndex, onMatch: setActiveIndex }),
  ]);

  const { setPositionReference } = refs;
  // There is no element to anchor to, so a rectangle without size at the pointer stands in for
  // one. A layout effect sets it before the browser paints, and again when the point changes.
  useLayoutEffect(() => {
    setPositionReference({ getBoundingClientRect: () => new DOMRect(x, y) });
  }, [setPositionReference, x, y]);

  function pick(item: MenuItem) {
    onClose();
    item.onSelect();
  }

  return (
    <FloatingNode id={nodeId}>
      <MenuPanel
        context={context}
        focus={{ initialFocus: refs.floating }}
        className="context-menu"
        ariaLabel={ariaLabel}
        panelProps={getFloatingProps({ onKeyDown: keepKeys })}
        items={items}
        rows={rows}
        navigation={{ activeIndex, getItemProps }}
        onPick={pick}
        Branch={SubMenu}
      />
    </FloatingNode>
  );
}

/**
 * Plays two parts: `row` makes its button an entry of the menu around it, while `rows` holds the
 * entries of its own panel.
 */
function SubMenu({ item, onPick }: { item: MenuItem; onPick: (item: MenuItem) => void }) {
  const [isOpen, setOpen] = useState(false);
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  const rows = useMenuRows();
  const row = useMenuRow(item);
  const nodeId = useFloatingNodeId();
  useOnlyOpenSibling(nodeId, isOpen, setOpen);

  const { refs, context } = useFloating({
    nodeId,
    open: isOpen,
    onOpenChange: setOpen,
    placement: "right-start",
    middleware: listPlacement({ distance: { mainAxis: 0, alignmentAxis: -5 }, minHeight: 120 }),
    whileElementsMounted: autoUpdate,
  });
  // The mouse opens by hovering, other input by pressing, and a second press doesn't close. The
  // safe polygon lets the pointer cut across neighbouring entries on its way to the panel. Escape
  // closes just the innermost level, whereas a press outside closes them all. `nested` adds the
  // arrow keys that go into a submenu and back out.
  const { getReferenceProps, getFloatingProps, getItemProps } = useInteractions([
    useHover(context, {
      enabled: !item.disabled,
      delay: { open: SUBMENU_DELAY },
      handleClose: safePolygon({ blockPointerEvents: true }),
    }),
    useClick(context, { enabled: !item.disabled, event: "mousedown", toggle: false, ignoreMouse: true }),
    useDismiss(context, { bubbles: { escapeKey: false, outsidePress: true } }),
    useListNavigation(context, {
      listRef: rows.elements,
      activeIndex,
      onNavigate: setActiveIndex,
      nested: true,
      loop: true,
    }),
    useTypeahead(context, {
      listRef: rows.labels,
      activeIndex,
      // Typing is also heard on the trigger, where the letters are meant for the menu around it.
      // Without this check a closed submenu would move its own highlight.
      onMatch: (index) => isOpen && setActiveIndex(index),
    }),
  ]);

  // The panel takes no focus when it opens, so hovering leaves the keyboard where it was; the list
  // navigation moves focus in when keys are used.
  return (
    <FloatingNode id={nodeId}>
      <button
        type="button"
        ref={useMergeRefs([row.ref, refs.setReference])}
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        className={classes("dropdown-item dropdown-submenu-trigger", isOpen && "is-open")}
        disabled={item.disabled}
        tabIndex={row.tabIndex}
        {...getReferenceProps(row.getItemProps())}
      >
        <span>{item.label}</span>
        <span className="shortcut">
          <IconChevronRight />
        </span>
      </button>
      {isOpen && (
        <MenuPanel
          context={context}
          focus={{ initialFocus: -1, returnFocus: false }}
          className="context-menu context-submenu"
          ariaLabel={typeof item.label === "string" ? item.label : undefined}
          panelProps={getFloatingProps({ onKeyDown: keepKeys })}
          items={item.children ?? []}
          rows={rows}
          navigation={{ activeIndex, getItemProps }}
          onPick={onPick}
          Branch={SubMenu}
        />
      )}
    </FloatingNode>
  );
}

/** Milliseconds for which the pointer rests on an entry before its submenu opens. */
const SUBMENU_DELAY = 75;

/** Closes a submenu when another one of the same level opens. */
function useOnlyOpenSibling(nodeId: string | undefined, isOpen: boolean, setOpen: (open: boolean) => void) {
  const tree = useFloatingTree();
  // Read outside this submenu's own `FloatingNode`, so it names the menu around it, which is the
  // same for all siblings.
  const parentId = useFloatingParentNodeId();
  useEffect(() => {
    const events = tree?.events;
    const closeForSibling = (opened: { nodeId: string; parentId: string | null }) => {
      // If A and B share a parent and B opens, A closes; B skips its own event by its id. A
      // submenu within A has another parent and doesn't react, but goes when A's panel is
      // unmounted.
      if (opened.nodeId !== nodeId && opened.parentId === parentId) setOpen(false);
    };
    events?.on("menuopen", closeForSibling);
    return () => events?.off("menuopen", closeForSibling);
  }, [tree, nodeId, parentId, setOpen]);
  // Only an opening is announced; closing concerns no sibling.
  useEffect(() => {
    if (isOpen) tree?.events.emit("menuopen", { nodeId, parentId });
  }, [tree, isOpen, nodeId, parentId]);
}

/** Escape passes, to close one level; everything else, Tab included, stays in the menu. */
function keepKeys(event: KeyboardEvent) {
  if (event.key === "Escape") return;
  if (event.key === "Tab") event.preventDefault();
  // React events bubble through the component tree, portals included, so a key used in a submenu
  // would otherwise be handled again by the menu around it.
  event.stopPropagation();
}
