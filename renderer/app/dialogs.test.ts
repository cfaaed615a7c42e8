/*
 * Checks where `closeDialog` leads after `openCalibration`, which is told where it was opened
 * from.
 */
import { expect, test } from "vitest";
import { closeDialog, openCalibration } from "./dialogs.ts";
import { windowStore } from "./window-store.ts";

test("closing the calibration leads back to the settings only when it was opened there", () => {
  openCalibration("settings");
  expect(windowStore.getState().dialog).toBe("calibration");
  closeDialog();
  expect(windowStore.getState()).toMatchObject({ dialog: "settings", settingsTab: "audio" });
  // The way back counts once: closing the settings leaves no dialog.
  closeDialog();
  expect(windowStore.getState().dialog).toBeNull();

  openCalibration("palette");
  closeDialog();
  expect(windowStore.getState().dialog).toBeNull();
});
