import { useState } from "react";

/**
 * What is typed but not yet committed. It starts from the text of `value`, and starts again whenever the
 * value changes from outside, also in the middle of typing.
 */
export function useDraft<T>(value: T, display: (value: T) => string): [string, (draft: string) => void] {
  const [seed, setSeed] = useState(value);
  const [draft, setDraft] = useState(() => display(value));
  if (!Object.is(seed, value)) {
    setSeed(value);
    setDraft(display(value));
  }
  return [draft, setDraft];
}
