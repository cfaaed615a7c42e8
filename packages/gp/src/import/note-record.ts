import {
  type Accidental,
  clamp,
  compact,
  type Fingering,
  type Harmonic,
  MAX_FRET,
  type NoteModel,
  type NoteValue,
  type Slide,
  type Vibrato,
} from "@quavrelle/model";
import {
  childrenByName,
  childText,
  type ElementsByName,
  flag,
  parseFloatSafe,
  parseIntSafe,
  propertiesOf,
  xPropertiesOf,
} from "../gpif/values.ts";
import { elementArticulation } from "../tables/drums.ts";
import { spelledPitchOf } from "../tables/pitches.ts";
import {
  ACCENT_FLAGS,
  FILE_TICKS_PER_QUARTER,
  NOTE_VALUE_NUMBERS,
  SLIDE_IN_FLAGS,
  SLIDE_OUT_FLAGS,
  STACCATO_FLAG,
  X_PROPERTIES,
} from "../tables/properties.ts";
import {
  ACCIDENTAL_WORDS,
  FINGER_WORDS,
  HARMONIC_WORDS,
  ORNAMENT_WORDS,
  VIBRATO_WORDS,
} from "../tables/words.ts";
import { attributeValue, childElement } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type CurvePoint, pointsOfProperties } from "./curves.ts";

/** A note as the file describes it. Which of its places counts depends on the staff it stands on. */
export interface ParsedNote {
  /** Counted from 0, the lowest string. */
  readonly string: number | undefined;
  readonly fret: number;
  /** The MIDI number of a note that names its pitch. */
  readonly pitch: number | undefined;
  /** Of the drum kit: an index into it or, in older files, the articulation's id. */
  readonly articulation: number | undefined;
  /** Goes on with an earlier note, which the file doesn't name. */
  readonly isTieDestination: boolean;
  /** A later note goes on with it. */
  readonly isTieOrigin: boolean;
  /** Leads to a later note without being struck again, if there is one. */
  readonly isHammerOrigin: boolean;
  readonly isLeftHandTapped: boolean;
  readonly isTapped: boolean;
  readonly slide: Slide;
  readonly bendPoints: readonly CurvePoint[];
  readonly trill: { readonly pitch: number; readonly speed: NoteValue } | undefined;
  readonly harmonic: Harmonic | undefined;
  readonly showStringNumber: boolean;
  readonly vibrato: Vibrato | undefined;
  readonly fingering: Fingering;
  readonly accidental: Accidental | undefined;
  /** The written pitch that the accidental spells; undefined when the file doesn't say. */
  readonly spelledPitch: number | undefined;
  /** What the song says of a note just like that, whatever staff it stands on. */
  readonly techniques: Pick<
    NoteModel,
    "isDead" | "isGhost" | "isPalmMute" | "isLetRing" | "isStaccato" | "accent" | "ornament"
  >;
}

export function parseNote(element: XmlElement): ParsedNote {
  const children = childrenByName(element);
  const properties = propertiesOf(element);
  const number = (property: string, child: string): number | undefined =>
    properties.has(property) ? parseIntSafe(properties.childText(property, child), 0) : undefined;
  const tie = children.get("Tie");
  const accents = parseIntSafe(children.text("Accent"), 0);
  return {
    string: number("String", "String"),
    fret: number("Fret", "Fret") ?? 0,
    pitch: pitchOf(number("Octave", "Number"), number("Tone", "Step")),
    articulation: articulationOf(children, number("Element", "Element"), number("Variation", "Variation")),
    isTieDestination: isTrue(tie && attributeValue(tie, "destination")),
    isTieOrigin: isTrue(tie && attributeValue(tie, "origin")),
    isHammerOrigin: properties.isEnabled("HopoOrigin"),
    isLeftHandTapped: properties.has("LeftHandTapped"),
    isTapped: properties.has("Tapped"),
    slide: slideOf(number("Slide", "Flags") ?? 0),
    bendPoints: properties.has("Bended") ? pointsOfProperties(properties, "Bend") : [],
    trill: trillOf(children, element),
    harmonic: harmonicOf(properties),
    showStringNumber: properties.isEnabled("ShowStringNumber"),
    vibrato: VIBRATO_WORDS.read(children.text("Vibrato")),
    fingering: fingeringOf(children),
    ...spellingOf(children, properties),
    techniques: compact<ParsedNote["techniques"]>({
      isDead: flag(properties.isEnabled("Muted")),
      isGhost: flag(children.text("AntiAccent")?.toLowerCase() === "normal"),
      isPalmMute: flag(properties.isEnabled("PalmMuted")),
      isLetRing: flag(children.has("LetRing")),
      isStaccato: flag((accents & STACCATO_FLAG) !== 0),
      accent: lastFlag(ACCENT_FLAGS, accents),
      ornament: ORNAMENT_WORDS.read(children.text("Ornament")),
    }),
  };
}

