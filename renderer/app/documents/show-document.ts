import type { DocumentView, SongModel } from "@quavrelle/model";
import type { ReplaceOptions } from "../../contracts/index.ts";
import { documentViewStore, playbackStore, scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";

/** Makes the song the open document, shown in the editor, with nothing left over from the one before. */
export function showDocument(song: SongModel, options?: ReplaceOptions, view?: DocumentView | null): void {
  windowStore.setState({ error: null, isStartScreen: false });
  scoreStore.replaceDocument(song, options);
  playbackStore.resetForDocument(song);
  documentViewStore.resetForDocument(view);
}
