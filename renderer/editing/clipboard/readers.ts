import { compact, isIntegerInRange, isRecord, type Loose } from "@quavrelle/model";

/*
 * Small functions that turn a value from outside into one that may enter the song, and combine into larger
 * ones. They throw at the first thing that does not fit, so that a whole text is taken or refused in one place.
 */

/** Gives what of the value is kept; throws when the value is not what it should be. */
export type Reader<Value> = (value: unknown) => Value;

export const refuse = (): never => {
  throw new TypeError("Not copied beats");
};

export const oneOf =
  <Value>(values: readonly Value[]): Reader<Value> =>
  (value) =>
    values.find((known) => known === value) ?? refuse();

export const integer =
  (low: number, high?: number): Reader<number> =>
  (value) =>
    isIntegerInRange(value, low, high) ? value : refuse();

export const number: Reader<number> = (value) =>
  typeof value === "number" && Number.isFinite(value) ? value : refuse();

/** Flags are stored only when they are set. */
export const flag: Reader<true | undefined> = (value) => {
  if (value !== undefined && typeof value !== "boolean") refuse();
  return value === true ? true : undefined;
};

export const optional =
  <Value>(read: Reader<Value>): Reader<Value | undefined> =>
  (value) =>
    value === undefined ? undefined : read(value);

export const listOf =
  <Value>(read: Reader<Value>): Reader<readonly Value[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read) : refuse();

/** A reader for every field; only those of optional fields may give undefined. */
type FieldReaders<Fields> = { [Name in keyof Fields]-?: Reader<Loose<Fields>[Name]> };

/** Keeps the fields that it names and drops all others. */
export const record =
  <Fields extends object>(fields: FieldReaders<Fields>): Reader<Fields> =>
  (value) => {
    if (!isRecord(value)) return refuse();
    const kept = Object.entries<Reader<unknown>>(fields).map(([name, read]) => [name, read(value[name])]);
    return compact<Fields>(Object.fromEntries(kept) as Loose<Fields>);
  };
