/*
 * Turns the fields of the song's beats and bars into edits of the XML elements that hold them.
 * Three tables map a field to a function that takes the element and the new value, and where
 * needed the whole record and a context, and gives back the element. Fields that differ only in
 * the name of their child and in their words get their functions from small factories. Fields that
 * share one child, as the two of the timer do, share one writer that reads the record instead of
 * the value. Lyrics and whammy may give null in place of an element.
 */
import { type BarModel, type BeatModel, usualClef } from "@quavrelle/model";
import { xPropertiesOf } from "../../gpif/values.ts";
import { noteValueNumber, SLOW_BRUSH, X_PROPERTIES } from "../../tables/properties.ts";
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
  TREMOLO_WORDS,
  WAH_WORDS,
  type Words,
} from "../../tables/words.ts";
import { hasChildElement, newElement, setAttribute, textNodes } from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { curveTexts } from "../curves.ts";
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
import type { WrittenStaff } from "./notes.ts";

/** What the song decides about the words that beats may use. */
interface BeatContext {
  /** Lyrics of the beats would silence those that stand with the tracks. */
  readonly canHaveLyrics: boolean;
}

/** The fields of a beat that stand in its own element. */
export const BEAT_WRITERS: FieldWriters<BeatModel, BeatContext> = {
  dynamics: withDynamics,
  // An empty text is treated like a missing one.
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
  beamDirection: withChosenStem,
  // The stem last drawn may be marked as the chosen one, which has to be said otherwise once another is drawn.
  computedBeamDirection: (beat, direction, { beamDirection }) =>
    withStem(hasChildElement(beat, CHOSEN_STEM_MARK) ? withChosenStem(beat, beamDirection) : beat, direction),
  beamingMode: writeBeamingMode,
  // Off is passed on as null, not as 0.
  invertBeamDirection: (beat, isOn) => withXProperty(beat, X_PROPERTIES.invertBeam, isOn ? 1 : null),
};

