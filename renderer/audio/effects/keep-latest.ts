const KEPT = 4;

/** Gives what `make` gives, and makes it anew only when it was not asked for lately. */
export function keepLatest<Args extends readonly number[], Made>(make: (...args: Args) => Made) {
  const latest = new Map<string, Made>();
  return (...args: Args): Made => {
    const key = args.join();
    const made = latest.get(key) ?? make(...args);
    latest.delete(key);
    latest.set(key, made);
    if (latest.size > KEPT) latest.delete(latest.keys().next().value!);
    return made;
  };
}
