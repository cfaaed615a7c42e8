import { getIpcClient } from "@quavrelle/bridge";
import { createPresetSong, type SongModel, type TrackPresetId } from "@quavrelle/model";
import { backToScore, restKeys } from "../controls/index.ts";
import { type ReplaceOptions, scoreStore } from "../editing/index.ts";
import { dialogStore, getTranslator, TRACK_PRESET_LABEL_KEYS, windowStore } from "../state/index.ts";

/** Makes the song the open document, shown in the editor, with nothing left over from the one before. */
export function showDocument(song: SongModel, options?: ReplaceOptions): void {
  // All of these would act on the document that was open, and keys are for the score now.
  backToScore();
  dialogStore.setState({ open: null });
  windowStore.setState({ earlierWork: null, error: null, isStartScreen: false, scoreMenuAt: null });
  scoreStore.replaceDocument(song, options);
}

/**
 * Puts an AI client's song in the place of the open one, which may come while the user types. In a revised one (see
 * `ReplaceOptions`) they go on. With another one goes all that was about a place in the old song, and the keys rest for a
 * moment; settings and the like stay open.
 */
export function showClientSong(song: SongModel, isRevised: boolean): void {
  if (!isRevised) {
    restKeys();
    windowStore.setState({ scoreMenuAt: null });
  }
  windowStore.setState({ earlierWork: null, isStartScreen: false });
  scoreStore.replaceDocument(song, { dirty: true, isRevised });
}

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

/** Reads the list that the start screen shows. */
export async function loadRecentFiles(): Promise<void> {
  try {
    windowStore.setState({ recentFiles: await getIpcClient().recent.list() });
  } catch (error) {
    console.error("[recent] failed to list entries:", error);
    windowStore.setState(({ recentFiles }) => ({ recentFiles: recentFiles ?? [] }));
  }
}

/** Puts the file at the top of the list. A failure is logged only: the document itself is safe. */
export async function addRecentFile(path: string, title: string): Promise<void> {
  try {
    const entry = { path, title: title || getTranslator().t("song.untitled") };
    windowStore.setState({ recentFiles: await getIpcClient().recent.add(entry) });
  } catch (error) {
    console.error("[recent] failed to add entry:", error);
  }
}
