import type { TrackPresetId } from "@quavrelle/model";
import { addTrack, moveTrack, removeTrack, scoreStore } from "../editing/index.ts";
import { getTranslator, trackLabel } from "../i18n/index.ts";
import { TRACK_PRESET_LABEL_KEYS } from "./track-presets.ts";
import { windowStore } from "./window-store.ts";

export const addPresetTrack = (preset: TrackPresetId): boolean =>
  scoreStore.apply(addTrack(preset, getTranslator().t(TRACK_PRESET_LABEL_KEYS[preset])));

export const moveTrackBy = (trackIndex: number, delta: -1 | 1): boolean =>
  scoreStore.apply(moveTrack(trackIndex, delta));

/** Asks whether to delete the track. A song keeps its last one. */
export function askToDeleteTrack(trackIndex: number): void {
  const { tracks } = scoreStore.getState().model;
  const track = tracks[trackIndex];
  if (!track || tracks.length < 2) return;
  const name = trackLabel(getTranslator(), track, trackIndex);
  windowStore.setState({ trackToDelete: { track, name } });
}

/** Deletes the track that the user was asked about, wherever it stands by now; nothing when it is gone. */
export function deleteAskedTrack(): void {
  const { trackToDelete } = windowStore.getState();
  windowStore.setState({ trackToDelete: null });
  const trackIndex = trackToDelete ? scoreStore.getState().model.tracks.indexOf(trackToDelete.track) : -1;
  if (trackIndex >= 0) scoreStore.apply(removeTrack(trackIndex));
}
