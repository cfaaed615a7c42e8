import {
  COUNT_LIMIT,
  clamp,
  isCount,
  isIntegerInRange,
  isNumberInRange,
  isRecord,
  MAX_TEXT_LENGTH,
} from "../values.ts";

/*
 * The kinds of values that fields can hold, of which `fields.ts` makes its tables. Each tells sound values from others,
 * and says what is to stand in the place of those.
 */

/** What may stand in a field. */
export interface Kind {
  isSound(value: unknown): boolean;
  /** What is to stand there in place of a value that is not sound; undefined for nothing. Reports what is wrong. */
  mended(value: unknown, path: string, report: Report): unknown;
  /** The value without the fields that this version does not know, which it reports. Missing where there can be none. */
  pruned?(value: unknown, path: string, report: Report): unknown;
  /** What a record can have. */
  readonly fields?: ReadonlyMap<string, Kind>;
  /** What stands in a list. */
  readonly entry?: Kind;
}

/** What may stand in a field that its record always has. */
interface Standing extends Kind {
  /** The record is nothing without it. */
  readonly isNeeded: boolean;
}

type Report = (path: string) => void;

export const need = (kind: Kind) => ({ ...kind, isNeeded: true }) as const;

export const kind = (
  isSound: Kind["isSound"],
  substitute: (value: unknown) => unknown = () => undefined,
): Kind => ({
  isSound,
  mended(value, path, report) {
    report(path);
    return substitute(value);
  },
});

/** No other value would do: what is wrong there is an error. */
export const vital = (isSound: Kind["isSound"]): Kind => kind(isSound, (value) => value);

export const isPlain = (value: unknown): boolean => typeof value !== "object" || value === null;

/** Neither record nor list. What it means, also when it is missing, is judged with the rest of the music. */
export const plain = { ...vital(isPlain), isNeeded: false } as const;

const isText = (value: unknown): value is string =>
  typeof value === "string" && value.length <= MAX_TEXT_LENGTH;
/** The start of a text that is too long, without half a character at its end. */
const asText = (value: unknown): unknown =>
  typeof value === "string" ? value.slice(0, MAX_TEXT_LENGTH).replace(/[\uD800-\uDBFF]$/, "") : undefined;
export const text = kind(isText, asText);
export const name = need(kind(isText, (value) => asText(value) ?? value));

export const flag = kind(
  (value) => typeof value === "boolean",
  (value) => (value === null ? undefined : Boolean(value)),
);

export const word = <Word extends string>(words: readonly Word[], otherwise?: Word): Kind =>
  kind(
    (value) => (words as readonly unknown[]).includes(value),
    () => otherwise,
  );

/** The nearest number in the range takes the place of others. */
export const number = (low: number, high: number): Kind =>
  kind(
    (value) => isNumberInRange(value, low, high),
    (value) => (typeof value === "number" && !Number.isNaN(value) ? clamp(value, low, high) : undefined),
  );

export const integer = (low: number, high: number): Kind =>
  kind(
    (value) => isIntegerInRange(value, low, high),
    (value) =>
      typeof value === "number" && !Number.isNaN(value) ? clamp(Math.round(value), low, high) : undefined,
  );

/** An ordinal number; another one in its place would name another thing. */
export const index = (first: number): Kind => kind((value) => isCount(value, first));

const isListOf = (entry: Kind, most: number) => (value: unknown) =>
  Array.isArray(value) && value.length <= most && value.every(entry.isSound);

const prunedList =
  ({ pruned }: Kind): NonNullable<Kind["pruned"]> =>
  (value, path, report) =>
    pruned && Array.isArray(value) ? value.map((item, at) => pruned(item, `${path}[${at}]`, report)) : value;

/** Without those entries that nothing can take the place of, and those beyond the most that it may have. */
export const listOf = (entry: Kind, most = COUNT_LIMIT): Kind => ({
  isSound: isListOf(entry, most),
  mended(value, path, report) {
    if (!Array.isArray(value)) {
      report(path);
      return undefined;
    }
    if (value.length > most) report(path);
    const entries = value
      .slice(0, most)
      .map((item, at) => (entry.isSound(item) ? item : entry.mended(item, `${path}[${at}]`, report)))
      .filter((item) => item !== undefined);
    return entries.length > 0 ? entries : undefined;
  },
  pruned: prunedList(entry),
  entry,
});

