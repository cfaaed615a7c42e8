/*
 * A button that shows a current value beside a decorative caret and hands each click to its
 * caller. It holds no state: the value, its look and the disabled flag come in as props, and the
 * new value has to come back the same way.
 */
import type { AriaAttributes, ReactNode } from "react";
import { IconEllipsis } from "../icons/index.ts";
import { classes } from "./classes.ts";

interface ValueButtonProps {
  value: ReactNode;
  /**
   * Adds a class and nothing more. The value is still drawn, so the caller passes whatever text
   * should stand for "nothing chosen".
   */
  isEmpty?: boolean;
  mono?: boolean;
  ariaLabel?: string | undefined;
  /**
   * Falls back to "dialog", so a caller that opens a list or a menu has to say so, or assistive
   * technology announces the wrong kind of popup.
   */
  hasPopup?: AriaAttributes["aria-haspopup"];
  fullWidth?: boolean;
  variant?: "chevron" | "field";
  disabled?: boolean | undefined;
  onClick: () => void;
}

/** Shows a value, and opens whatever changes it. A label replaces the value as its name, so it should hold both. */
export function ValueButton({
  value,
  isEmpty = false,
  mono = false,
  ariaLabel,
  hasPopup = "dialog",
  fullWidth = false,
  variant = "chevron",
  disabled,
  onClick,
}: ValueButtonProps) {
  const isField = variant === "field";
  const className = classes(
    "valbtn",
    isEmpty && "is-empty",
    fullWidth && "valbtn-full",
    isField && "value-field",
  );
  return (
    <button
      type="button"
      className={className}
      aria-haspopup={hasPopup}
      aria-label={ariaLabel}
      disabled={disabled}
      onClick={onClick}
    >
      <span className={mono ? "is-mono" : undefined}>{value}</span>
      <span className="caret" aria-hidden="true">
        {isField ? <IconEllipsis /> : "›"}
      </span>
    </button>
  );
}
