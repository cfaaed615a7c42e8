import {
  type Bend,
  type BendType,
  clamp,
  WHAMMY_RANGE,
  type Whammy,
  type WhammyType,
} from "@quavrelle/model";
import { type ElementsByName, parseFloatSafe } from "../gpif/values.ts";
import { CURVE_OFFSET_UNIT, CURVE_VALUE_UNIT } from "../tables/properties.ts";
import { attributeValue } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

/** A point of a bend or a whammy. */
export interface CurvePoint {
  /** 0 to 60 across the beat. */
  readonly offset: number;
  /** Quarter tones, with the file's finer steps: the middle of a curve may lie halfway up one. */
  readonly value: number;
}

/** Cut towards zero: the finer steps have no place in the song. */
const wholeValue = (value: number): number => Math.trunc(value) || 0;
const toValue = (value: number): number => value / CURVE_VALUE_UNIT;
const toOffset = (offset: number): number => offset * CURVE_OFFSET_UNIT;

/** Where a curve ends when the file doesn't say. */
const END_OFFSET = 60;
/** Where its middle lies when the file doesn't say. */
const MIDDLE_OFFSET = 30;

/**
 * The two to four points that properties with this prefix ("Bend", "WhammyBar") give. A middle value stands
 * at one or two offsets.
 */
export function pointsOfProperties(properties: ElementsByName, prefix: string): readonly CurvePoint[] {
  const number = (name: string): number | undefined => {
    const text = properties.childText(`${prefix}${name}`, "Float");
    return properties.has(`${prefix}${name}`) ? parseFloatSafe(text, 0) : undefined;
  };
  const middleValue = number("MiddleValue");
  const middleOffsets = [number("MiddleOffset1"), number("MiddleOffset2")].filter((offset) => offset);
  const middle =
    middleOffsets.length > 0
      ? middleOffsets.map((offset) => toOffset(offset!))
      : middleValue
        ? [MIDDLE_OFFSET]
        : [];
  const end = number("DestinationOffset");
  return [
    { offset: toOffset(number("OriginOffset") ?? 0), value: toValue(number("OriginValue") ?? 0) },
    ...(middleValue === undefined ? [] : middle.map((offset) => ({ offset, value: toValue(middleValue) }))),
    {
      offset: end === undefined ? END_OFFSET : toOffset(end),
      value: toValue(number("DestinationValue") ?? 0),
    },
  ];
}

/** The four points that a "Whammy" element spells in its attributes. */
export function pointsOfAttributes(element: XmlElement): readonly CurvePoint[] {
  const number = (name: string): number => parseFloatSafe(attributeValue(element, name), 0);
  return [
    ["originOffset", "originValue"],
    ["middleOffset1", "middleValue"],
    ["middleOffset2", "middleValue"],
    ["destinationOffset", "destinationValue"],
  ].map(([offset, value]) => ({ offset: toOffset(number(offset!)), value: toValue(number(value!)) }));
}

/**
 * The bend that the points draw; undefined without points. A bend `continues` when the note it is tied to was
 * bent: it then starts where that one ended, not before it is struck.
 */
export function bendOf(points: readonly CurvePoint[], continues: boolean): Bend | undefined {
  const [first, second, third] = points;
  const last = points.at(-1);
  if (!first || !last) return undefined;
  if (points.length > 4 || (points.length === 4 && second!.value !== third!.value)) {
    return toBend("custom", points);
  }
  const between = points.slice(1, -1);
  const peak = Math.max(last.value, ...between.map(({ value }) => value));
  if (last.value >= first.value && peak > last.value) return toBend("bendRelease", withoutRepeat(points));
  const isDirect = between.every(({ value }) => (value - first.value) * (value - last.value) <= 0);
  if (!isDirect) return toBend("custom", withoutRepeat(points));
  const type = directType(first.value, last.value, continues);
  if (first.value === last.value) return toBend(type, [first, last]);
  // The string may be held before it moves, or where it has arrived.
  const corner =
    between.findLast(({ value }) => value === first.value) ??
    between.find(({ value }) => value === last.value);
  return toBend(type, corner ? [first, corner, last] : [first, last]);
}

function directType(from: number, to: number, continues: boolean): BendType {
  if (to < from) return continues ? "release" : "prebendRelease";
  const isPrebent = from > 0 && !continues;
  if (to > from) return isPrebent ? "prebendBend" : "bend";
  return isPrebent ? "prebend" : "hold";
}

/** Two middle points at one place are one. */
const withoutRepeat = (points: readonly CurvePoint[]): readonly CurvePoint[] =>
  points.filter(({ offset }, index) => index !== 2 || points.length < 4 || offset !== points[1]?.offset);

/** No point may stand before the one it follows. */
function toBend(type: BendType, points: readonly CurvePoint[]): Bend {
  let reached = 0;
  return {
    type,
    points: points.map(({ offset, value }) => {
      reached = Math.max(reached, offset);
      return { offset: reached, quarterTones: wholeValue(value) };
    }),
  };
}

/**
 * The whammy that the points draw; undefined without points. It `continues` when the beat before had one:
 * a bar already bent is then no predive.
 */
export function whammyOf(points: readonly CurvePoint[], continues: boolean): Whammy | undefined {
  const [first, second, third] = points;
  const last = points.at(-1);
  if (!first || !last) return undefined;
  if (points.length === 2) return direct(first, last, continues);
  if (points.length > 4 || (points.length === 4 && second!.value !== third!.value)) {
    return { type: "custom", points };
  }
  const into = Math.sign(second!.value - first.value);
  const outOf = Math.sign(last.value - second!.value);
  if (into === outOf) return direct(first, last, continues);
  if (into + outOf !== 0) return { type: "custom", points };
  const isPointed = points.length === 4 && second!.offset === third!.offset;
  return { type: "dip", points: isPointed ? [first, second!, last] : points };
}

function direct(first: CurvePoint, last: CurvePoint, continues: boolean): Whammy {
  const isPredived = first.value !== 0 && !continues;
  const [plain, predived]: readonly WhammyType[] =
    first.value === last.value ? ["hold", "predive"] : ["dive", "prediveDive"];
  return { type: isPredived ? predived! : plain!, points: [first, last] };
}

/**
 * The whammy up to the first point that goes back in time, with every value in range. A curve written twice
 * goes back where it begins anew.
 */
export function trimmedWhammy({ type, points }: Whammy): {
  readonly whammy: Whammy;
  readonly dropped: number;
} {
  const backward = points.findIndex(({ offset }, index) => offset < (points[index - 1]?.offset ?? offset));
  const kept = backward < 0 ? points : points.slice(0, backward);
  return {
    whammy: {
      type,
      points: kept.map((point) => ({ ...point, value: wholeValue(clamp(point.value, ...WHAMMY_RANGE)) })),
    },
    dropped: points.length - kept.length,
  };
}
