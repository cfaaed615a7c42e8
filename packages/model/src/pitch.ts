import type { KeyMode } from "./records/master-bar.ts";
import {
  type GraceNoteModel,
  isPitchedNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  type PitchPlace,
  pitchOfMidi,
} from "./records/note.ts";
import type { TrackModel } from "./records/track.ts";

/*
 * What a note sounds, and what tells it from the others of its beat.
 */

/**
 * The MIDI number that a note sounds, before the track's transposition; null for drums. A harmonic that isn't
 * natural counts as its fret: `overtoneOf` says how far above it sounds.
 */
export function realValue(note: NoteModel, strings: TunedStrings): number | null {
  if (isStringNote(note)) {
    const open = stringTuningOf(strings, note.string) ?? 0;
    return note.harmonic?.type === "natural"
      ? open + harmonicPitch(harmonicPosition(note))
      : open + note.fret;
  }
  return isPitchedNote(note) ? midiNumberOf(note) : null;
}

/** The key that a keyboard note sounds on its track, as a MIDI number; undefined for notes without keys. */
export const keyOf = (
  { octave, tone }: NoteModel | GraceNoteModel,
  { transposition = 0 }: Pick<TrackModel, "transposition">,
): number | undefined =>
  octave === undefined || tone === undefined ? undefined : midiNumberOf({ octave, tone }) - transposition;

/** The place of the note that sounds the key on the track. */
export const pitchOfKey = (
  key: number,
  { transposition = 0 }: Pick<TrackModel, "transposition">,
): PitchPlace => pitchOfMidi(key + transposition);

/** What the pitches of strings come from: a track, or a tuning alone. */
export interface TunedStrings {
  /** Open strings, lowest first. */
  readonly tuning?: readonly number[] | undefined;
  readonly capo?: number | undefined;
}

/** The MIDI number of an open string with the capo; undefined for a string that the tuning lacks. */
export function stringTuningOf({ tuning, capo = 0 }: TunedStrings, string: number): number | undefined {
  const open = tuning?.[tuning.length - string];
  return open === undefined ? undefined : open + capo;
}

/** Half of the string that is left: an octave above the fret. */
const USUAL_POSITION = 12;

/**
 * Where a harmonic is touched: a natural one on the neck, any other so many frets above its own. Only imported ones
 * name it. Undefined for a note that is none.
 */
export function harmonicPosition({ harmonic, fret }: NoteModel): number | undefined {
  return harmonic && (harmonic.artificialKey ?? (harmonic.type === "natural" ? fret : USUAL_POSITION));
}

/** How many semitones a harmonic sounds above its fret; 0 for natural ones, and for notes that are none. */
export const overtoneOf = (note: NoteModel): number =>
  note.harmonic?.type === "natural" ? 0 : harmonicPitch(harmonicPosition(note));

/** Semitones above the open string of a natural harmonic touched at a fret position; 0 where none sounds. */
export function harmonicPitch(position: number | undefined): number {
  if (position === undefined) return 0;
  if (isAlmostEqualTo(position, 2.4)) return 36;
  if (isAlmostEqualTo(position, 2.7)) return 34;
  if (position < 3) return 0;
  if (position === 14) return 34;
  return HARMONIC_PITCHES.find(([end]) => position <= end)?.[1] ?? 0;
}

/** The upper end of each range of fret positions, with the semitones that a harmonic there sounds. */
const HARMONIC_PITCHES: readonly (readonly [number, number])[] = [
  [3.5, 31],
  [4, 28],
  [5, 24],
  [6, 34],
  [7, 19],
  [8.5, 36],
  [9, 28],
  [10, 34],
  [11, 0],
  [12, 12],
  [14, 0],
  [15, 34],
  [16, 28],
  [17, 36],
  [18, 0],
  [19, 19],
  [21, 0],
  [22, 36],
  [24, 24],
];

const isAlmostEqualTo = (a: number, b: number) => Math.abs(a - b) < 0.00001;

/**
 * What a note is played on: the string ("s3"), the pitch ("p60") or the drum ("a12"). No two notes of a beat
 * share it, and by it ties, slides and bends find the next note.
 */
export function noteIdentityKey(note: NoteModel): string {
  if (isStringNote(note)) return `s${note.string}`;
  return isPitchedNote(note) ? `p${midiNumberOf(note)}` : `a${note.articulation}`;
}

/** The note's string; undefined for notes without strings. */
export const stringOf = (note: NoteModel): number | undefined =>
  isStringNote(note) ? note.string : undefined;

/*
 * The one vocabulary for pitches in the whole program: a letter with "#" or "b", and the octave in which
 * 60 is C4. The score itself spells notes by its key signatures.
 */

/** The pitch classes, C first. */
export const TONE_NAMES = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"] as const;

/** 0 (C) to 11 (B), whatever the octave. */
export const pitchClass = (midi: number): number => ((midi % 12) + 12) % 12;

/** The name without the octave: 61 is "C#". */
export const midiToneName = (midi: number): string => TONE_NAMES[pitchClass(midi)] ?? "";

/** The name with the octave: 60 is "C4". */
export const midiNoteName = (midi: number): string => `${midiToneName(midi)}${Math.floor(midi / 12) - 1}`;

/** The names of the open strings with their octaves; a tuning itself goes from low to high. */
export function tuningNoteNames(tuning: readonly number[], order: StringOrder): readonly string[] {
  const names = tuning.map(midiNoteName);
  return order === "lowToHigh" ? names : names.reverse();
}

type StringOrder = "lowToHigh" | "highToLow";

/** The tonic of the key with so many sharps, or flats when negative: −2 is "Bb" in major, "G" in minor. */
export function keyTonicName(accidentals: number, mode: KeyMode): string {
  const fifth = accidentals + (mode === "minor" ? 4 : 1);
  const sharps = Math.floor(fifth / FIFTHS.length);
  return `${FIFTHS[fifth - sharps * FIFTHS.length] ?? ""}${(sharps < 0 ? "b" : "#").repeat(Math.abs(sharps))}`;
}

/** The letters as the circle of fifths goes through them, over and over, with one more sharp each time. */
const FIFTHS = ["F", "C", "G", "D", "A", "E", "B"] as const;

/** How many sharps or flats a key has: "3♯", "2♭", "0". */
export const keyAccidentalCount = (accidentals: number): string =>
  accidentals === 0 ? "0" : `${Math.abs(accidentals)}${accidentals > 0 ? "♯" : "♭"}`;
