import { clamp } from "@quavrelle/model";
import type { KeyboardEvent, ReactNode } from "react";
import { useT } from "../i18n/index.ts";
import { defaultParse } from "./default-parse.ts";
import { isComposing } from "./keys.ts";
import { selectOnEntry } from "./select-on-entry.ts";
import { useDraft } from "./use-draft.ts";

interface StepperInputProps {
  value: number;
  min: number;
  max: number;
  step?: number;
  onCommit: (value: number) => void;
  ariaLabel?: string | undefined;
  disabled?: boolean;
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
  ariaLabel,
  disabled = false,
  format,
  prefix,
}: StepperInputProps) {
  const { t } = useT();
  // Beside an input, whose arrow keys do the same, the buttons are no stops.
  const buttonStop = format ? 0 : -1;
  const [draft, setDraft] = useDraft(value, String);

  function commitDraft() {
    const typed = defaultParse(draft);
    setDraft(null);
    if (typed !== null && typed >= min && typed <= max && typed !== value) onCommit(typed);
  }

  function handleKeyDown(event: KeyboardEvent) {
    // Without anything to commit or to take back, the keys are left to the dialog around the field.
    if (isComposing(event) || draft === String(value)) return;
    if (event.key !== "Enter" && event.key !== "Escape") return;
    event.preventDefault();
    if (event.key === "Enter") commitDraft();
    else setDraft(null);
  }

  function stepBy(distance: number) {
    const next = clamp(value + distance, min, max);
    if (next !== value) onCommit(next);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <span className={disabled ? "stepper is-disabled" : "stepper"} role="group" aria-label={ariaLabel}>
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
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onBlur={commitDraft}
          onKeyDown={handleKeyDown}
          {...selectOnEntry}
        />
      )}
      <button
        type="button"
        tabIndex={buttonStop}
        aria-label={t("common.decrease")}
        disabled={disabled || value <= min}
        onClick={() => stepBy(-step)}
      >
        ▼
      </button>
      <button
        type="button"
        tabIndex={buttonStop}
        aria-label={t("common.increase")}
        disabled={disabled || value >= max}
        onClick={() => stepBy(step)}
      >
        ▲
      </button>
    </span>
  );
}
