/*
 * Draws one level of a menu and ties its rows to Floating UI's navigation and typeahead.
 * `MenuLevel` passes the caller's navigation down by context, and each row registers itself in the
 * surrounding list, which fills the arrays from `useMenuRows`. The caller's navigation hooks must
 * work on those same arrays.
 */
import { FloatingList, type useInteractions, useListItem } from "@floating-ui/react";
import { type ComponentType, createContext, type ReactNode, type RefObject, use, useRef } from "react";

import type { MenuItem as Entry } from "../contracts/index.ts";

/** One entry of a menu, whose label may be an element. */
export type MenuItem = Entry<ReactNode>;

interface MenuNavigation {
  activeIndex: number | null;
  getItemProps: ReturnType<typeof useInteractions>["getItemProps"];
}

const MenuNavigationContext = createContext<MenuNavigation>({
  activeIndex: null,
  // Outside a `MenuLevel` a row gets its own props back, with no navigation handlers added.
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
  // A null label keeps the row in the list and its index, but gives typeahead nothing to match.
  // Labels that are elements count as null too.
  const { ref, index } = useListItem({ label: typeof label === "string" && !disabled ? label : null });
  // Only the active row is a Tab stop; the others take focus from code alone.
  return { ref, getItemProps, tabIndex: index === activeIndex ? 0 : -1 };
}

interface MenuLevelProps {
  items: readonly MenuItem[];
  rows: MenuRows;
  navigation: MenuNavigation;
  /**
   * Rows don't call `onSelect` themselves; whoever passes `onPick` has to.
   */
  onPick: (item: MenuItem) => void;
  /** Draws the entries that have children. */
  Branch?: ComponentType<{ item: MenuItem; onPick: (item: MenuItem) => void }>;
}

/** The entries of one level, in order. */
export function MenuLevel({ items, rows, navigation, onPick, Branch }: MenuLevelProps) {
  return (
    <MenuNavigationContext value={navigation}>
      <FloatingList elementsRef={rows.elements} labelsRef={rows.labels}>
        {items.map((item) => {
          // Dividers never register, so indexes skip them: in entry, divider, entry, the last one
          // has index 1.
          if (item.divider) return <hr key={item.key} />;
          // Without a `Branch`, an entry with children is drawn as a plain button.
          if (item.children && Branch) return <Branch key={item.key} item={item} onPick={onPick} />;
          return <MenuEntry key={item.key} item={item} onPick={onPick} />;
        })}
      </FloatingList>
    </MenuNavigationContext>
  );
}

function MenuEntry({ item, onPick }: { item: MenuItem; onPick: (item: MenuItem) => void }) {
  // The click handler goes through `getItemProps` so that it is merged with the navigation's
  // handlers rather than replacing them.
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
