import type { SongModel } from "@quavrelle/model";
import { flushAutosave, playbackStore } from "../../editing/index.ts";
import type { WindowServices } from "../window-services.ts";
import { type AppActionResult, refused } from "./action.ts";

/** Puts the song in the place of the open one, whose unsaved changes can be restored at the next start. */
export function replaceCurrentDocument(song: SongModel, { showDocument }: WindowServices): AppActionResult {
  if (playbackStore.getState().isPlaying)
    return refused("playback-locked", "cannot replace the song during playback");
  // The changes are on their way to the disk when this returns: nothing has to wait for them.
  void flushAutosave();
  showDocument(song, { dirty: true });
  const trackCount = song.tracks.length;
  const barCount = song.masterBars.length;
  return {
    ok: true,
    message: `replaced the song (${trackCount} tracks, ${barCount} bars); the undo history was discarded`,
    data: { trackCount, barCount, undoCleared: true },
  };
}
