import { clamp, MAX_TEXT_LENGTH } from "@quavrelle/model";
import {
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  use,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useT } from "../state/index.ts";
import { classes } from "./classes.ts";
import { regionOf } from "./focus.ts";
import { Hint } from "./hint.tsx";
import { IconChevronDown, IconChevronUp } from "./icons/marks.tsx";
import { isComposing } from "./keys.ts";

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
  const display = format ?? String;
  const [draft, setDraft] = useDraft(value, display);
  const submitsAtOnce = use(SubmitsAtOnce);
  const input = useRef<HTMLInputElement>(null);
  useKeptSelection(input, value);

  function commit(next: number) {
    const clamped = clamp(next, min, max);
    setDraft(null);
    if (clamped !== value) onCommit(clamped);
  }

  function typedNumber(): number | null {
    const typed = parse(draft) ?? Number.NaN;
    return Number.isNaN(typed) ? null : typed;
  }

  /** False when what was typed is no value for the field. */
  function commitDraft(): boolean {
    if (draft === display(value)) return true;
    const typed = typedNumber();
    const isValue = typed !== null && typed >= min && typed <= max;
    if (isValue) commit(typed);
    else setDraft(null);
    return isValue;
  }

  function handleKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposing(event)) return;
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
      const isForForm = submitsAtOnce || draft === display(value);
      const isValue = commitDraft();
      if (!isValue || !isForForm) event.preventDefault();
      // Who clicked into the field would leave it by this key, with the old number.
      if (!isValue) event.stopPropagation();
      selectAgain(event);
    } else if (Object.hasOwn(drafts, event.key)) {
      const next = drafts[event.key]!();
      if (event.key !== "Escape") event.preventDefault();
      else if (next !== draft) keepEscape(event);
      setDraft(next);
    }
  }

  const scrubHandlers = useScrub({
    input,
    value,
    isEnabled: scrub && !disabled,
    valueAfter: (start, steps) => clamp(start + steps * step, min, max),
    onMove: (moved) => setDraft(moved === null ? null : display(moved)),
    onEnd: commit,
  });

  const className = classes(
    "numfield",
    compact && "is-compact",
    scrub && "is-scrub",
    disabled && "is-disabled",
  );
  return (
    <span className={className} style={{ width }} {...entryFromBeside} {...scrubHandlers}>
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
        onBlur={() => commitDraft()}
        onKeyDown={handleKeyDown}
        {...selectOnEntry}
      />
      {suffix != null && <span className="affix">{suffix}</span>}
      {!hideStepper && (
        <span className="steps">
          <Arrow isUp size={9} disabled={disabled || value >= max} onClick={() => commit(value + step)} />
          <Arrow size={9} disabled={disabled || value <= min} onClick={() => commit(value - step)} />
        </span>
      )}
    </span>
  );
}

interface ScrubOptions {
  input: RefObject<HTMLInputElement | null>;
  value: number;
  isEnabled: boolean;
  valueAfter: (start: number, steps: number) => number;
  /** Hears where the drag stands, and null when it is given up. */
  onMove: (value: number | null) => void;
  onEnd: (value: number) => void;
}

/**
 * Handlers for a number that is dragged sideways, one step a pixel: from anywhere on its field but the buttons, and not
 * while somebody types there. A press without a drag goes into the input.
 */
function useScrub({ input, value, isEnabled, valueAfter, onMove, onEnd }: ScrubOptions) {
  const drag = useRef<{ startX: number; startValue: number; to: number | null } | null>(null);
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      const isOnField = !(event.target as Element).closest("button");
      if (!isEnabled || event.button !== 0 || !isOnField || document.activeElement === input.current) return;
      event.preventDefault();
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { startX: event.clientX, startValue: value, to: null };
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (!drag.current) return;
      const distance = event.clientX - drag.current.startX;
      if (drag.current.to === null && Math.abs(distance) < SCRUB_THRESHOLD) return;
      drag.current.to = valueAfter(drag.current.startValue, Math.round(distance) * stepFactor(event));
      onMove(drag.current.to);
    },
    onPointerUp: () => {
      const ended = drag.current;
      drag.current = null;
      if (!ended) return;
      if (ended.to === null) input.current?.focus();
      else onEnd(ended.to);
    },
    onPointerCancel: () => {
      if (drag.current) onMove(null);
      drag.current = null;
    },
  };
}

