import { saveOpenDocument, UnsavableDocumentError } from "../../editing/index.ts";
import { describeIssue, detailOf, getTranslator } from "../../i18n/index.ts";
import { clearError, showError } from "../errors.ts";
import { addRecentFile } from "./recent-files.ts";

/** Saves to the document's file, or where the user chooses when it has none. False when nothing was written. */
export const saveToFile = (): Promise<boolean> => save({ saveAs: false });

/** Saves where the user chooses. */
export const saveToNewFile = (): Promise<boolean> => save({ saveAs: true });

async function save(options: { readonly saveAs: boolean }): Promise<boolean> {
  clearError();
  const variant = options.saveAs ? " as" : "";
  try {
    const saved = await saveOpenDocument(options);
    if (!saved) return false;
    console.info(`[save] saved to ${saved.path}${options.saveAs ? " (save as)" : ""}`);
    void addRecentFile(saved.path, saved.song.title);
    return true;
  } catch (error) {
    console.error(`[save] failed to save${variant}:`, error);
    showError(getTranslator().t("app.error.saveFailed", { detail: saveErrorDetail(error) }));
    return false;
  }
}

/** What keeps the song from being saved, as the warnings panel would say it, or else the error's own words. */
function saveErrorDetail(error: unknown): string {
  const issue = error instanceof UnsavableDocumentError ? error.issues[0] : undefined;
  return issue ? describeIssue(getTranslator(), issue) : detailOf(error);
}
