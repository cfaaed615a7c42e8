import { groupMemberIndexes, type ScoreViewMode, type SongModel } from "@quavrelle/model";
import { documentViewStore } from "./document-view-store.ts";
import { scoreStore } from "./score-store.ts";

/**
 * The indexes of the tracks that the score view shows: all that are not hidden, or the instrument under the
 * cursor alone. With every track hidden that instrument is shown too; only a song without tracks gives none.
 */
export function scoreViewTracks(
  song: SongModel,
  mode: ScoreViewMode,
  focusedTrack: number,
): readonly number[] {
  if (mode === "multi") {
    const visible = song.tracks.flatMap((track, index) =>
      track.isVisibleOnMultiTrack === false ? [] : [index],
    );
    if (visible.length > 0) return visible;
  }
  if (song.tracks.length === 0) return [];
  return groupMemberIndexes(song, song.tracks[focusedTrack] ? focusedTrack : 0);
}

/** `scoreViewTracks` of this moment. */
export function shownTracks(): readonly number[] {
  const { model, selection } = scoreStore.getState();
  return scoreViewTracks(model, documentViewStore.getState().scoreViewMode, selection.focus.trackIndex);
}