/** A drag counts from this many pixels on; less is a click into the field. */
const SCRUB_THRESHOLD = 3;
const stepFactor = (event: { shiftKey: boolean }) => (event.shiftKey ? 10 : 1);

interface StepperInputProps {
  value: number;
  min: number;
  max: number;
  step?: number;
  onCommit: (value: number) => void;
  /** Told the value that the typed text would have, and null for none and when the typing is over. */
  onType?: (value: number | null) => void;
  ariaLabel?: string | undefined;
  disabled?: boolean;
  /** Ready to be typed over when it appears. */
  autoFocus?: boolean;
  /** With it the value is shown in this form, and only the buttons change it. */
  format?: (value: number) => string;
  prefix?: ReactNode;
}

/** A whole number with two wide keys. Typing commits on Enter and on leaving, and Escape takes it back. */
export function StepperInput({
  value,
  min,
  max,
  step = 1,
  onCommit,
  onType,
  ariaLabel,
  disabled = false,
  autoFocus = false,
  format,
  prefix,
}: StepperInputProps) {
  const [draft, setDraft] = useDraft(value, String);
  const submitsAtOnce = use(SubmitsAtOnce);

  /** The value that the text would have; null when that is none for the field. */
  function numberIn(text: string): number | null {
    const typed = defaultParse(text);
    return typed !== null && typed >= min && typed <= max ? typed : null;
  }

  function dropDraft() {
    setDraft(null);
    onType?.(null);
  }

  /** False when what was typed is no value for the field. */
  function commitDraft(): boolean {
    const typed = numberIn(draft);
    dropDraft();
    if (typed !== null && typed !== value) onCommit(typed);
    return typed !== null;
  }

  function handleKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    // Without anything to commit or to take back, the keys are left to the dialog around the field.
    if (isComposing(event) || draft === String(value)) return;
    if (event.key === "Enter") {
      if (!commitDraft() || !submitsAtOnce) event.preventDefault();
      selectAgain(event);
    } else if (event.key === "Escape") {
      keepEscape(event);
      dropDraft();
    }
  }

  function stepBy(distance: number) {
    const next = clamp(value + distance, min, max);
    if (next !== value) onCommit(next);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <span
      className={disabled ? "stepper is-disabled" : "stepper"}
      role="group"
      aria-label={ariaLabel}
      {...entryFromBeside}
    >
      {prefix != null && <span className="affix">{prefix}</span>}
      {format ? (
        <output aria-live="off">{format(value)}</output>
      ) : (
        <input
          type="number"
          aria-label={ariaLabel}
          min={min}
          max={max}
          step={step}
          disabled={disabled}
          // biome-ignore lint/a11y/noAutofocus: only dialogs ask for it, for what they are opened to change
          autoFocus={autoFocus}
          value={draft}
          onChange={({ target }) => {
            setDraft(target.value);
            onType?.(numberIn(target.value));
          }}
          onBlur={commitDraft}
          onKeyDown={handleKeyDown}
          {...selectOnEntry}
        />
      )}
      <Arrow
        size={10}
        isStop={format !== undefined}
        disabled={disabled || value <= min}
        onClick={() => stepBy(-step)}
      />
      <Arrow
        isUp
        size={10}
        isStop={format !== undefined}
        disabled={disabled || value >= max}
        onClick={() => stepBy(step)}
      />
    </span>
  );
}

interface ArrowProps {
  isUp?: boolean;
  size: number;
  /** Whether Tab leads to it. Beside an input the arrow keys do the same. */
  isStop?: boolean;
  disabled: boolean;
  onClick: () => void;
}

