/*
 * Renders a button that toggles a dropdown menu, which is mounted only while open and asks to be
 * closed through its own callback.
 */
import { type ComponentProps, useState } from "react";
import { DropdownMenu, type MenuItem, Tooltip } from "../../controls/index.ts";

interface MenuButtonProps extends Omit<ComponentProps<"button">, "type"> {
  menuLabel: string;
  items: readonly MenuItem[];
  hint?: string;
}

/** A button that a menu drops from. */
export function MenuButton({ menuLabel, items, hint, ...button }: MenuButtonProps) {
  const [isOpen, setOpen] = useState(false);
  // `button` is spread last and wins over the attributes before it, so an `onClick` from the
  // caller would replace the toggle.
  return (
    <span className="dropdown-anchor">
      <Tooltip label={hint} describeOnly>
        <button
          type="button"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          {...button}
        />
      </Tooltip>
      {isOpen && <DropdownMenu ariaLabel={menuLabel} items={items} onClose={() => setOpen(false)} />}
    </span>
  );
}
