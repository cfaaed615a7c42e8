import type { KeyboardEvent } from "react";
import { isComposing } from "./keys.ts";
import { useDraft } from "./use-draft.ts";

const asTyped = (text: string) => text;

export interface TextFieldProps {
  value: string;
  onCommit: (text: string) => void;
  placeholder?: string | undefined;
  ariaLabel?: string | undefined;
  maxLength?: number | undefined;
  className?: string | undefined;
  id?: string | undefined;
  disabled?: boolean | undefined;
}

/**
 * One line of text. Commits a changed text on Enter and on leaving the field, and then shows what the caller made
 * of it.
 */
export function TextField({ value, onCommit, ariaLabel, className, ...input }: TextFieldProps) {
  const [draft, setDraft] = useDraft(value, asTyped);

  function commit() {
    if (draft === value) return;
    setDraft(null);
    onCommit(draft);
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || isComposing(event)) return;
    event.preventDefault();
    commit();
  }

  return (
    <input
      type="text"
      className={className ? `field ${className}` : "field"}
      aria-label={ariaLabel}
      value={draft}
      onChange={(event) => setDraft(event.target.value)}
      onBlur={commit}
      onKeyDown={handleKeyDown}
      {...input}
    />
  );
}