/** A list that keeps its length: its places have a meaning. */
export const sequenceOf = (entry: Kind, most = COUNT_LIMIT): Kind => ({
  isSound: isListOf(entry, most),
  mended(value, path, report) {
    if (Array.isArray(value) && value.length <= most)
      return value.map((item, at) =>
        entry.isSound(item) ? item : entry.mended(item, `${path}[${at}]`, report),
      );
    report(path);
    return value;
  },
  pruned: prunedList(entry),
  entry,
});

/** Deep enough for whatever a later version may add; writing goes down a few thousand steps before it fails. */
const MAX_DEPTH = 100;

const isWithinDepth = (value: unknown, depth: number): boolean =>
  isPlain(value) ||
  (depth > 0 && Object.values(value as object).every((child) => isWithinDepth(child, depth - 1)));

/** Fields that this version does not know: they must only be fit to be saved again. */
export const anything = kind((value) => isWithinDepth(value, MAX_DEPTH));

/** Every field of the record. */
type Fields<Model> = {
  readonly [Name in keyof Required<Model>]: Partial<Model> extends Pick<Model, Name>
    ? Kind & Partial<Standing & { readonly isNeeded: false }>
    : Standing;
};

interface RecordOptions<Model> {
  /** What makes it such a record: a fault there is reported as one of the whole. */
  readonly by?: keyof Model & string;
  /** It stays whatever is wrong with it: the music hangs on it. */
  readonly isVital?: boolean;
}

/** A record with these fields among others. It goes when nothing is left of it, or of a field that it needs. */
export function record<Model>(
  fields: Fields<Model>,
  { by, isVital = false }: RecordOptions<Model> = {},
): Kind {
  const kinds = new Map<string, Kind & Partial<Standing>>(Object.entries(fields));
  const needed = [...kinds.keys()].filter((field) => kinds.get(field)!.isNeeded);
  return {
    isSound(value) {
      if (!isRecord(value)) return false;
      for (const field in value) {
        const held = value[field];
        if (held !== undefined && !(kinds.get(field) ?? anything).isSound(held)) return false;
      }
      return needed.every((field) => value[field] !== undefined);
    },
    mended(value, path, report) {
      if (!isRecord(value)) {
        report(path);
        return isVital ? value : undefined;
      }
      const sound: Record<string, unknown> = { ...value };
      let isWhole = true;
      for (const field of new Set([...kinds.keys(), ...Object.keys(value)])) {
        const { isNeeded, isSound, mended }: Kind & Partial<Standing> = kinds.get(field) ?? anything;
        const held = value[field];
        if (held === undefined ? !isNeeded : isSound(held)) continue;
        const own = `${path}.${field}`;
        const substitute = mended(held, own, (wrong) => report(field === by && wrong === own ? path : wrong));
        if (substitute === undefined) delete sound[field];
        else sound[field] = substitute;
        isWhole &&= substitute !== undefined || !isNeeded;
      }
      return isVital || (isWhole && Object.keys(sound).length > 0) ? sound : undefined;
    },
    pruned(value, path, report) {
      if (!isRecord(value)) return value;
      const known = Object.entries(value).flatMap(([field, held]) => {
        const own = `${path}.${field}`;
        const kind = kinds.get(field);
        if (kind) return [[field, kind.pruned ? kind.pruned(held, own, report) : held]];
        report(own);
        return [];
      });
      return Object.fromEntries(known);
    },
    fields: kinds,
  };
}

export const vitalRecord = <Model>(fields: Fields<Model>, by?: keyof Model & string): Kind =>
  record(fields, { isVital: true, ...(by && { by }) });

/** Records that an edit left alone are not looked at again. */
export function remembered({ isSound, ...others }: Kind): Kind {
  const sound = new WeakSet<object>();
  return {
    isSound(value) {
      if (typeof value !== "object" || value === null) return isSound(value);
      if (sound.has(value)) return true;
      const isNew = isSound(value);
      if (isNew) sound.add(value);
      return isNew;
    },
    ...others,
  };
}

/** A fault anywhere in the value is reported as one of the whole. */
export const whole = (inner: Kind): Kind => ({
  ...inner,
  mended(value, path, report) {
    report(path);
    return inner.mended(value, path, () => {});
  },
});

/** Notes that are no records are reported as notes, with their place in the score. */
export function note<Model>(fields: Fields<Partial<Model>>): Kind {
  const { isSound, ...others } = vitalRecord(fields);
  return { isSound: (value) => !isRecord(value) || isSound(value), ...others };
}

/** The same kind for several fields. */
export const each = <Name extends string, Each extends Kind>(
  shared: Each,
  ...names: readonly Name[]
): Record<Name, Each> => Object.fromEntries(names.map((field) => [field, shared])) as Record<Name, Each>;
