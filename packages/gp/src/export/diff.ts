import { isRecord, isSameValue } from "@quavrelle/model";

/** One difference between two values of the same kind. */
export interface ValueChange {
  /** For example `tracks[0].bars[2].clef`. */
  readonly path: string;
  /** "length": lists of different lengths. "missing" and "extra": a field that only one side has. */
  readonly kind: "length" | "missing" | "extra" | "value";
  readonly mine?: unknown;
  readonly baseline?: unknown;
}

/**
 * Everything in which two values differ, down to the single fields. Of lists of different lengths the common
 * part is compared. Records that are the same cost nothing.
 */
export function diffValues(mine: unknown, baseline: unknown, path = ""): readonly ValueChange[] {
  const changes: ValueChange[] = [];
  if (!isSameValue(mine, baseline)) collectChanges(mine, baseline, path, changes);
  return changes;
}

function collectChanges(mine: unknown, baseline: unknown, path: string, changes: ValueChange[]): void {
  if (Array.isArray(mine) && Array.isArray(baseline)) {
    if (mine.length !== baseline.length) {
      changes.push({ path, kind: "length", mine: mine.length, baseline: baseline.length });
    }
    const common = Math.min(mine.length, baseline.length);
    for (let index = 0; index < common; index += 1) {
      if (isSameValue(mine[index], baseline[index])) continue;
      collectChanges(mine[index], baseline[index], `${path}[${index}]`, changes);
    }
  } else if (isRecord(mine) && isRecord(baseline)) {
    for (const key of new Set([...Object.keys(mine), ...Object.keys(baseline)].sort())) {
      const [ours, theirs] = [mine[key], baseline[key]];
      if (isSameValue(ours, theirs)) continue;
      if (ours !== undefined && theirs !== undefined) collectChanges(ours, theirs, child(path, key), changes);
      else if (theirs !== undefined)
        changes.push({ path: child(path, key), kind: "missing", baseline: theirs });
      else if (ours !== undefined) changes.push({ path: child(path, key), kind: "extra", mine: ours });
    }
  } else {
    changes.push({ path, kind: "value", mine, baseline });
  }
}

const child = (path: string, key: string): string => (path === "" ? key : `${path}.${key}`);

/** The path without its indexes, `tracks[].bars[].clef`: the same for every bar. */
export const aggregateKey = (path: string): string => path.replaceAll(/\[\d+\]/g, "[]");

/** The indexes on the path, in order. */
export const pathIndices = (path: string): readonly number[] =>
  Array.from(path.matchAll(/\[(\d+)\]/g), ([, index]) => Number(index));
