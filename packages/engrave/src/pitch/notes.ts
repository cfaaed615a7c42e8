import {
  type BeatModel,
  isPitchedNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  type Ottava,
  realValue,
} from "@quavrelle/model";
import type { CarriedBend } from "../types/bends.ts";
import type { StaffPitch } from "../types/staff.ts";

/**
 * Names what a note is played on by a number, as the engraver's records do: its string, or a negative number for
 * the pitch of a keyboard's note or for the drum.
 */
export function noteLineOf(note: NoteModel): number {
  if (isStringNote(note)) return note.string;
  return isPitchedNote(note) ? -1 - midiNumberOf(note) : -1 - note.articulation;
}

const OTTAVA_SHIFTS: ReadonlyMap<Ottava | undefined, number> = new Map([
  ["15ma", -24],
  ["8va", -12],
  ["8vb", 12],
  ["15mb", 24],
]);

/** What to add to a sounding pitch to get the written one under the sign. */
const ottavaShift = (ottava: Ottava | undefined): number => OTTAVA_SHIFTS.get(ottava) ?? 0;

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
