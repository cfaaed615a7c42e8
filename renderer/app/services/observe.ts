/** Ends what was started. */
export type End = () => void;

interface Observable<Fields> {
  getState(): Fields;
  subscribe(listener: (state: Fields) => void): () => void;
}

/** Tells the listener what `select` gives: now, and whenever it has become another value. */
export function observe<Fields, Value>(
  store: Observable<Fields>,
  select: (state: Fields) => Value,
  listener: (value: Value) => void,
): End {
  let last = select(store.getState());
  listener(last);
  return store.subscribe((state) => {
    const value = select(state);
    if (Object.is(value, last)) return;
    last = value;
    listener(value);
  });
}
