/*
 * Saves the open song to the file it already has, and reports whether edits overtook the save.
 */
import { saveOpenDocument, scoreStore } from "../../editing/index.ts";
import type { WindowServices } from "../window-services.ts";
import { type AppActionResult, refused } from "./action.ts";

/** Saves over the document's file. Rejects when the song can't be saved or the disk refuses. */
export async function saveCurrentDocument({ addRecentFile }: WindowServices): Promise<AppActionResult> {
  // Taken before the wait, to tell afterwards whether the same document is still open.
  const { filePath, dirty, documentInstance } = scoreStore.getState();
  if (filePath === null)
    return refused(
      "no-file-path",
      "this song has no file path yet (new / imported from .gp / sample score); ask the user to save it once from the app, then retry",
      { dirty },
    );
  const saved = await saveOpenDocument();
  if (!saved) return refused("cancelled", "not saved");
  const { path, song } = saved;
  void addRecentFile(path, song.title);
  const now = scoreStore.getState();
  // Compared by identity: a model other than the saved one means an edit, but not if another
  // document was opened meanwhile.
  const editedDuringSave = now.documentInstance === documentInstance && now.model !== song;
  const unsaved = editedDuringSave ? ", but edits made during the save are still unsaved" : "";
  return { ok: true, message: `saved to ${path}${unsaved}`, data: { path, editedDuringSave } };
}
