import type { DialogId } from "@quavrelle/bridge";
import { canOpenDialog } from "../dialogs/frame/index.ts";
import { playbackStore } from "../editing/index.ts";
import { type CalibrationOrigin, type SettingsTab, type WindowFields, windowStore } from "./window-store.ts";

/** Opens the dialog in place of an open one. Those that edit the song stay closed while it plays. */
export function openDialog(dialog: DialogId): void {
  if (canOpenDialog(dialog, playbackStore.getState().isPlaying)) windowStore.setState({ dialog });
}

/** Closes the open dialog. A calibration that was begun in the settings leads back to them. */
export function closeDialog(): void {
  const { dialog, calibrationOrigin } = windowStore.getState();
  if (dialog === "calibration" && calibrationOrigin === "settings") openSettings("audio");
  else windowStore.setState({ dialog: null });
}

export function openSettings(settingsTab: SettingsTab): void {
  windowStore.setState({ settingsTab });
  openDialog("settings");
}

export function openCalibration(calibrationOrigin: CalibrationOrigin): void {
  windowStore.setState({ calibrationOrigin });
  openDialog("calibration");
}

export function openTrackProperties(propertiesTrackIndex: number): void {
  windowStore.setState({ propertiesTrackIndex });
  openDialog("trackProps");
}

/** Whether anything stands over the window that keys and menus must not reach past. */
export const isDialogOpen = (state: WindowFields): boolean =>
  state.dialog !== null ||
  state.unsaved !== null ||
  state.trackToDelete !== null ||
  state.exportLosses !== null ||
  state.exportProgress !== null ||
  state.isPedalboardDialogOpen;
