import {
  type BeatAddress,
  type CursorPosition,
  collapseTo,
  type GraceModel,
  getBeat,
  graceIndexOf,
  graceStepCount,
  nextBeat,
  prevBeat,
  type Selection,
  type SongModel,
  toMainBeat,
  voiceAt,
} from "@quavrelle/model";
import { graceAt } from "../steps/index.ts";

/** How many stops the grace notes of a beat make; none without them. */
export const graceStepCountOf = (grace: GraceModel | undefined): number =>
  grace ? graceStepCount(grace) : 0;

/** The beat itself, on that string. */
export const plainAt = (
  { trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress,
  string: number,
): CursorPosition => ({ trackIndex, barIndex, voiceIndex, beatIndex, string });

/**
 * The next or previous place where the cursor stops: each grace step of a beat, then the beat, and every bar
 * whose first voice is empty. Backwards from the first grace step it skips those of the previous beat.
 * Undefined at the voice's ends.
 */
export function nextPosition(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
): CursorPosition | undefined {
  return direction > 0 ? forwards(song, position) : backwards(song, position);
}

function forwards(song: SongModel, position: CursorPosition): CursorPosition | undefined {
  if (position.isGrace) {
    const step = graceIndexOf(position) + 1;
    const stepCount = graceStepCountOf(getBeat(song, position)?.grace);
    return step < stepCount ? graceAt(position, step) : toMainBeat(position);
  }
  const next = emptyBarBeside(song, position, 1) ?? nextBeat(song, position);
  return next && getBeat(song, next)?.grace ? graceAt(next, 0) : next;
}

function backwards(song: SongModel, position: CursorPosition): CursorPosition | undefined {
  const stepsBefore = position.isGrace
    ? graceIndexOf(position)
    : graceStepCountOf(getBeat(song, position)?.grace);
  if (stepsBefore > 0) return graceAt(position, stepsBefore - 1);
  const previous = emptyBarBeside(song, position, -1) ?? prevBeat(song, position);
  return previous && plainAt(previous, position.string);
}

/** The bar after the last or before the first beat of this one, when it has no beats: a place to write. */
function emptyBarBeside(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
): CursorPosition | undefined {
  const beatCount = voiceAt(song, position)?.beats.length ?? 0;
  const isAtEdge = direction > 0 ? position.beatIndex >= beatCount - 1 : position.beatIndex === 0;
  const there = { ...position, barIndex: position.barIndex + direction, beatIndex: 0 };
  const isEmptyThere = position.voiceIndex === 0 && voiceAt(song, there)?.beats.length === 0;
  return isAtEdge && isEmptyThere ? there : undefined;
}

/** The selection with its focus moved: from the old anchor on when extending, else the new place alone. */
export const moveFocus = ({ anchor }: Selection, focus: CursorPosition, extend: boolean): Selection =>
  extend ? { anchor, focus } : collapseTo(focus);
