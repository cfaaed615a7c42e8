import type { DialogId } from "@quavrelle/bridge";

const EDITS_THE_SONG: Record<DialogId, boolean> = {
  bend: true,
  whammy: true,
  tuplet: true,
  section: true,
  timeKey: true,
  tuning: true,
  trackProps: true,
  pdf: false,
  about: false,
  settings: false,
  licenses: false,
  calibration: false,
  tuner: false,
  record: false,
};

/** The song cannot be edited while it plays, so the dialogs that edit it stay closed then. */
export function canOpenDialog(id: DialogId, isPlaying: boolean): boolean {
  return !(isPlaying && EDITS_THE_SONG[id]);
}
