import type { TrackPresetId } from "@quavrelle/model";
import { ConfirmDialog, closeDialog, type DialogProps, openDialog } from "../../dialogs/frame/index.ts";
import { addTrack, removeTrack, scoreStore } from "../../editing/index.ts";
import { getTranslator, TRACK_PRESET_LABEL_KEYS, trackLabel, useT } from "../../i18n/index.ts";

/** Adds a track of this kind, named in the user's language. */
export const addPresetTrack = (preset: TrackPresetId): boolean =>
  scoreStore.apply(addTrack(preset, getTranslator().t(TRACK_PRESET_LABEL_KEYS[preset])));

/** Asks whether to delete the track. A song keeps its last one. */
export function askToDeleteTrack(trackIndex: number): void {
  const { tracks } = scoreStore.getState().model;
  const track = tracks[trackIndex];
  if (!track || tracks.length < 2) return;
  openDialog("deleteTrack", { track, name: trackLabel(getTranslator(), track, trackIndex) });
}

/** The question; yes deletes the track wherever it stands by then. */
export function DeleteTrackDialog({ track, name }: DialogProps["deleteTrack"]) {
  const { t } = useT();
  const deleteTrack = () => {
    closeDialog();
    const trackIndex = scoreStore.getState().model.tracks.indexOf(track);
    if (trackIndex >= 0) scoreStore.apply(removeTrack(trackIndex));
  };
  return (
    <ConfirmDialog
      title={t("app.confirm.deleteTrack.title")}
      message={t("app.confirm.deleteTrack.message", { name })}
      confirmLabel={t("common.delete")}
      danger
      onConfirm={deleteTrack}
      onCancel={closeDialog}
    />
  );
}
