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

/**
 * The most that anything in a song is counted up to: far beyond what music has, so that odd imports stay
 * savable, and few enough that no loop over it exhausts time or memory.
 */
export const COUNT_LIMIT = 1000;

export const isCount = (value: unknown, low: number): value is number =>
  isIntegerInRange(value, low, COUNT_LIMIT);
