import {
  type CursorPosition,
  clampPosition,
  collapseTo,
  isBefore,
  type Selection,
  type SongModel,
  toMainBeat,
} from "@quavrelle/model";
import { moveFocus, nextPosition } from "./positions.ts";

/*
 * Where the cursor can go. Every move gives the new selection, or null when there is nowhere to go.
 */

/** To the next or previous beat or grace step. */
export function moveHorizontal(
  song: SongModel,
  selection: Selection,
  direction: 1 | -1,
  extend = false,
): Selection | null {
  const position = nextPosition(song, selection.focus, direction);
  return position ? moveFocus(selection, position, extend) : null;
}

/**
 * Forwards to the start of the next bar; backwards to that of this one, or of the one before from there. A selection
 * that grows forwards ends with a bar's last beat.
 */
export function moveToBarBoundary(
  song: SongModel,
  selection: Selection,
  direction: 1 | -1,
  extend = false,
): Selection | null {
  const { anchor, focus } = selection;
  if (extend && direction > 0 && isBefore(anchor, focus)) return extendToBarEnd(song, selection);
  const isWithinBar = direction < 0 && focus.beatIndex > 0;
  return moveBar(song, selection, isWithinBar ? 0 : direction, extend);
}

/** To the last beat of this bar, or of the next one from there. */
function extendToBarEnd(song: SongModel, selection: Selection): Selection | null {
  const { focus } = selection;
  const endOf = (barIndex: number) =>
    clampPosition(song, { ...toMainBeat(focus), barIndex, beatIndex: Number.POSITIVE_INFINITY });
  const end = endOf(focus.barIndex);
  if (end.beatIndex > focus.beatIndex) return moveFocus(selection, end, true);
  const isLastBar = !song.tracks[focus.trackIndex]?.bars[focus.barIndex + 1];
  return isLastBar ? null : moveFocus(selection, endOf(focus.barIndex + 1), true);
}

/** To the first or last beat of the track. Null when the cursor is there already, unless it extends. */
export function moveToSongEdge(
  song: SongModel,
  selection: Selection,
  edge: "start" | "end",
  extend = false,
): Selection | null {
  const { focus } = selection;
  const index = edge === "start" ? 0 : Number.POSITIVE_INFINITY;
  const target = clampPosition(song, { ...focus, barIndex: index, beatIndex: index });
  const isThere = target.barIndex === focus.barIndex && target.beatIndex === focus.beatIndex;
  return isThere && !extend ? null : moveFocus(selection, target, extend);
}

/** To the string above (−1) or below (+1). */
export function moveString(song: SongModel, { focus }: Selection, delta: 1 | -1): Selection | null {
  const string = focus.string + delta;
  const stringCount = song.tracks[focus.trackIndex]?.tuning?.length ?? 0;
  return string >= 1 && string <= stringCount ? collapseTo({ ...focus, string }) : null;
}

/** From the first voice to the second, from any other to the first. */
export function switchVoice(song: SongModel, { focus }: Selection): Selection | null {
  const voiceIndex = focus.voiceIndex === 0 ? 1 : 0;
  const bar = song.tracks[focus.trackIndex]?.bars[focus.barIndex];
  return bar?.voices[voiceIndex] ? collapseTo(clampPosition(song, { ...focus, voiceIndex })) : null;
}

/** To the start of the bar that is so many bars away. */
export function moveBar(
  song: SongModel,
  selection: Selection,
  delta: number,
  extend = false,
): Selection | null {
  const { focus } = selection;
  const position: CursorPosition = { ...focus, barIndex: focus.barIndex + delta, beatIndex: 0 };
  if (!song.tracks[focus.trackIndex]?.bars[position.barIndex]) return null;
  return moveFocus(selection, clampPosition(song, position), extend);
}

/** To another track, at the same bar, beat and string where it has them. */
export function moveToTrack(song: SongModel, { focus }: Selection, trackIndex: number): Selection | null {
  if (trackIndex === focus.trackIndex || !song.tracks[trackIndex]) return null;
  return collapseTo(clampPosition(song, { ...focus, trackIndex, voiceIndex: 0 }));
}
