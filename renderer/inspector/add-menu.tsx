import { useRef, useState } from "react";
import { DropdownMenu, InspectorSquareButton, type MenuItem } from "../controls/index.ts";

interface AddMenuProps {
  label: string;
  items: readonly MenuItem[];
  disabled?: boolean;
}

/** The "+" of a list, with a menu of what can be added. */
export function AddMenu({ label, items, disabled = false }: AddMenuProps) {
  const [isOpen, setOpen] = useState(false);
  const anchor = useRef<HTMLSpanElement>(null);
  const close = () => {
    setOpen(false);
    // Whoever works by keyboard goes on from here.
    anchor.current?.querySelector("button")?.focus();
  };
  return (
    <span ref={anchor} className="dropdown-anchor">
      <InspectorSquareButton
        kind="add"
        label={label}
        boxed
        disabled={disabled}
        expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && <DropdownMenu ariaLabel={label} items={items} onClose={close} />}
    </span>
  );
}
