import type { BarModel, BeatModel } from "@quavrelle/model";
import { xPropertiesOf } from "../../gpif/values.ts";
import {
  CURVE_OFFSET_UNIT,
  CURVE_VALUE_UNIT,
  noteValueNumber,
  SLOW_BRUSH,
  X_PROPERTIES,
} from "../../tables/properties.ts";
import {
  BEAMING_PROPERTIES,
  CLEF_WORDS,
  CRESCENDO_WORDS,
  DYNAMICS_WORDS,
  FADE_WORDS,
  GOLPE_WORDS,
  NOTE_VALUE_WORDS,
  OTTAVA_WORDS,
  RASGUEADO_WORDS,
  SIMILE_MARK_WORDS,
  STEM_WORDS,
  STROKE_WORDS,
  WAH_WORDS,
  type Words,
} from "../../tables/words.ts";
import { hasChildElement, newElement, setAttribute, textNodes } from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import {
  type FieldWriters,
  withChild,
  withChildAt,
  withFlag,
  withProperty,
  withPropertyFlag,
  withPropertyText,
  withText,
  withXProperty,
} from "../fields.ts";

interface Point {
  readonly offset: number;
  /** Quarter tones. */
  readonly value: number;
}

/** A bend or whammy in the file's own numbers and names. */
type CurveTexts = Readonly<Record<(typeof CURVE_PARTS)[number], string>>;

/** In the order in which a "Whammy" element has them. */
const CURVE_PARTS = [
  "OriginValue",
  "MiddleValue",
  "DestinationValue",
  "OriginOffset",
  "MiddleOffset1",
  "MiddleOffset2",
  "DestinationOffset",
] as const;

/**
 * The curve without points that say nothing: repeated ones, and those at its end where it only stays. The very same when
 * all of them say something.
 */
export function plainCurve<Place extends { readonly offset: number }>(
  points: readonly Place[],
  heightOf: (point: Place) => number,
): readonly Place[] {
  const isNew = (point: Place, index: number): boolean =>
    index === 0 ||
    point.offset !== points[index - 1]!.offset ||
    heightOf(point) !== heightOf(points[index - 1]!);
  const told = points.filter(isNew);
  while (told.length > 2 && heightOf(told.at(-1)!) === heightOf(told.at(-2)!)) told.pop();
  return told.length === points.length ? points : told;
}

/**
 * The file's form of a curve: a start, an end, and between them one value that may last for a while. A straight
 * line gets its own middle. Null for curves that need more.
 */
export function curveTexts(points: readonly Point[]): CurveTexts | null {
  const [first, second, third = second] = points;
  const last = points.at(-1);
  if (!first || !second || !last || points.length > 4) return null;
  const middle = {
    offset: (first.offset + last.offset) / 2,
    value: (first.value + last.value) / 2,
  };
  const [from, to] = points.length === 2 ? [middle, middle] : [second, points.length === 4 ? third! : second];
  if (from.value !== to.value) return null;
  return {
    OriginValue: valueText(first.value),
    MiddleValue: valueText(from.value),
    DestinationValue: valueText(last.value),
    OriginOffset: offsetText(first.offset),
    MiddleOffset1: offsetText(from.offset),
    MiddleOffset2: offsetText(to.offset),
    DestinationOffset: offsetText(last.offset),
  };
}

const valueText = (value: number): string => (value * CURVE_VALUE_UNIT).toFixed(6);

/** The shortest number that is read as the very same offset, or the nearest there is. */
function offsetText(offset: number): string {
  const exact = offset / CURVE_OFFSET_UNIT;
  const candidates = [Math.round(exact).toFixed(6), exact.toFixed(6), String(exact)];
  return candidates.find((text) => Number(text) * CURVE_OFFSET_UNIT === offset) ?? exact.toFixed(6);
}

/** What the song decides about the words that beats may use. */
interface BeatContext {
  /** Lyrics of the beats would silence those that stand with the tracks. */
  readonly canHaveLyrics: boolean;
}

type Change<Value, Record = BeatModel> = (
  element: XmlElement,
  value: Value,
  record: Record,
) => XmlElement | null;

