import type { BeatModel } from "@quavrelle/model";
import { xPropertiesOf } from "../../gpif/index.ts";
import {
  BEAMING_PROPERTIES,
  CRESCENDO_WORDS,
  DYNAMICS_WORDS,
  FADE_WORDS,
  GOLPE_WORDS,
  NOTE_VALUE_WORDS,
  noteValueNumber,
  OTTAVA_WORDS,
  RASGUEADO_WORDS,
  SLOW_BRUSH,
  STEM_WORDS,
  STROKE_WORDS,
  WAH_WORDS,
  type Words,
  X_PROPERTIES,
} from "../../tables/index.ts";
import { newElement, setAttribute, textNodes, type XmlElement } from "../../xml/index.ts";
import {
  withChild,
  withChildAt,
  withFlag,
  withProperty,
  withPropertyFlag,
  withPropertyText,
  withText,
  withXProperty,
} from "../score/fields.ts";
import { curveTexts } from "./curves.ts";
import type { FieldWriters } from "./write-fields.ts";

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
