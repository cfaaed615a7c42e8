/** Finds its value when someone asks for it, and only once. */
export function onDemand<Value extends NonNullable<unknown>>(find: () => Value): () => Value {
  let value: Value | undefined;
  return () => {
    value ??= find();
    return value;
  };
}
