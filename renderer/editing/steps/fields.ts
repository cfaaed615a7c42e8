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

/** Whether two plain values (texts, numbers, lists, records) say the same; absent fields count as missing. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const left = Object.entries(a).filter(([, value]) => value !== undefined);
  const right = Object.entries(b).filter(([, value]) => value !== undefined);
  return (
    left.length === right.length &&
    left.every(([key, value]) => key in b && isSameValue(value, (b as Record<string, unknown>)[key]))
  );
}

/**
 * How a flag is stored: absent when it has its default. Without a `given` value it stays as it is.
 */
export function normalizeFlag<Stored extends boolean>(
  given: boolean | undefined,
  current: Stored | undefined,
  byDefault: boolean,
): Stored | undefined {
  if (given === undefined) return current;
  return given === byDefault ? undefined : (given as Stored);
}
