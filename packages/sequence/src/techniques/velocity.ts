import { type BeatModel, clamp, DYNAMICS, type NoteModel } from "@quavrelle/model";

const QUIETEST = 15;
const STEP = 16;

/** One dynamic level less, as for a ghost note. It never falls silent. */
export const softened = (velocity: number): number => clamp(velocity - STEP, 1, 127);

/** The MIDI velocity of a note, 1 to 127, from its beat's dynamics and its own accent. */
export function noteVelocity(beat: BeatModel, note: NoteModel, isHammerTarget: boolean): number {
  let level = DYNAMICS.indexOf(beat.dynamics ?? "f");
  if (isHammerTarget) level -= 1;
  if (note.isGhost) level -= 1;
  if (note.accent === "normal") level += 1;
  if (note.accent === "heavy") level += 2;
  return clamp(QUIETEST + STEP * level, 1, 127);
}
