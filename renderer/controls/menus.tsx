import {
  autoUpdate,
  type FloatingContext,
  type FloatingFocusManagerProps,
  FloatingList,
  FloatingNode,
  FloatingPortal,
  useFloating,
  useFloatingNodeId,
  useInteractions,
  useListItem,
  useListNavigation,
  useTypeahead,
} from "@floating-ui/react";
import {
  type ComponentType,
  createContext,
  type ReactNode,
  type RefObject,
  use,
  useCallback,
  useRef,
  useState,
} from "react";
import { useT } from "../state/index.ts";
import { classes } from "./classes.ts";
import { FloatingFocus } from "./floating-focus.tsx";
import { IconChevronDown } from "./icons/marks.tsx";
import { stopGridKeys } from "./keys.ts";
import { listPlacement } from "./placement.ts";
import { Tooltip } from "./tooltip.tsx";
import { useListDismiss } from "./use-list-dismiss.ts";

/**
 * One entry of a drop-down or context menu. `Label` is what the menu can show: text, or an element where the page
 * draws one. A divider's other fields are ignored.
 */
export interface MenuItem<Label = ReactNode> {
  key: string;
  label: Label;
  /** Shown at the right; the menu doesn't listen for it. */
  shortcut?: string;
  disabled?: boolean;
  /** Carries the checked mark. */
  active?: boolean;
  divider?: boolean;
  /** Makes the entry a submenu (context menus only). */
  children?: MenuItem<Label>[];
  onSelect: () => void;
}

interface SplitButtonProps {
  label: string;
  icon: ReactNode;
  active: boolean;
  disabled?: boolean | undefined;
  onMainClick: () => void;
  options: readonly Pick<MenuItem, "key" | "label" | "active" | "onSelect">[];
  /** The shortcut of the usual kind. */
  keys?: string | undefined;
  /** Names the menu, where the label would not do. */
  menuLabel?: string | undefined;
}

/** A button for the usual kind of a thing, with a menu of the other kinds. */
export function SplitButton({
  label,
  icon,
  active,
  disabled = false,
  onMainClick,
  options,
  keys,
  menuLabel,
}: SplitButtonProps) {
  const { t } = useT();
  const [isOpen, setOpen] = useState(false);
  return (
    <span className={classes("split-button dropdown-anchor", active && "is-on")}>
      <Tooltip label={label} keys={keys} placement="bottom" disabled={isOpen}>
        <button
          type="button"
          className={classes("icon-btn split-button-main", active && "is-on")}
          aria-pressed={active}
          disabled={disabled}
          onClick={() => {
            setOpen(false);
            onMainClick();
          }}
        >
          {icon}
        </button>
      </Tooltip>
      <button
        type="button"
        className="split-button-caret"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-label={t("common.chooseKind", { label })}
        disabled={disabled}
        onClick={() => setOpen(!isOpen)}
      >
        <IconChevronDown size={10} />
      </button>
      {isOpen && (
        <DropdownMenu
          ariaLabel={menuLabel ?? label}
          items={options}
          onClose={() => setOpen(false)}
          returnFocus={false}
        />
      )}
    </span>
  );
}

interface DropdownMenuProps {
  items: readonly MenuItem[];
  onClose: () => void;
  ariaLabel: string;
  /** Whether the control that opened it by key has the focus again when the menu closes. */
  returnFocus?: boolean;
}

/**
 * A menu that drops from the element it stands in (class "dropdown-anchor"). It is open for as long as it
 * is mounted. Picking runs the entry first and then `onClose`.
 */
export function DropdownMenu({ items, onClose, ariaLabel, returnFocus = true }: DropdownMenuProps) {
  const entries = items.filter((item) => !item.divider);
  const chosen = entries.findIndex((item) => item.active && !item.disabled);
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  const rows = useMenuRows();
  const nodeId = useFloatingNodeId();
  const { refs, elements, context } = useFloating({
    nodeId,
    open: true,
    onOpenChange: (isOpen) => {
      if (!isOpen) onClose();
    },
    placement: "bottom-start",
    middleware: listPlacement({ distance: 4, minHeight: 120 }),
    whileElementsMounted: autoUpdate,
  });
  const { setReference } = refs;
  const hangOnParent = useCallback(
    (marker: HTMLElement | null) => setReference(marker?.parentElement ?? null),
    [setReference],
  );
  const { getFloatingProps, getItemProps } = useInteractions([
    useListDismiss(context),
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
        <MenuPanel
          context={context}
          focus={{ returnFocus, initialFocus: -1 }}
          ariaLabel={ariaLabel}
          panelProps={getFloatingProps({ onKeyDown: stopGridKeys })}
          items={items}
          rows={rows}
          navigation={{ activeIndex, getItemProps }}
          onPick={(item) => {
            item.onSelect();
            onClose();
          }}
        />
      )}
    </FloatingNode>
  );
}

