import { type ReactNode, useState } from "react";

/** Holds the value of one control, as its caller would; for the gallery and for tests. */
export function Held<T>({
  from,
  children,
}: {
  from: T;
  children: (value: T, set: (value: T) => void) => ReactNode;
}) {
  const [value, setValue] = useState(from);
  return children(value, setValue);
}
