import { type ReactNode, useState } from "react";
import { DropdownMenu } from "./dropdown-menu.tsx";
import type { MenuItem } from "./menu-level.tsx";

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
}

/** A button and the menu that drops from it. */
export function MenuAnchor({ label, items, children }: MenuAnchorProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <span className="dropdown-anchor">
      {children({
        "aria-haspopup": "menu",
        "aria-expanded": isOpen,
        onClick: () => setOpen(!isOpen),
      })}
      {isOpen && <DropdownMenu ariaLabel={label} items={items} onClose={() => setOpen(false)} />}
    </span>
  );
}