const word =
  <Word extends string>(child: string, words: Words<Word>): Change<Word | undefined> =>
  (beat, value) =>
    withText(beat, child, value === undefined ? null : words.write(value));

const flag =
  (child: string): Change<true | undefined> =>
  (beat, isOn) =>
    withFlag(beat, child, isOn === true);

const propertyFlag =
  (property: string): Change<true | undefined> =>
  (beat, isOn) =>
    withPropertyFlag(beat, property, isOn === true);

/** Reading halves the beat's note value so many times. */
const TREMOLO_TEXTS: Readonly<Record<number, string>> = { 2: "1/2", 4: "1/4", 8: "1/8" };

const writeTremolo: Change<unknown> = (beat, _, { duration, tremoloPicking }) => {
  if (!tremoloPicking) return withText(beat, "Tremolo", null);
  const text = TREMOLO_TEXTS[noteValueNumber(tremoloPicking)! / noteValueNumber(duration)!];
  return text === undefined ? null : withText(beat, "Tremolo", text);
};

const writeStrum: Change<BeatModel["strum"]> = (beat, strum) => {
  const isArpeggio = strum?.direction.startsWith("arpeggio") ?? false;
  const stroke = strum && STROKE_WORDS.write(strum.direction.toLowerCase().endsWith("up") ? "up" : "down");
  const written = withPropertyText(
    withText(beat, "Arpeggio", isArpeggio ? stroke! : null),
    "Brush",
    "Direction",
    isArpeggio ? null : (stroke ?? null),
  );
  if (!strum) return written;
  const property = isArpeggio ? X_PROPERTIES.arpeggioDuration : X_PROPERTIES.brushDuration;
  const isSlow = (xPropertiesOf(beat).get(property) ?? 0) > SLOW_BRUSH;
  if (isSlow === (strum.speed === "slow") && xPropertiesOf(beat).has(property)) return written;
  return withXProperty(written, property, strum.speed === "slow" ? 2 * SLOW_BRUSH : SLOW_BRUSH);
};

const writeBarre: Change<BeatModel["barre"]> = (beat, barre) =>
  withPropertyText(
    withPropertyText(beat, "BarreFret", "Fret", barre?.fret ?? null),
    "BarreString",
    "String",
    barre ? (barre.shape === "half" ? 1 : 0) : null,
  );

const writeTimer: Change<unknown> = (beat, _, { showTimer, timer = -1 }) =>
  withText(beat, "Timer", showTimer ? timer : null);

const writeBeamingMode: Change<BeatModel["beamingMode"]> = (beat, mode) => {
  const plain = Object.values(BEAMING_PROPERTIES).reduce(
    (written, [id]) => withXProperty(written, id, null),
    beat,
  );
  return mode ? withXProperty(plain, ...BEAMING_PROPERTIES[mode]) : plain;
};

const writeLyrics = (beat: XmlElement, lines: BeatModel["lyrics"], _: BeatModel, context: BeatContext) => {
  if (!context.canHaveLyrics) return null;
  const elements = lines?.map((line) => newElement("Line", textNodes(line, true)));
  return withChild(beat, "Lyrics", elements ? newElement("Lyrics", elements) : null);
};

const WHAMMY_PROPERTIES = [
  "WhammyBar",
  "WhammyBarOriginValue",
  "WhammyBarOriginOffset",
  "WhammyBarMiddleValue",
  "WhammyBarMiddleOffset1",
  "WhammyBarMiddleOffset2",
  "WhammyBarDestinationValue",
  "WhammyBarDestinationOffset",
];

const writeWhammy: Change<BeatModel["whammy"]> = (beat, whammy) => {
  const texts = whammy && curveTexts(whammy.points);
  if (whammy && !texts) return null;
  const plain = WHAMMY_PROPERTIES.reduce((written, name) => withProperty(written, name, null), beat);
  const element = Object.entries(texts ?? {}).reduce(
    (written, [name, text]) => setAttribute(written, name.charAt(0).toLowerCase() + name.slice(1), text),
    newElement("Whammy"),
  );
  return withChild(plain, "Whammy", texts ? element : null);
};