const isTrue = (text: string | null | undefined): boolean => text?.toLowerCase() === "true";

function pitchOf(octave: number | undefined, tone: number | undefined): number | undefined {
  if (octave === undefined) return undefined;
  return octave * 12 + (tone ?? 0);
}

/** Older files name drums by element and variation instead. */
function articulationOf(
  children: ElementsByName,
  element: number | undefined,
  variation: number | undefined,
): number | undefined {
  const named = children.text("InstrumentArticulation");
  const articulation =
    element !== undefined && variation !== undefined
      ? elementArticulation(element, variation)
      : parseIntSafe(named, named === null ? -1 : 0);
  return articulation < 0 ? undefined : articulation;
}

const firstFlag = <Word extends string>(flags: Readonly<Record<Word, number>>, bits: number) =>
  (Object.keys(flags) as Word[]).find((word) => (bits & flags[word]) !== 0);

const lastFlag = <Word extends string>(flags: Readonly<Record<Word, number>>, bits: number) =>
  (Object.keys(flags) as Word[]).findLast((word) => (bits & flags[word]) !== 0);

/** A pick slide replaces any other slide out of the note. */
function slideOf(bits: number): Slide {
  const { pickSlideDown, pickSlideUp, ...plain } = SLIDE_OUT_FLAGS;
  const out = firstFlag({ pickSlideDown, pickSlideUp }, bits) ?? firstFlag(plain, bits);
  const into = firstFlag(SLIDE_IN_FLAGS, bits);
  return { ...(out && { out }), ...(into && { in: into }) };
}

function trillOf(children: ElementsByName, element: XmlElement): ParsedNote["trill"] {
  const pitch = parseIntSafe(children.text("Trill"), -1);
  if (pitch < 0) return undefined;
  const ticks = xPropertiesOf(element).get(X_PROPERTIES.trillSpeed) ?? 0;
  const speed = NOTE_VALUE_NUMBERS.get((4 * FILE_TICKS_PER_QUARTER) / ticks);
  return { pitch, speed: speed ?? "sixteenth" };
}

function harmonicOf(properties: ElementsByName): Harmonic | undefined {
  const type = HARMONIC_WORDS.read(properties.childText("HarmonicType", "HType")?.toLowerCase() ?? null);
  if (!type) return undefined;
  const position = clamp(parseFloatSafe(properties.childText("HarmonicFret", "HFret"), 0), 0, MAX_FRET);
  return position === 0 ? { type } : { type, artificialKey: position };
}

function fingeringOf(children: ElementsByName): Fingering {
  const left = FINGER_WORDS.read(children.text("LeftFingering"));
  const right = FINGER_WORDS.read(children.text("RightFingering"));
  return { ...(left && { left }), ...(right && { right }) };
}

const OLD_ACCIDENTALS: ReadonlyMap<string | null, Accidental> = new Map([
  ["Sharp", "sharp"],
  ["Flat", "flat"],
]);

/** Of the written pitch, which older files don't spell. */
function spellingOf(
  children: ElementsByName,
  properties: ElementsByName,
): Pick<ParsedNote, "accidental" | "spelledPitch"> {
  const spelling = properties.get("TransposedPitch") ?? properties.get("ConcertPitch");
  const pitch = spelling && childElement(spelling, "Pitch");
  return {
    accidental: spelling
      ? ACCIDENTAL_WORDS.read(pitch ? childText(pitch, "Accidental") : null)
      : OLD_ACCIDENTALS.get(children.text("Accidental")),
    spelledPitch: spelledPitchOf(spelling)?.midi,
  };
}
