import { type ElementsByName, parseFloatSafe } from "../gpif/index.ts";
import { CURVE_OFFSET_UNIT, CURVE_VALUE_UNIT } from "../tables/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { attributeValue } from "../xml/index.ts";

/** A point of a bend or a whammy. */
export interface CurvePoint {
  /** 0 to 60 across the beat. */
  readonly offset: number;
  /** Quarter tones. */
  readonly value: number;
}

/** Cut towards zero: the file's finer steps have no place in the song. */
const toValue = (value: number): number => Math.trunc(value / CURVE_VALUE_UNIT) || 0;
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
  const middleValue = toValue(number("MiddleValue") ?? 0);
  const middleOffsets = [number("MiddleOffset1"), number("MiddleOffset2")].filter((offset) => offset);
  const middle =
    middleOffsets.length > 0 ? middleOffsets.map((offset) => toOffset(offset!)) : [MIDDLE_OFFSET];
  const end = number("DestinationOffset");
  return [
    { offset: toOffset(number("OriginOffset") ?? 0), value: toValue(number("OriginValue") ?? 0) },
    ...(middleValue === 0 ? [] : middle.map((offset) => ({ offset, value: middleValue }))),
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
