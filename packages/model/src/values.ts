/** Tests of plain values, such as come from outside and may be anything. */

/** A record: neither null nor a list. */
export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Whether two values say the same. A field that is undefined counts as absent. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a)) {
    return (
      Array.isArray(b) && a.length === b.length && a.every((entry, index) => isSameValue(entry, b[index]))
    );
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  for (const key in a) if (!isSameValue(a[key], b[key])) return false;
  for (const key in b) if (a[key] === undefined && b[key] !== undefined) return false;
  return true;
}

/** A whole number with both bounds included. */
export const isIntegerInRange = (
  value: unknown,
  low: number,
  high = Number.POSITIVE_INFINITY,
): value is number => Number.isInteger(value) && (value as number) >= low && (value as number) <= high;

/** A finite number with both bounds included. */
export const isNumberInRange = (
  value: unknown,
  low: number,
  high = Number.POSITIVE_INFINITY,
): value is number => Number.isFinite(value) && (value as number) >= low && (value as number) <= high;

export const isCount = (value: unknown, low: number): value is number =>
  isIntegerInRange(value, low, COUNT_LIMIT);

/**
 * The most that anything in a song is counted up to: far beyond what music has, so that odd imports stay
 * savable, and few enough that no loop over it exhausts time or memory.
 */
export const COUNT_LIMIT = 1000;

/** The most bars that a song has: more hours than anybody writes into one. */
export const BAR_LIMIT = 20_000;

/** The most beats that a voice has in one bar, twice as many as the longest bar has sixty-fourths. */
export const BEAT_LIMIT = 4096;

/** The most characters that any text of a song has: some pages, and few enough to be drawn at once. */
export const MAX_TEXT_LENGTH = 10_000;

/** The value, or the bound that it lies beyond. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.min(Math.max(value, low), high);

/** The index within a list of that length; 0 for an empty one. */
export const clampIndex = (index: number, count: number): number => clamp(index, 0, Math.max(0, count - 1));

/** How many entries at the head of a list fulfil a condition that none fulfils behind them. */
export function leadingCount<Entry>(entries: readonly Entry[], holds: (entry: Entry) => boolean): number {
  let low = 0;
  let high = entries.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (holds(entries[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}

/*
 * Lists and records that are never changed in place.
 */

/** The same plain value in records of its own, as every place of a song needs them. */
export function copyOf<Value>(value: Value): Value;
export function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isRecord(value)) return value;
  const copy: Record<string, unknown> = { ...value };
  for (const key in copy) if (typeof copy[key] === "object") copy[key] = copyOf(copy[key]);
  return copy;
}

/** A copy with the entry at the index replaced; a plain copy when there is none. */
export function replaceAt<Item>(list: readonly Item[], index: number, value: Item): readonly Item[] {
  return list.map((item, at) => (at === index ? value : item));
}

/** A copy without the entry at the index. */
export function removeAt<Item>(list: readonly Item[], index: number): readonly Item[] {
  return list.filter((_, at) => at !== index);
}

/** A copy with the value before the index, or at the end when the index is the length or more. */
export function insertAt<Item>(list: readonly Item[], index: number, value: Item): readonly Item[] {
  return [...list.slice(0, index), value, ...list.slice(index)];
}

/** Whether both hold the same entries in the same order, or neither is there. */
export const isSameList = <Item>(a: readonly Item[] | undefined, b: readonly Item[] | undefined): boolean =>
  a === b || (a?.length === b?.length && a?.every((item, at) => item === b?.[at]) === true);

/**
 * A copy without the keys whose value is undefined. Whatever may clear an optional field ends here, so
 * that a field at its default is absent: `compact<BeatModel>({ ...beat, dots: undefined })`.
 */
export function compact<Fields extends object>(record: Loose<Fields>): Fields {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Fields;
}

/** A record whose optional fields may also be given as undefined, to clear them. */
type Loose<Fields> = {
  [Key in keyof Fields]: Fields extends Record<Key, Fields[Key]> ? Fields[Key] : Fields[Key] | undefined;
};

/**
 * The record with one optional field set, or without it when the value is null.
 * Gives back the very same record when it already holds an equal value.
 */
export function withField<Model extends object, Field extends keyof Model>(
  record: Model,
  field: Field,
  value: Model[Field] | null | undefined,
): Model {
  if (isSameValue(record[field], value ?? undefined)) return record;
  if (value !== null && value !== undefined) return { ...record, [field]: value };
  const { [field]: _removed, ...others } = record;
  return others as Model;
}

/**
 * The function with a memory: work done for a record is done once, and the same record always gets the very same
 * result. Records are replaced, never changed, so that holds for as long as the record lives.
 */
export function remember<Key extends object, Result extends NonNullable<unknown>>(
  make: (record: Key) => Result,
): (record: Key) => Result {
  const results = new WeakMap<Key, Result>();
  return (record) => {
    let result = results.get(record);
    if (result === undefined) {
      result = make(record);
      results.set(record, result);
    }
    return result;
  };
}

/** The same for work that is done for two records. */
export function rememberPair<
  First extends object,
  Second extends object,
  Result extends NonNullable<unknown>,
>(make: (first: First, second: Second) => Result): (first: First, second: Second) => Result {
  const makeFor = remember((first: First) => remember((second: Second) => make(first, second)));
  return (first, second) => makeFor(first)(second);
}

/** For maps that do change: keeps the value under the key; null takes it out. */
export function setOrDelete<Key, Value>(map: Map<Key, Value>, key: Key, value: Value | null): void {
  if (value === null) map.delete(key);
  else map.set(key, value);
}

/**
 * What there is for each word of the song: the compiler asks for those that are missing. A word that a file made up has
 * nothing.
 */
export const byWord = <Word extends string, Value>(
  values: Readonly<Record<Word, Value>>,
): ReadonlyMap<string | undefined, Value> => new Map(Object.entries<Value>(values));
