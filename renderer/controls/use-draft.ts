import { createContext, use, useState } from "react";

/**
 * What the fields within write to, told by any text. Whoever shows one thing after another in the same fields, as
 * the inspector does with beats, wraps them in this.
 */
export const EntryPlace = createContext("");

/**
 * What a field shows: the text of `value`, or what was typed and not yet committed. Typing ends when it is set to
 * null, when the value changes from outside, and when the fields write to another place.
 */
export function useDraft<T>(
  value: T,
  display: (value: T) => string,
): [string, (draft: string | null) => void] {
  const place = use(EntryPlace);
  const [typed, setTyped] = useState<{ text: string; value: T; place: string } | null>(null);
  const isTyping = typed !== null && Object.is(typed.value, value) && typed.place === place;
  if (typed && !isTyping) setTyped(null);
  return [
    isTyping ? typed.text : display(value),
    (text) => setTyped(text === null ? null : { text, value, place }),
  ];
}
