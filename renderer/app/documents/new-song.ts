import { createPresetSong, type SongModel, type TrackPresetId } from "@quavrelle/model";
import { getTranslator, TRACK_PRESET_LABEL_KEYS } from "../../i18n/index.ts";
import { windowStore } from "../window-store.ts";
import { showDocument } from "./show-document.ts";

/** An untitled song for the preset's instrument, named in the user's language. */
export function createNewSong(preset: TrackPresetId): SongModel {
  const { t } = getTranslator();
  return createPresetSong(preset, {
    title: t("song.untitled"),
    trackName: t(TRACK_PRESET_LABEL_KEYS[preset]),
  });
}

/** Puts the open document away, without a question. */
export function returnToWelcome(): void {
  showDocument(createNewSong("standard"));
  windowStore.setState({ isStartScreen: true });
}
