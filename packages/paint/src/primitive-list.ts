import { movePrimitive } from "./move-primitive.ts";
import type { Primitive } from "./primitives.ts";
import { lowerBound } from "./search.ts";

/** Primitives with the place at which they are drawn, so that what only moves need not be drawn anew. */
export interface PrimitiveSegment {
  readonly primitives: readonly Primitive[];
  readonly x: number;
  readonly y: number;
}

/** Primitives that stand where they say. */
export const inPlace = (primitives: readonly Primitive[]): PrimitiveSegment => ({ primitives, x: 0, y: 0 });

/** All primitives of a document under one running index. */
export interface PrimitiveList {
  readonly count: number;
  readonly segments: readonly PrimitiveSegment[];
  /** Index of each segment's first primitive. */
  readonly offsets: readonly number[];
}

export function createPrimitiveList(segments: readonly PrimitiveSegment[]): PrimitiveList {
  const offsets: number[] = [];
  let count = 0;
  for (const { primitives } of segments) {
    offsets.push(count);
    count += primitives.length;
  }
  return { count, segments, offsets };
}

/** The segment that holds the primitive at `index`, -1 when the list has no such primitive. */
export function segmentOf(list: PrimitiveList, index: number): number {
  if (!(index >= 0 && index < list.count)) return -1;
  return lowerBound(list.offsets, (offset) => offset > index) - 1;
}

/** The primitive at `index`, where it is drawn. Throws a `RangeError` outside the list. */
export function primitiveAt(list: PrimitiveList, index: number): Primitive {
  const at = segmentOf(list, index);
  const segment = list.segments[at];
  const primitive = segment?.primitives[index - (list.offsets[at] ?? 0)];
  if (!segment || !primitive) {
    throw new RangeError(`primitive index out of range: ${index} (count=${list.count})`);
  }
  return movePrimitive(primitive, segment.x, segment.y);
}
