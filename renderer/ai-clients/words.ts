import { bendValueText } from "@quavrelle/engrave";
import { createTranslator, type MessageKey, type MessageParams } from "@quavrelle/i18n";
import {
  type Accent,
  type Accidental,
  type BeatModel,
  type Bend,
  DIRECTION_TEXTS,
  type Direction,
  drumLabel,
  type Harmonic,
  isPercussionNote,
  isPitchedNote,
  type KeySignature,
  keyTonicName,
  midiNoteName,
  midiNumberOf,
  type NoteModel,
  type RepeatEnd,
  resolveDrumLabel,
  type Section,
  type Slide,
  type Strum,
  type TempoChange,
  type TimeSignature,
  TONE_NAMES,
  type TrackModel,
  type Tuplet,
  type Vibrato,
} from "@quavrelle/model";
import { getTranslator } from "../state/index.ts";

/*
 * The song keeps numbers, codes and records where musicians write "3/4", "E Minor" or "Snare".
 */

/** What a record has in a field, as musicians write it; undefined where they have no way of their own. */
export const written = (
  record: string,
  field: string,
  value: unknown,
  track: TrackModel | undefined,
): string | undefined =>
  value === undefined ? undefined : WRITERS[`${record}.${field}`]?.(value as never, track);

/** By the record that has the value, and its field. */
const WRITERS: Readonly<Record<string, Writer>> = {
  "masterBars.timeSignature": ({ numerator, denominator }: TimeSignature) => `${numerator}/${denominator}`,
  "masterBars.keySignature": keySignature,
  "masterBars.tempoChanges": (changes: readonly TempoChange[]) =>
    changes.map(({ bpm }) => `♩ = ${bpm}`).join(", "),
  "masterBars.directions": (directions: readonly Direction[]) =>
    directions.map((direction) => DIRECTION_TEXTS[direction]).join(", "),
  "masterBars.alternateEndings": (passes: readonly number[]) => passes.join(", "),
  "masterBars.section": ({ text, marker }: Section) => marker ?? text,
  "masterBars.repeatEnd": ({ count }: RepeatEnd) => `×${count}`,
  "bars.keySignature": keySignature,
  "bars.clef": (value: string) => word("inspector.clef", value),
  "bars.simileMark": (value: string) => word("inspector.simile", value),
  "beats.duration": (value: string) => word("music.duration", value),
  "beats.tuplet": ({ numerator, denominator }: Tuplet) => `${numerator}:${denominator}`,
  "beats.strum": ({ direction }: Strum) => word("inspector.strum", direction),
  "notes.articulation": drumName,
  /** The height of each point as tablature writes it: "0 – full – 0". */
  "notes.bend": ({ points }: Bend) =>
    points.map(({ quarterTones }) => bendValueText(quarterTones) || "0").join(" – "),
  "notes.harmonic": ({ type }: Harmonic) => word("music.harmonic", type),
  "notes.slide": (slide: Slide) =>
    Object.values(slide)
      .map((way) => word("music.slide", way))
      .join(", "),
  "notes.ornament": (value: string) => word("music.ornament", value),
  "notes.vibrato": (value: Vibrato) => getTranslator().t(VIBRATO_NAMES[value]),
  "notes.accent": (value: Accent) => getTranslator().t(ACCENT_NAMES[value]),
  "notes.accidental": (value: Accidental) => ACCIDENTAL_SIGNS[value],
  // Middle C, the fifth octave's in the song, is C4 on the page.
  "notes.octave": (octave: number) => `${octave - 1}`,
  "notes.tone": (tone: number) => TONE_NAMES[tone],
};

type Writer = (value: never, track?: TrackModel) => string | undefined;

const VIBRATO_NAMES: Readonly<Record<Vibrato, MessageKey>> = {
  slight: "music.technique.vibrato",
  wide: "music.technique.wideVibrato",
};
const ACCENT_NAMES: Readonly<Record<Accent, MessageKey>> = {
  normal: "music.technique.accent",
  heavy: "music.technique.heavyAccent",
  tenuto: "music.technique.tenuto",
};
const ACCIDENTAL_SIGNS: Readonly<Record<Accidental, string>> = {
  sharp: "♯",
  flat: "♭",
  doubleSharp: "♯♯",
  doubleFlat: "♭♭",
};

/** A whole beat or note in a few words. */
export const writtenEntry = (
  entry: BeatModel | NoteModel,
  track: TrackModel | undefined,
): string | undefined => ("notes" in entry ? beatText(entry, track) : noteText(entry, track));

/** "Quarter Note: C4, E4" or "Quarter Note: Rest" */
function beatText({ duration, notes }: BeatModel, track?: TrackModel): string {
  const { t } = getTranslator();
  const content = notes.map((note) => noteText(note, track)).join(", ") || t("diff.field.isRest");
  return `${word("music.duration", duration)}: ${content}`;
}

/** "String 2 / Fret 5", "C4" or "Snare" */
function noteText(note: NoteModel, track?: TrackModel): string | undefined {
  if (isPitchedNote(note)) return midiNoteName(midiNumberOf(note));
  if (isPercussionNote(note)) return drumName(note.articulation, track);
  const { t } = getTranslator();
  const numbered = (key: MessageKey, index: number) => t("diff.indexed", { name: t(key), index });
  return [numbered("diff.field.string", note.string), numbered("diff.field.fret", note.fret)].join(
    t("diff.locationSeparator"),
  );
}

function drumName(articulation: number, track?: TrackModel): string | undefined {
  const drum = track?.percussionArticulations?.[articulation];
  return drum && resolveDrumLabel(drumLabel(drum), drum.outputMidiNumber, getTranslator().t);
}

function keySignature({ accidentals, mode }: KeySignature): string {
  const note = keyTonicName(accidentals, mode);
  return getTranslator().t("music.key.name", { note, mode: word("music.key", mode) });
}

/** The word's own message where it has one. */
const word = (family: string, value: string): string => {
  const key = knownKey(`${family}.${value}`);
  return key ? getTranslator().t(key) : value;
};

/** The text as clients read it: in English, whatever language the user speaks. */
export const aiLabel = (key: string, params?: MessageParams): string => english.t(key as MessageKey, params);

/** The key when there is a text for it, else null. */
export const knownKey = (key: string): MessageKey | null =>
  aiLabel(key) === key ? null : (key as MessageKey);

const english = createTranslator("en", () => {});