/** What makes a button open the menu, and close it again. */
interface MenuTrigger {
  readonly "aria-haspopup": "menu";
  readonly "aria-expanded": boolean;
  readonly onClick: () => void;
}

interface MenuAnchorProps {
  /** Names the menu. */
  label: string;
  items: readonly MenuItem[];
  /** The button; it takes the trigger's properties. */
  children: (trigger: MenuTrigger) => ReactNode;
  /** As for the menu. */
  returnFocus?: boolean;
}

/** A button and the menu that drops from it. */
export function MenuAnchor({ label, items, children, returnFocus = true }: MenuAnchorProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <span className="dropdown-anchor">
      {children({
        "aria-haspopup": "menu",
        "aria-expanded": isOpen,
        onClick: () => setOpen(!isOpen),
      })}
      {isOpen && (
        <DropdownMenu
          ariaLabel={label}
          items={items}
          onClose={() => setOpen(false)}
          returnFocus={returnFocus}
        />
      )}
    </span>
  );
}

interface MenuPanelProps {
  context: FloatingContext;
  /** Where the keyboard goes when the panel opens and closes. */
  focus: Pick<FloatingFocusManagerProps, "initialFocus" | "returnFocus">;
  className?: string;
  ariaLabel: string | undefined;
  /** What the interactions of the menu add to the panel. */
  panelProps: Record<string, unknown>;
  items: readonly MenuItem[];
  rows: MenuRows;
  navigation: MenuNavigation;
  onPick: (item: MenuItem) => void;
  /** Draws the entries that have children. */
  Branch?: ComponentType<{ item: MenuItem; onPick: (item: MenuItem) => void }>;
}

/** A menu, or one level of it, over the page: its entries in order. */
export function MenuPanel({
  context,
  focus,
  className,
  ariaLabel,
  panelProps,
  items,
  rows,
  navigation,
  onPick,
  Branch,
}: MenuPanelProps) {
  return (
    <FloatingPortal>
      <FloatingFocus context={context} modal={false} {...focus}>
        <div
          ref={context.refs.setFloating}
          role="menu"
          className={classes("dropdown-menu", className)}
          aria-label={ariaLabel}
          style={context.floatingStyles}
          {...panelProps}
        >
          <MenuNavigationContext value={navigation}>
            <FloatingList elementsRef={rows.elements} labelsRef={rows.labels}>
              {items.map((item) => {
                if (item.divider) return <hr key={item.key} />;
                if (item.children && Branch) return <Branch key={item.key} item={item} onPick={onPick} />;
                return <MenuEntry key={item.key} item={item} onPick={onPick} />;
              })}
            </FloatingList>
          </MenuNavigationContext>
        </div>
      </FloatingFocus>
    </FloatingPortal>
  );
}

function MenuEntry({ item, onPick }: { item: MenuItem; onPick: (item: MenuItem) => void }) {
  const { ref, tabIndex, getItemProps } = useMenuRow(item);
  return (
    <button
      type="button"
      ref={ref}
      {...(item.active ? { role: "menuitemcheckbox", "aria-checked": true } : { role: "menuitem" })}
      className={item.active ? "dropdown-item is-active" : "dropdown-item"}
      disabled={item.disabled}
      tabIndex={tabIndex}
      {...getItemProps({ onClick: () => onPick(item) })}
    >
      <span>{item.label}</span>
      {item.shortcut && (
        <span className="shortcut" aria-hidden="true">
          {item.shortcut}
        </span>
      )}
    </button>
  );
}

interface MenuNavigation {
  activeIndex: number | null;
  getItemProps: ReturnType<typeof useInteractions>["getItemProps"];
}

const MenuNavigationContext = createContext<MenuNavigation>({
  activeIndex: null,
  getItemProps: (props) => ({ ...props }),
});

/** What the navigation and the typeahead of one level work on. */
interface MenuRows {
  elements: RefObject<(HTMLElement | null)[]>;
  labels: RefObject<(string | null)[]>;
}

export function useMenuRows(): MenuRows {
  return { elements: useRef([]), labels: useRef([]) };
}

/** A row's part in the navigation of its level; disabled rows are not found by typing. */
export function useMenuRow({ label, disabled }: MenuItem) {
  const { activeIndex, getItemProps } = use(MenuNavigationContext);
  const { ref, index } = useListItem({ label: typeof label === "string" && !disabled ? label : null });
  return { ref, getItemProps, tabIndex: index === activeIndex ? 0 : -1 };
}
