import { afterEach, expect, test } from "vitest";
import { closeDialog, dialogStore, openDialog } from "./dialog-store.ts";
import { playbackStore } from "./playback-store.ts";

const openNow = () => dialogStore.getState().open;
afterEach(() => {
  dialogStore.setState({ open: null });
  playbackStore.setIsPlaying(false);
});

test("closing the calibration leads back to the settings only when it was opened there", () => {
  openDialog("calibration", { origin: "settings" });
  closeDialog();
  expect(openNow()).toEqual({ id: "settings", props: { tab: "audio" } });
  closeDialog();
  expect(openNow()).toBeNull();

  openDialog("calibration", { origin: "palette" });
  closeDialog();
  expect(openNow()).toBeNull();
});

test("while the song plays, dialogs that edit it stay closed", () => {
  playbackStore.setIsPlaying(true);
  openDialog("about");
  openDialog("tuning");
  expect(openNow()?.id).toBe("about");
});
