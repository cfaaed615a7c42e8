import type { BeatAddress, BeatModel, CursorPosition, Selection, SongModel } from "@quavrelle/model";

/** Where a record went: to the place of the very same record or, changed in place, nowhere else; −1 when it is gone. */
export function indexAfterEdit<T>(before: readonly T[], after: readonly T[], index: number): number {
  const record = before[index];
  if (record === undefined) return -1;
  const moved = after.indexOf(record);
  if (moved >= 0) return moved;
  const successor = after[index];
  return successor !== undefined && !before.includes(successor) ? index : -1;
}

/**
 * The selection around the same beats after an edit from elsewhere. What is gone has the index −1, where nothing
 * is found; the rest of its place is still known.
 */
export function selectionAfterEdit(before: SongModel, after: SongModel, selection: Selection): Selection {
  if (before === after) return selection;
  const follow = (position: CursorPosition): CursorPosition => {
    const trackIndex = indexAfterEdit(before.tracks, after.tracks, position.trackIndex);
    const barIndex = indexAfterEdit(before.masterBars, after.masterBars, position.barIndex);
    const place = { ...position, trackIndex, barIndex };
    const beatIndex = indexAfterEdit(beatsAt(before, position), beatsAt(after, place), position.beatIndex);
    return { ...place, beatIndex };
  };
  const anchor = follow(selection.anchor);
  const focus = follow(selection.focus);
  return { anchor: anchor.beatIndex < 0 ? focus : anchor, focus };
}

const beatsAt = (song: SongModel, { trackIndex, barIndex, voiceIndex }: BeatAddress): readonly BeatModel[] =>
  song.tracks[trackIndex]?.bars[barIndex]?.voices[voiceIndex]?.beats ?? [];
