/*
 * Draws two buttons side by side: the main one runs the caller's action, and the caret opens and
 * closes a menu of alternatives. Whether that menu is open is the only state held here; what
 * counts as active comes from the caller. While the menu is open, the main button's tooltip is
 * switched off.
 */
import { type ReactNode, useState } from "react";
import { useT } from "../i18n/index.ts";
import { classes } from "./classes.ts";
import { DropdownMenu } from "./dropdown-menu.tsx";
import type { MenuItem } from "./menu-level.tsx";
import { Tooltip } from "./tooltip.tsx";

interface SplitButtonProps {
  label: string;
  icon: ReactNode;
  active: boolean;
  disabled?: boolean | undefined;
  onMainClick: () => void;
  /**
   * Each option brings its own `onSelect`, and the list goes to the menu as it is, so a choice
   * never passes through `onMainClick`.
   */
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
            // The main button still works while the menu is open, so a press closes the menu
            // before the caller's action runs.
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
        ▾
      </button>
      {isOpen && (
        <DropdownMenu ariaLabel={menuLabel ?? label} items={options} onClose={() => setOpen(false)} />
      )}
    </span>
  );
}
