import { movePrimitive } from "./move-primitive.ts";
import type { Primitive } from "./primitives.ts";

/** Primitives with the place at which they are drawn, so that what only moves need not be drawn anew. */
export interface PrimitiveSegment {
  readonly primitives: readonly Primitive[];
  readonly x: number;
  readonly y: number;
}

/** Primitives that stand where they say. */
export const inPlace = (primitives: readonly Primitive[]): PrimitiveSegment => ({ primitives, x: 0, y: 0 });

/** All primitives of some segments, in painting order, where they are drawn. */
export const placedPrimitives = (segments: readonly PrimitiveSegment[]): readonly Primitive[] =>
  segments.flatMap(({ primitives, x, y }) => primitives.map((primitive) => movePrimitive(primitive, x, y)));
