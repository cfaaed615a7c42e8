/**
 * One entry of a drop-down or context menu. `Label` is what the menu can show: text, or an element where the page
 * draws one. A divider's other fields are ignored.
 */
export interface MenuItem<Label = string> {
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
