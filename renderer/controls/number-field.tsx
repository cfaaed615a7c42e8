/*
 * Lets the user edit a number as text, in a draft kept apart from the committed `value`. Typing,
 * the keys and a sideways drag change only the draft; Enter, leaving the field or releasing the
 * drag turns it into a commit, while the stepper buttons commit directly. Every commit goes
 * through one function, which clamps, drops the draft and reports only a real change. The
 * component never stores the new number itself, so the caller has to pass it back as `value`.
 */
import { clamp } from "@quavrelle/model";
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from "react";
import { useT } from "../i18n/index.ts";
import { IconChevronDown, IconChevronUp } from "../icons/index.ts";
import { classes } from "./classes.ts";
import { defaultParse } from "./default-parse.ts";
import { isComposing } from "./keys.ts";
import { selectOnEntry } from "./select-on-entry.ts";
import { useDraft } from "./use-draft.ts";

/** A drag counts from this many pixels on; less is a click into the field. */
const SCRUB_THRESHOLD = 3;
/**
 * Shift makes an arrow key or a dragged pixel count tenfold. The stepper buttons do not use this.
 */
const stepFactor = (event: { shiftKey: boolean }) => (event.shiftKey ? 10 : 1);

export interface NumberFieldProps {
  value: number;
  min: number;
  max: number;
  step?: number;
  /** Called with a value within the bounds that differs from `value`. */
  onCommit: (value: number) => void;
  ariaLabel?: string | undefined;
  width?: number | string | undefined;
  prefix?: ReactNode;
  suffix?: ReactNode;
  /** A sideways drag on the field changes the value, one pixel a step. */
  scrub?: boolean;
  format?: ((value: number) => string) | undefined;
  /** Reads what was typed; gives nothing for what is no value. */
  parse?: ((text: string) => number | null | undefined) | undefined;
  hideStepper?: boolean;
  compact?: boolean;
  id?: string | undefined;
  disabled?: boolean | undefined;
}

/**
 * A number to type, step or drag. Typing commits on Enter and on leaving; what is out of bounds reverts, and so does
 * what the caller refuses.
 */