/** A button that makes a number one step larger or smaller. After a click in a dialog, Enter is for the dialog. */
function Arrow({ isUp = false, size, isStop = false, disabled, onClick }: ArrowProps) {
  const { t } = useT();
  const Icon = isUp ? IconChevronUp : IconChevronDown;
  return (
    <button
      type="button"
      tabIndex={isStop ? 0 : -1}
      aria-label={t(isUp ? "common.increase" : "common.decrease")}
      disabled={disabled}
      onMouseDown={focusDialog}
      onClick={onClick}
    >
      <Icon size={size} />
    </button>
  );
}

function focusDialog(event: MouseEvent<HTMLElement>): void {
  const dialog = event.currentTarget.closest<HTMLElement>('[role="dialog"]');
  if (event.button !== 0 || !dialog) return;
  event.preventDefault();
  dialog.focus({ preventScroll: true });
}

export interface TextFieldProps {
  value: string;
  onCommit: (text: string) => void;
  /** Says why a text can't be taken; nothing of one that can. */
  refusalOf?: ((text: string) => string | undefined) | undefined;
  placeholder?: string | undefined;
  ariaLabel?: string | undefined;
  maxLength?: number | undefined;
  className?: string | undefined;
  id?: string | undefined;
  disabled?: boolean | undefined;
  autoFocus?: boolean;
}

/**
 * One line of text. Commits a changed text on Enter and on leaving the field, and then shows what the caller made
 * of it. A text that can't be taken stays after Enter, ready to be corrected, and goes when the field is left; the reason
 * is said either way.
 */
export function TextField({ value, onCommit, refusalOf, ariaLabel, className, ...props }: TextFieldProps) {
  const [draft, setDraft] = useDraft(value, asTyped);
  /** The text as it was committed, until the field is left: a caller may leave out the space that somebody types on after. */
  const [committed, setCommitted] = useState("");
  const isUntouched = draft === value;
  const [refusal, setRefusal] = useState<string>();
  const input = useRef<HTMLInputElement>(null);
  useKeptSelection(input, value);

  /** False when the text can't be taken. */
  function commit(): boolean {
    const reason = isUntouched ? undefined : refusalOf?.(draft);
    setRefusal(reason);
    if (reason) return false;
    if (!isUntouched) {
      setDraft(null);
      setCommitted(draft);
      onCommit(draft);
    }
    return true;
  }

  function change(text: string) {
    // What stands there again as it was is nobody's draft: others may change it.
    setDraft(text === value ? null : text);
    setCommitted("");
  }

  function leave() {
    commit();
    setDraft(null);
    // Whoever only hands over the text has the keyboard back by then.
    queueMicrotask(() => {
      if (document.activeElement !== input.current) setCommitted("");
    });
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || isComposing(event)) return;
    event.preventDefault();
    // Who clicked into the field would leave it by this key.
    if (!commit()) event.stopPropagation();
  }

  return (
    <>
      <input
        ref={input}
        type="text"
        className={classes("field", className)}
        aria-label={ariaLabel}
        aria-invalid={refusal ? true : undefined}
        maxLength={MAX_TEXT_LENGTH}
        value={isUntouched && value && committed.trimEnd() === value ? committed : draft}
        onChange={(event) => change(event.target.value)}
        onBlur={leave}
        onKeyDown={handleKeyDown}
        {...selectOnEntry}
        {...props}
      />
      {refusal && (
        <Hint anchor={input.current!} placement="bottom-start" isAlert onClose={() => setRefusal(undefined)}>
          {refusal}
        </Hint>
      )}
    </>
  );
}

const asTyped = (text: string) => text;

/**
 * What the fields within write to, told by any text. Whoever shows one thing after another in the same fields, as
 * the inspector does with beats, wraps them in this.
 */
export const EntryPlace = createContext("");

