import { APP_VERSION, getIpcClient } from "@quavrelle/bridge";
import {
  type DocumentView,
  formatIssueForLog,
  repairAndValidate,
  type SongModel,
  serializeSong,
  type ValidationIssue,
} from "@quavrelle/model";
import { quavrelleFilter, suggestFileName } from "./names.ts";

/** The song has errors with which the saved file could not be opened again. */
export class UnsavableDocumentError extends Error {
  override readonly name = "UnsavableDocumentError";
  readonly code = "unsavable-document";
  readonly issues: readonly ValidationIssue[];

  constructor(issues: readonly ValidationIssue[]) {
    const first = issues.slice(0, 3).map(formatIssueForLog).join(" / ");
    super(`the song has errors that would make the saved file impossible to open: ${first}`);
    this.issues = issues;
  }
}

/** The song as it can be written. Fails with `UnsavableDocumentError`; the song in the store stays as it is. */
export function songForSaving(song: SongModel): SongModel {
  const { song: repaired, repairs, errors } = repairAndValidate(song);
  if (errors.length > 0) throw new UnsavableDocumentError(errors);
  if (repairs.length > 0) console.warn("[save] repaired the song before writing:", repairs);
  return repaired;
}

/** The text of the native file. Fails with `UnsavableDocumentError`. */
export const nativeFileText = (song: SongModel, view: DocumentView): string =>
  serializeSong(songForSaving(song), { savedAt: new Date(), appVersion: APP_VERSION, view });

/**
 * Writes the song to the path, or where the user chooses when there is none. Gives the path, or null when
 * the user cancels. To save the open document use `saveOpenDocument`, which keeps the store in line.
 */
export async function saveDocument(
  song: SongModel,
  path: string | null,
  view: DocumentView,
): Promise<string | null> {
  const bytes = new TextEncoder().encode(nativeFileText(song, view));
  const { dialog, file } = getIpcClient();
  if (path !== null) {
    // False when the user keeps what another program has written there meanwhile.
    return (await file.write({ path, bytes })) === false ? null : path;
  }
  const saved = await dialog.saveFile({
    defaultName: suggestFileName(song.title),
    filters: [quavrelleFilter()],
    bytes,
  });
  return saved?.path ?? null;
}
