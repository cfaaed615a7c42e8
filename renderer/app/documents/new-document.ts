/*
 * Opens a new song from a preset once `confirmReplace` lets it; creating, showing and recording
 * all wait in its callback.
 */
import { recordUsage } from "@quavrelle/bridge";
import type { TrackPresetId } from "@quavrelle/model";
import { createNewSong } from "./new-song.ts";
import { showDocument } from "./show-document.ts";
import { confirmReplace } from "./unsaved-changes.ts";

export const newDocument = (preset: TrackPresetId = "standard"): void =>
  confirmReplace(() => {
    showDocument(createNewSong(preset));
    recordUsage({ name: "file.open", props: { kind: "new" } });
  });
