import { isSameValue } from "@quavrelle/model";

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
