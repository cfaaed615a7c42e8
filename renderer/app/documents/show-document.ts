import type { DocumentView, SongModel } from "@quavrelle/model";
import type { ReplaceOptions } from "../../contracts/index.ts";
import { documentViewStore, playbackStore, scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";

/** What asks about the open document, or would act on it. */
const NO_QUESTIONS = { dialog: null, trackToDelete: null, exportLosses: null, scoreMenuAt: null } as const;

/** Makes the song the open document, shown in the editor, with nothing left over from the one before. */
export function showDocument(song: SongModel, options?: ReplaceOptions, view?: DocumentView | null): void {
  windowStore.setState({ error: null, isStartScreen: false, ...NO_QUESTIONS });
  scoreStore.replaceDocument(song, options);
  playbackStore.resetForDocument(song);
  documentViewStore.resetForDocument(view);
}
