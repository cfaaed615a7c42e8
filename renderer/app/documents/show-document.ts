import type { SongModel } from "@quavrelle/model";
import type { ReplaceOptions } from "../../contracts/index.ts";
import { dialogStore } from "../../dialogs/frame/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";

/** Makes the song the open document, shown in the editor, with nothing left over from the one before. */
export function showDocument(song: SongModel, options?: ReplaceOptions): void {
  // Both would act on the document that was open.
  dialogStore.setState({ open: null });
  windowStore.setState({ newerWork: null, error: null, isStartScreen: false, scoreMenuAt: null });
  scoreStore.replaceDocument(song, options);
}