/** The fields of a beat that stand in its rhythm. */
export const RHYTHM_WRITERS: FieldWriters<BeatModel> = {
  duration: (rhythm, duration) => withText(rhythm, "NoteValue", NOTE_VALUE_WORDS.write(duration)),
  // Zero dots take the same way as undefined, so a count of 0 is never written.
  dots: (rhythm, dots) =>
    dots
      ? withChildAt(rhythm, "AugmentationDot", (dot) => setAttribute(dot, "count", String(dots)))
      : withChild(rhythm, "AugmentationDot", null),
  // Three notes in the time of two, numerator 3 and denominator 2, give num="3" and den="2".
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

/** The fields of a bar beside its voices. */
export const BAR_WRITERS: FieldWriters<BarModel, Pick<WrittenStaff, "track">> = {
  // A bar that names no clef still gets one written, the usual one of its track. That is why this
  // table needs the track in its context.
  clef: (bar, clef, _, { track }) => withText(bar, "Clef", CLEF_WORDS.write(clef ?? usualClef(track))),
  clefOttava: (bar, ottava) => withText(bar, "Ottavia", ottava ? OTTAVA_WORDS.write(ottava) : null),
  simileMark: (bar, mark) => withText(bar, "SimileMark", mark ? SIMILE_MARK_WORDS.write(mark) : null),
  displayScale: writeScale,
};

function word<Word extends string>(child: string, words: Words<Word>) {
  return (beat: XmlElement, value: Word | undefined): XmlElement =>
    withText(beat, child, value === undefined ? null : words.write(value));
}

/**
 * The model has true or undefined here, and the comparison makes a plain boolean of it.
 */
function flag(child: string) {
  return (beat: XmlElement, isOn: true | undefined): XmlElement => withFlag(beat, child, isOn === true);
}

function propertyFlag(property: string) {
  return (beat: XmlElement, isOn: true | undefined): XmlElement =>
    withPropertyFlag(beat, property, isOn === true);
}

/** Songs may ask for speeds that no file has. */
function writeTremolo(beat: XmlElement, value: BeatModel["tremoloPicking"]): XmlElement {
  if (!value) return withText(beat, "Tremolo", null);
  // A number up to 8 becomes an eighth, 16 a sixteenth, and anything else, such as 64, a
  // thirty-second.
  const number = noteValueNumber(value)!;
  const nearest = number <= 8 ? "eighth" : number === 16 ? "sixteenth" : "thirtySecond";
  return withText(beat, "Tremolo", TREMOLO_WORDS.write(nearest));
}

/**
 * A strum stands either in the Arpeggio child or in the Brush property. Both are written each
 * time, one of them with null, so that a brush that becomes an arpeggio doesn't stay behind as a
 * brush.
 */
function writeStrum(beat: XmlElement, strum: BeatModel["strum"]): XmlElement {
  const isArpeggio = strum?.direction.startsWith("arpeggio") ?? false;
  // Lower case lets "up" and a direction that ends in "Up" match alike; whatever ends otherwise
  // counts as down.
  const stroke = strum && STROKE_WORDS.write(strum.direction.toLowerCase().endsWith("up") ? "up" : "down");
  const written = withPropertyText(
    withText(beat, "Arpeggio", isArpeggio ? stroke! : null),
    "Brush",
    "Direction",
    isArpeggio ? null : (stroke ?? null),
  );
  if (!strum) return written;
  const property = isArpeggio ? X_PROPERTIES.arpeggioDuration : X_PROPERTIES.brushDuration;
  // A missing duration counts as 0 here and so as not slow, which is why the next step also asks
  // whether the property is there.
  const isSlow = (xPropertiesOf(beat).get(property) ?? 0) > SLOW_BRUSH;
  // The song knows only slow or not, so a duration in the file stays as long as it falls on the
  // right side of SLOW_BRUSH. Otherwise twice that limit stands for slow, and the limit itself for
  // the rest, since only more than the limit reads as slow.
  if (isSlow === (strum.speed === "slow") && xPropertiesOf(beat).has(property)) return written;
  return withXProperty(written, property, strum.speed === "slow" ? 2 * SLOW_BRUSH : SLOW_BRUSH);
}

function writeBarre(beat: XmlElement, barre: BeatModel["barre"]): XmlElement {
  // A half barre gives 1 and any other shape 0; null is kept for no barre at all, so 0 must not be
  // taken for a missing value.
  const string = barre ? (barre.shape === "half" ? 1 : 0) : null;
  return withPropertyText(
    withPropertyText(beat, "BarreFret", "Fret", barre?.fret ?? null),
    "BarreString",
    "String",
    string,
  );
}

/**
 * Showing and time are both needed whichever of the two has changed, so the value passed in is
 * ignored. A timer that is shown without a time is written as -1.
 */
function writeTimer(beat: XmlElement, _: unknown, { showTimer, timer = -1 }: BeatModel): XmlElement {
  return withText(beat, "Timer", showTimer ? timer : null);
}

function writeBeamingMode(beat: XmlElement, mode: BeatModel["beamingMode"]): XmlElement {
  // The modes may use different properties, so those of all modes are cleared before the one for
  // the new mode is set.
  const plain = Object.values(BEAMING_PROPERTIES).reduce(
    (written, [id]) => withXProperty(written, id, null),
    beat,
  );
  return mode ? withXProperty(plain, ...BEAMING_PROPERTIES[mode]) : plain;
}

function writeLyrics(
  beat: XmlElement,
  lines: BeatModel["lyrics"],
  _: BeatModel,
  context: BeatContext,
): XmlElement | null {
  if (!context.canHaveLyrics) return null;
  const elements = lines?.map((line) => newElement("Line", textNodes(line, true)));
  // An empty list of lines still gives a Lyrics element, one without lines; only undefined gives
  // null.
  return withChild(beat, "Lyrics", elements ? newElement("Lyrics", elements) : null);
}

/**
 * The properties that can describe a whammy beside its own element. They are cleared whenever the
 * field is written, so that the beat doesn't say two different things.
 */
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

function writeWhammy(beat: XmlElement, whammy: BeatModel["whammy"]): XmlElement | null {
  const texts = whammy && curveTexts(whammy.points);
  // A curve without texts is given up before anything is edited, whereas a beat without a whammy
  // goes on and has its old one cleared.
  if (whammy && !texts) return null;
  const plain = WHAMMY_PROPERTIES.reduce((written, name) => withProperty(written, name, null), beat);
  // The names of the texts become attributes with a small first letter, so "OriginValue" would
  // become "originValue".
  const element = Object.entries(texts ?? {}).reduce(
    (written, [name, text]) => setAttribute(written, name.charAt(0).toLowerCase() + name.slice(1), text),
    newElement("Whammy"),
  );
  return withChild(plain, "Whammy", texts ? element : null);
}

const CHOSEN_STEM_MARK = "TransposedPitchStemOrientationUserDefined";

/** The direction that somebody chose for the stem. */
function withChosenStem(beat: XmlElement, direction: BeatModel["beamDirection"]): XmlElement {
  const word = direction ? STEM_WORDS.write(direction) : null;
  // The mark goes even when no direction is chosen, or the last drawn stem would still pass for a
  // chosen one.
  return withText(withChild(beat, CHOSEN_STEM_MARK, null), "UserTransposedPitchStemOrientation", word);
}

/** The direction in which the stem was last drawn. */
export function withStem(beat: XmlElement, direction: BeatModel["computedBeamDirection"]): XmlElement {
  // Unlike the chosen direction, a missing drawn one is written as a word of its own.
  const word = direction ? STEM_WORDS.write(direction) : "Undefined";
  return withText(beat, "TransposedPitchStemOrientation", word);
}

/**
 * A beat without dynamics is written as "f".
 */
export function withDynamics(beat: XmlElement, dynamics: BeatModel["dynamics"] = "f"): XmlElement {
  return withText(beat, "Dynamic", DYNAMICS_WORDS.write(dynamics));
}

/** The relative width of a bar; the plain width is left out. */
function writeScale(bar: XmlElement, scale: number | undefined): XmlElement {
  if (scale === undefined) return withXProperty(bar, X_PROPERTIES.barScale, null);
  return withXProperty(bar, X_PROPERTIES.barScale, (property) => {
    // A property that holds its number only as a Float keeps that form; a new one, or one with a
    // Double, is written as a Double.
    const isSingle = hasChildElement(property, "Float") && !hasChildElement(property, "Double");
    return withText(property, isSingle ? "Float" : "Double", scale);
  });
}
