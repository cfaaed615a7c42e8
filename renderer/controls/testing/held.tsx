import { type ReactNode, useState } from "react";

interface HeldProps<T> {
  from: T;
  /** Hears of each new value. */
  onSet?: (value: T) => void;
  children: (value: T, set: (value: T) => void) => ReactNode;
}

/** Holds the value of one control, as its caller would; for the gallery and for tests. */
export function Held<T>({ from, onSet, children }: HeldProps<T>) {
  const [value, setValue] = useState(from);
  return children(value, (next) => {
    onSet?.(next);
    setValue(next);
  });
}
