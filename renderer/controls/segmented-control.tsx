/*
 * Renders options as a radio group of buttons in which the caller holds the chosen value. A click
 * or an arrow key reports an option through `onChange`; the arrow keys also move the focus, using
 * the button elements collected by index while rendering.
 */
import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { classes } from "./classes.ts";

const DIRECTIONS: Record<string, 1 | -1> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

export interface SegmentedOption<T> {
  value: T;
  label: ReactNode;
  title?: string | undefined;
  ariaLabel?: string | undefined;
}

interface SegmentedControlProps<T> {
  /**
   * `NoInfer` lets `value` alone decide `T`, so an option of another type is an error instead of
   * widening it.
   */
  options: readonly SegmentedOption<NoInfer<T>>[];
  value: T;
  /** Also called when the chosen option is chosen again. */
  onChange: (value: T) => void;
  ariaLabel?: string | undefined;
  className?: string | undefined;
  size?: "md" | "sm";
  disabled?: boolean | undefined;
}

/** One of a few, side by side. One tab stop; the arrow keys move and choose. */
export function SegmentedControl<T>({
  options,
  value,
  onChange,
  ariaLabel,
  className,
  size = "md",
  disabled,
}: SegmentedControlProps<T>) {
  const buttons = useRef<(HTMLButtonElement | null)[]>([]);
  // Found by identity, and -1 when no option matches. Then none is checked, and the first button
  // becomes the tab stop so that the group stays reachable by keyboard.
  const chosen = options.findIndex((option) => option.value === value);

  function handleKeyDown(event: KeyboardEvent, index: number) {
    const direction = DIRECTIONS[event.key];
    if (!direction) return;
    event.preventDefault();
    // Wraps at both ends. The added length keeps the sum from going negative: of three options,
    // ArrowLeft on the first gives (0 - 1 + 3) % 3 = 2.
    const next = (index + direction + options.length) % options.length;
    buttons.current[next]?.focus();
    onChange(options[next]!.value);
  }

  return (
    <div
      className={classes("segmented", size === "sm" && "is-sm", className)}
      role="radiogroup"
      aria-label={ariaLabel}
    >
      {options.map((option, i) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold an icon
        <button
          key={i}
          type="button"
          ref={(button) => {
            // React passes null when a button goes away, hence the optional call where the focus
            // is set.
            buttons.current[i] = button;
          }}
          role="radio"
          aria-checked={i === chosen}
          aria-label={option.ariaLabel}
          title={option.title}
          tabIndex={i === Math.max(chosen, 0) ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(option.value)}
          onKeyDown={(event) => handleKeyDown(event, i)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