/** Whether the Enter that commits a number also submits the form around it: a small one, which is filled in at a stroke. */
export const SubmitsAtOnce = createContext(false);

/**
 * What a field shows: the text of `value`, or what was typed and not yet committed. Typing ends when it is set to
 * null, when the fields write to another place, and that of a number also when it changes from outside.
 */
function useDraft<T>(value: T, display: (value: T) => string): [string, (draft: string | null) => void] {
  const [typed, setTyped] = useState<{ text: string; value: T; place: string | null } | null>(null);
  // Asked only while there is a draft: all fields would be drawn again with every step of the cursor.
  const place = typed && use(EntryPlace);
  const isSameEntry = typeof value === "string" || Object.is(typed?.value, value);
  const isTyping = typed !== null && isSameEntry && (typed.place ?? place) === place;
  if (typed && !isTyping) setTyped(null);
  else if (typed?.place === null) setTyped({ ...typed, place });
  return [
    isTyping ? typed.text : display(value),
    (text) => setTyped(text === null ? null : { text, value, place: typed?.place ?? null }),
  ];
}

/** The field that had the focus last, in each dialog and beside them all. */
const lastEntered = new WeakMap<Element, HTMLInputElement>();

/**
 * For an input: whoever enters it, by a click or by keys, replaces what stands there by typing, such as "Untitled Song". A
 * second click sets the caret. It stays where it is when a dialog or another window only borrowed the focus.
 */
export const selectOnEntry = {
  onFocus: ({ currentTarget, relatedTarget }: FocusEvent<HTMLInputElement>) => {
    const scope = currentTarget.closest('[role="dialog"]') ?? document.body;
    const isBack = currentTarget === lastEntered.get(scope) && relatedTarget === null;
    lastEntered.set(scope, currentTarget);
    if (!isBack) currentTarget.select();
  },
  onMouseDown: (event: MouseEvent<HTMLInputElement>) => {
    if (event.button !== 0 || document.activeElement === event.currentTarget) return;
    // The browser would set the caret.
    event.preventDefault();
    event.currentTarget.focus();
    event.currentTarget.select();
  },
};

/** Who has entered a field and not typed yet replaces what stands there then, too, when an AI client has just changed it. */
function useKeptSelection(input: RefObject<HTMLInputElement | null>, value: unknown): void {
  // The new value isn't in the input yet, and will stand there unselected.
  const isSelected = isAllSelected(input.current);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each value once
  useLayoutEffect(() => {
    if (isSelected) input.current?.select();
  }, [value]);
}

const isAllSelected = (input: HTMLInputElement | null): boolean =>
  input !== null &&
  input === document.activeElement &&
  input.selectionStart === 0 &&
  input.selectionEnd === input.value.length;

/** For the frame of an input: a click beside the number, on its sign or unit, goes into it, too. */
const entryFromBeside = {
  onMouseDown: (event: MouseEvent<HTMLElement>) => {
    if (event.button !== 0 || (event.target as Element).closest("input, button")) return;
    event.preventDefault();
    event.currentTarget.querySelector("input")?.focus();
  },
};

/** What takes typing back closes no dialog around the field. Beside the score it leaves the field, as in all others. */
function keepEscape(event: KeyboardEvent<HTMLInputElement>): void {
  if (!regionOf(event.currentTarget)) event.preventDefault();
}

/** Enter leaves the number as entering the field does, once it shows what became of the typing. */
const selectAgain = ({ currentTarget }: KeyboardEvent<HTMLInputElement>) =>
  queueMicrotask(() => {
    if (document.activeElement === currentTarget) currentTarget.select();
  });

/**
 * The whole number that a text begins with, or null; "0-2" is none. Japanese and Chinese keyboards may write wide digits.
 */
function defaultParse(text: string): number | null {
  const [, number] = /^([+-]?\d+)([.,]\d*)?\D*$/.exec(text.normalize("NFKC").trim()) ?? [];
  return number === undefined ? null : Number(number);
}
