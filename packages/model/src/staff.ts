import { realValue, type TunedStrings } from "./pitch.ts";
import type { Clef } from "./records/bar.ts";
import type { Ottava, StemDirection } from "./records/beat.ts";
import type { NoteModel } from "./records/note.ts";
import type { TrackModel } from "./records/track.ts";
import type { Spelling } from "./spelling.ts";
import { byWord } from "./values.ts";

/*
 * Where notes stand on a staff, and which way their stems point when nobody chose.
 */

/** The clef of bars that name none. */
export const usualClef = ({ isPercussion }: Pick<TrackModel, "isPercussion">): Clef =>
  isPercussion ? "neutral" : "g2";

/** From what a note sounds and what is written for it: a track, or what says the same. */
export interface WrittenTrack extends TunedStrings {
  readonly transposition?: number | undefined;
  readonly displayTransposition?: number | undefined;
}

/** The written MIDI number; null for drums, and where a file's tuning or capo gives none. */
export function writtenPitch(
  note: NoteModel,
  track: WrittenTrack,
  beatOttava?: Ottava,
  clefOttava?: Ottava,
): number | null {
  const sounding = realValue(note, track);
  if (sounding === null) return null;
  const written = Math.round(
    sounding -
      (track.transposition ?? 0) +
      ottavaShift(beatOttava) +
      ottavaShift(clefOttava) -
      (track.displayTransposition ?? 0),
  );
  return Number.isFinite(written) ? written : null;
}

/** What to add to a sounding pitch to get the written one under the sign. */
const ottavaShift = (ottava: Ottava | undefined): number => OTTAVA_SHIFTS.get(ottava) ?? 0;

const OTTAVA_SHIFTS = byWord<Ottava, number>({ "15ma": -24, "8va": -12, "8vb": 12, "15mb": 24 });

/** Where a spelled pitch stands: half line gaps down from the top line. */
export const staffSteps = (clef: Clef, { degree, octave }: Spelling): number =>
  (FIRST_C.get(clef) ?? TREBLE_C) - octave * 7 - degree;

/** Where the C of octave 0 stands in the treble clef, which a clef that a file made up counts as. */
const TREBLE_C = 38;

/** The same for each clef. */
const FIRST_C = byWord<Clef, number>({ g2: TREBLE_C, f4: 26, c3: 32, c4: 30, neutral: TREBLE_C });

/** The steps of the highest and lowest head. */
export interface StepRange {
  readonly min: number;
  readonly max: number;
}

/** Which way the stem of these heads points by itself: away from the other voices, or towards the middle line. */
export function automaticStem(
  voiceIndex: number,
  voiceCount: number,
  range: StepRange | undefined,
  middleSteps: number,
): StemDirection {
  if (voiceCount > 1) return voiceIndex === 0 ? "up" : "down";
  return !range || middleSteps < (range.min + range.max) / 2 ? "up" : "down";
}