export function NumberField({
  value,
  min,
  max,
  step = 1,
  onCommit,
  ariaLabel,
  width,
  prefix,
  suffix,
  scrub = false,
  format,
  parse = defaultParse,
  hideStepper = false,
  compact = false,
  id,
  disabled = false,
}: NumberFieldProps) {
  const { t } = useT();
  // This text is also what the draft is compared with and what `parse` reads back after an arrow
  // key, so a `format` that adds a unit needs a `parse` that understands it.
  const display = format ?? String;
  const [draft, setDraft] = useDraft(value, display);
  const input = useRef<HTMLInputElement>(null);
  // Null while no press is being followed. `to` stays null until the press has become a drag,
  // which is how the release tells a drag from a click.
  const drag = useRef<{ startX: number; startValue: number; to: number | null } | null>(null);

  // The steppers rely on the clamping: at 98 with a step of 5 and a maximum of 100, 103 arrives
  // here and 100 is committed. The draft goes first, so that a value the caller refuses does not
  // stay on display.
  function commit(next: number) {
    const clamped = clamp(next, min, max);
    setDraft(null);
    if (clamped !== value) onCommit(clamped);
  }

  // Null, undefined and NaN from `parse` all become null, which leaves callers one case to test. A
  // typed 0 is kept.
  function typedNumber(): number | null {
    const typed = parse(draft) ?? Number.NaN;
    return Number.isNaN(typed) ? null : typed;
  }

  function commitDraft() {
    // Compares texts, not numbers. Where `format` shows 1.234 as "1.23", merely leaving the field
    // must not commit the rounded 1.23.
    if (draft === display(value)) return;
    const typed = typedNumber();
    if (typed === null || typed < min || typed > max) setDraft(null);
    else commit(typed);
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    // Starts from the typed number, or from `value` where the text is none: with "12" typed and a
    // step of 1, Shift and ArrowUp give 22. The result is still a draft.
    const nudge = (sign: number) =>
      display(clamp((typedNumber() ?? value) + sign * stepFactor(event) * step, min, max));
    const drafts: Record<string, () => string> = {
      Escape: () => display(value),
      ArrowUp: () => nudge(1),
      ArrowDown: () => nudge(-1),
      Home: () => display(min),
      End: () => display(max),
    };
    if (event.key === "Enter") {
      // Without anything to commit, the key is left to the form around the field.
      if (draft !== display(value)) event.preventDefault();
      commitDraft();
    } else if (Object.hasOwn(drafts, event.key)) {
      const next = drafts[event.key]!();
      // An Escape that has nothing to take back is left to the dialog around the field.
      if (event.key !== "Escape" || next !== draft) event.preventDefault();
      setDraft(next);
    }
  }

  function startScrub(event: PointerEvent<HTMLElement>) {
    // The stepper buttons lie inside the same span, so their presses bubble up to here and must be
    // left to their own click.
    const isOnField = !(event.target as Element).closest("button");
    if (!scrub || disabled || event.button !== 0 || !isOnField) return;
    // In a field that has the focus already, a press is for the caret and the selection.
    if (document.activeElement === input.current) return;
    event.preventDefault();
    // Moves and the release keep coming to the span when the pointer leaves it.
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { startX: event.clientX, startValue: value, to: null };
  }

  function moveScrub(event: PointerEvent<HTMLElement>) {
    if (!drag.current) return;
    const distance = event.clientX - drag.current.startX;
    // The threshold holds only until the drag has begun; after that, small distances count too, so
    // that the user can drag back to the start.
    if (drag.current.to === null && Math.abs(distance) < SCRUB_THRESHOLD) return;
    // Measured from the start of the drag, so rounding does not add up. From 40 with a step of 1,
    // 12 pixels to the right give 52; with Shift held, the whole distance counts tenfold and gives
    // 160 before clamping.
    const moved = drag.current.startValue + Math.round(distance) * step * stepFactor(event);
    drag.current.to = clamp(moved, min, max);
    setDraft(display(drag.current.to));
  }

  function endScrub() {
    const ended = drag.current;
    drag.current = null;
    if (!ended) return;
    if (ended.to !== null) return commit(ended.to);
    // The press stayed a click. Its default was prevented at the start, so the focus is set here,
    // and `selectOnEntry` then selects the number.
    input.current?.focus();
  }

  // When the browser takes the pointer away, the dragged value is dropped without a commit.
  function cancelScrub() {
    if (drag.current) setDraft(null);
    drag.current = null;
  }

  const className = classes(
    "numfield",
    compact && "is-compact",
    scrub && "is-scrub",
    disabled && "is-disabled",
  );
  return (
    <span
      className={className}
      style={{ width }}
      onPointerDown={startScrub}
      onPointerMove={moveScrub}
      onPointerUp={endScrub}
      onPointerCancel={cancelScrub}
    >
      {prefix != null && <span className="affix">{prefix}</span>}
      <input
        ref={input}
        id={id}
        type="text"
        inputMode="numeric"
        role="spinbutton"
        aria-label={ariaLabel}
        aria-valuenow={value}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuetext={format?.(value)}
        disabled={disabled}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onBlur={commitDraft}
        onKeyDown={handleKeyDown}
        {...selectOnEntry}
      />
      {suffix != null && <span className="affix">{suffix}</span>}
      {!hideStepper && (
        <span className="steps">
          <button
            type="button"
            tabIndex={-1}
            aria-label={t("common.increase")}
            disabled={disabled || value >= max}
            onClick={() => commit(value + step)}
          >
            <IconChevronUp size={9} />
          </button>
          <button
            type="button"
            tabIndex={-1}
            aria-label={t("common.decrease")}
            disabled={disabled || value <= min}
            onClick={() => commit(value - step)}
          >
            <IconChevronDown size={9} />
          </button>
        </span>
      )}
    </span>
  );
}