/** The direction in which the stem was last drawn. */
export const withStem = (beat: XmlElement, direction: BeatModel["computedBeamDirection"]): XmlElement =>
  withText(beat, "TransposedPitchStemOrientation", direction ? STEM_WORDS.write(direction) : "Undefined");

export const withDynamics = (beat: XmlElement, dynamics: BeatModel["dynamics"] = "f"): XmlElement =>
  withText(beat, "Dynamic", DYNAMICS_WORDS.write(dynamics));

/** The fields of a beat that stand in its own element. */
export const BEAT_WRITERS: FieldWriters<BeatModel, BeatContext> = {
  duration: writeTremolo,
  dynamics: withDynamics,
  text: (beat, text) => withText(beat, "FreeText", text || null, "forPeople"),
  lyrics: writeLyrics,
  strum: writeStrum,
  pickStroke: (beat, stroke) =>
    withPropertyText(beat, "PickStroke", "Direction", stroke ? STROKE_WORDS.write(stroke) : null),
  tremoloPicking: writeTremolo,
  slap: propertyFlag("Slapped"),
  pop: propertyFlag("Popped"),
  fade: word("Fadding", FADE_WORDS),
  crescendo: word("Hairpin", CRESCENDO_WORDS),
  wah: word("Wah", WAH_WORDS),
  golpe: word("Golpe", GOLPE_WORDS),
  rasgueado: (beat, pattern) =>
    withPropertyText(beat, "Rasgueado", "Rasgueado", pattern ? RASGUEADO_WORDS.write(pattern) : null),
  barre: writeBarre,
  slashed: flag("Slashed"),
  whammy: writeWhammy,
  ottava: word("Ottavia", OTTAVA_WORDS),
  deadSlapped: flag("DeadSlapped"),
  showTimer: writeTimer,
  timer: writeTimer,
  beamDirection: (beat, direction) =>
    withText(
      withChild(beat, "TransposedPitchStemOrientationUserDefined", null),
      "UserTransposedPitchStemOrientation",
      direction ? STEM_WORDS.write(direction) : null,
    ),
  computedBeamDirection: withStem,
  beamingMode: writeBeamingMode,
  invertBeamDirection: (beat, isOn) => withXProperty(beat, X_PROPERTIES.invertBeam, isOn ? 1 : null),
};

/** The fields of a beat that stand in its rhythm. */
export const RHYTHM_WRITERS: FieldWriters<BeatModel> = {
  duration: (rhythm, duration) => withText(rhythm, "NoteValue", NOTE_VALUE_WORDS.write(duration)),
  dots: (rhythm, dots) =>
    dots
      ? withChildAt(rhythm, "AugmentationDot", (dot) => setAttribute(dot, "count", String(dots)))
      : withChild(rhythm, "AugmentationDot", null),
  tuplet: (rhythm, tuplet) =>
    tuplet
      ? withChildAt(rhythm, "PrimaryTuplet", (element) =>
          setAttribute(
            setAttribute(element, "num", String(tuplet.numerator)),
            "den",
            String(tuplet.denominator),
          ),
        )
      : withChild(rhythm, "PrimaryTuplet", null),
};

/** The relative width of a bar; the plain width is left out. */
function writeScale(bar: XmlElement, scale: number | undefined): XmlElement {
  if (scale === undefined) return withXProperty(bar, X_PROPERTIES.barScale, null);
  return withXProperty(bar, X_PROPERTIES.barScale, (property) => {
    const isSingle = hasChildElement(property, "Float") && !hasChildElement(property, "Double");
    return withText(property, isSingle ? "Float" : "Double", scale);
  });
}

/** The fields of a bar beside its voices. */
export const BAR_WRITERS: FieldWriters<BarModel> = {
  clef: (bar, clef = "g2") => withText(bar, "Clef", CLEF_WORDS.write(clef)),
  clefOttava: (bar, ottava) => withText(bar, "Ottavia", ottava ? OTTAVA_WORDS.write(ottava) : null),
  simileMark: (bar, mark) => withText(bar, "SimileMark", mark ? SIMILE_MARK_WORDS.write(mark) : null),
  displayScale: writeScale,
};
