import { isCount, type NoteValue, type Tuplet } from "@quavrelle/model";
import { childText, parseIntSafe } from "../gpif/index.ts";
import { NOTE_VALUE_NUMBERS, NOTE_VALUE_WORDS, noteValueNumber } from "../tables/index.ts";
import type { ImportWarningCode } from "../warnings.ts";
import { attributeValue, childElement, type XmlElement } from "../xml/index.ts";
import type { WarnAt } from "./staff-context.ts";

export interface Rhythm {
  readonly duration: NoteValue;
  readonly dots: 1 | 2 | undefined;
  readonly tuplet: Tuplet | undefined;
}

const MAX_DOTS = 2;

/** Note values that the song lacks, by the warning about what stands in for them. */
const OTHER_VALUES: ReadonlyMap<string | null, readonly [NoteValue, ImportWarningCode]> = new Map([
  ["Long", ["whole", "duration-too-long"]],
  ["DoubleWhole", ["whole", "duration-too-long"]],
  ["128th", ["sixtyFourth", "duration-too-short"]],
  ["256th", ["sixtyFourth", "duration-too-short"]],
]);

/** A beat without a rhythm is a quarter. */
export function readRhythm(element: XmlElement | null, warn: WarnAt): Rhythm {
  if (!element) return { duration: "quarter", dots: undefined, tuplet: undefined };
  const text = childText(element, "NoteValue");
  const [other, problem] = OTHER_VALUES.get(text) ?? [];
  if (problem) warn(problem);
  return {
    duration: NOTE_VALUE_WORDS.read(text) ?? other ?? "quarter",
    dots: readDots(childElement(element, "AugmentationDot"), warn),
    tuplet: readTuplet(childElement(element, "PrimaryTuplet")),
  };
}

function readDots(element: XmlElement | null, warn: WarnAt): 1 | 2 | undefined {
  const count = parseIntSafe(element && attributeValue(element, "count"), 0);
  if (count > MAX_DOTS) warn("dots-clamped", { max: MAX_DOTS });
  if (count <= 0) return undefined;
  return count === 1 ? 1 : 2;
}

/** A song counts at least two in the time of two, so the file's 2:1 is read as 4:2. */
function readTuplet(element: XmlElement | null): Tuplet | undefined {
  const number = (name: string): number => parseIntSafe(element && attributeValue(element, name), -1);
  const [numerator, denominator] = [number("num"), number("den")];
  if (!isCount(numerator, 1) || !isCount(denominator, 1)) return undefined;
  if (numerator === 1 && denominator === 1) return undefined;
  const factor = Math.min(numerator, denominator) === 1 ? 2 : 1;
  return { numerator: factor * numerator, denominator: factor * denominator };
}

/**
 * The note value in which a beat is picked when its tremolo halves it so many times; undefined when that is
 * too short.
 */
export function tremoloValue(duration: NoteValue, marks: number): NoteValue | undefined {
  return NOTE_VALUE_NUMBERS.get(noteValueNumber(duration)! * 2 ** marks);
}
