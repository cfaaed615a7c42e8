import {
  type BeatModel,
  isPitchedNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  type Ottava,
} from "@quavrelle/model";
import type { CarriedBend } from "../types/bends.ts";
import type { StaffPitch } from "../types/staff.ts";

/** The note's string; undefined for notes without strings. */
export const stringOf = (note: NoteModel): number | undefined =>
  isStringNote(note) ? note.string : undefined;

/**
 * By what ties and slides find the next note: the string, or a negative number that stands for the pitch of a
 * keyboard's note or for the drum.
 */
export function noteLineOf(note: NoteModel): number {
  if (isStringNote(note)) return note.string;
  return isPitchedNote(note) ? -1 - midiNumberOf(note) : -1 - note.articulation;
}

const isAlmostEqualTo = (a: number, b: number) => Math.abs(a - b) < 0.00001;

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

/** Semitones above the open string of a natural harmonic touched at a fret position; 0 where none sounds. */
export function harmonicPitch(position: number | undefined): number {
  if (position === undefined) return 0;
  if (isAlmostEqualTo(position, 2.4)) return 36;
  if (isAlmostEqualTo(position, 2.7)) return 34;
  if (position < 3) return 0;
  if (position === 14) return 34;
  return HARMONIC_PITCHES.find(([end]) => position <= end)?.[1] ?? 0;
}

const OTTAVA_SHIFTS: ReadonlyMap<Ottava | undefined, number> = new Map([
  ["15ma", -24],
  ["8va", -12],
  ["8vb", 12],
  ["15mb", 24],
]);

/** What to add to a sounding pitch to get the written one under the sign. */
const ottavaShift = (ottava: Ottava | undefined): number => OTTAVA_SHIFTS.get(ottava) ?? 0;

/** The open pitch of a string with the capo; 0 for a string that the tuning lacks. */
export function stringTuningOf(tuning: readonly number[], string: number, capo: number): number {
  const open = tuning[tuning.length - string];
  return open === undefined ? 0 : open + capo;
}

/** The sounding MIDI number; null for drums. */
export function realValue(note: NoteModel, pitch: StaffPitch): number | null {
  if (isStringNote(note)) {
    const open = stringTuningOf(pitch.tuning ?? [], note.string, pitch.capo);
    // Only imported harmonics name their position: elsewhere it is the fret.
    return note.harmonic?.type === "natural"
      ? open + harmonicPitch(note.harmonic.artificialKey ?? note.fret)
      : open + note.fret;
  }
  return isPitchedNote(note) ? midiNumberOf(note) : null;
}

/** The written MIDI number; null for drums, and where a file's tuning or capo gives none. */
export function displayValue(
  note: NoteModel,
  pitch: StaffPitch,
  beatOttava: Ottava | undefined,
  clefOttava: Ottava | undefined,
): number | null {
  const sounding = realValue(note, pitch);
  if (sounding === null) return null;
  const written = Math.round(
    sounding -
      pitch.transposition +
      ottavaShift(beatOttava) +
      ottavaShift(clefOttava) -
      pitch.displayTransposition,
  );
  return Number.isFinite(written) ? written : null;
}

const NO_CARRIED_BEND: CarriedBend = { note: undefined, whammy: 0 };

/** Semitones by which a note's head is raised because it starts bent. */
export function initialBendValue(
  note: NoteModel,
  beat: Pick<BeatModel, "whammy">,
  carried: CarriedBend = NO_CARRIED_BEND,
): number {
  const quarterTones = note.bend
    ? (note.bend.points[0]?.quarterTones ?? 0)
    : (carried.note ?? (beat.whammy ? (beat.whammy.points[0]?.value ?? 0) : carried.whammy));
  return Math.floor(quarterTones / 2);
}
