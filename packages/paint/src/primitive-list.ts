import type { Primitive } from "./primitives.ts";
import { lowerBound } from "./search.ts";

/**
 * All primitives of a document under one running index. The segments are the very lists that the systems
 * were emitted with, so a system that did not change costs nothing to list again.
 */
export interface PrimitiveList {
  readonly count: number;
  readonly segments: readonly (readonly Primitive[])[];
  /** Index of each segment's first primitive. */
  readonly offsets: readonly number[];
}

export function createPrimitiveList(segments: readonly (readonly Primitive[])[]): PrimitiveList {
  const offsets: number[] = [];
  let count = 0;
  for (const segment of segments) {
    offsets.push(count);
    count += segment.length;
  }
  return { count, segments, offsets };
}

/** The segment that holds the primitive at `index`, -1 when the list has no such primitive. */
export function segmentOf(list: PrimitiveList, index: number): number {
  if (!(index >= 0 && index < list.count)) return -1;
  return lowerBound(list.offsets, (offset) => offset > index) - 1;
}

/** The primitive at `index`. Throws a `RangeError` outside the list. */
export function primitiveAt(list: PrimitiveList, index: number): Primitive {
  const segment = segmentOf(list, index);
  const primitive = list.segments[segment]?.[index - (list.offsets[segment] ?? 0)];
  if (!primitive) throw new RangeError(`primitive index out of range: ${index} (count=${list.count})`);
  return primitive;
}
