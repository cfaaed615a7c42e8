import { scoreStore } from "../editing/index.ts";
import { openDocumentFromPath } from "./documents.ts";

/*
 * Which version of its file a song grew from. Its autosave says so in place of the time of writing: whatever else has come
 * to stand there, a colleague's version or an older copy, is then told from it after any number of crashes.
 */

interface FileVersion {
  readonly documentInstance: number;
  /** When that version was saved, in milliseconds since 1970; NaN when it doesn't say. */
  readonly savedAt: number;
  /** The song was cut off by a crash, and stands in no file yet. */
  readonly isRestored: boolean;
}

let fileVersion: FileVersion | null = null;

/** The open document stands in its file as that was saved then, or was restored and grew from it. */
export function noteFileVersion(savedAt: number, { isRestored = false } = {}): void {
  fileVersion = { documentInstance: scoreStore.getState().documentInstance, savedAt, isRestored };
}

/** When the file was saved that the open document grew from; undefined when there is none. */
export function fileVersionSavedAt(): Date | undefined {
  if (fileVersion?.documentInstance !== scoreStore.getState().documentInstance) return undefined;
  return Number.isNaN(fileVersion.savedAt) ? undefined : new Date(fileVersion.savedAt);
}

/** Whether the open document was restored, and its file is not the version that it grew from. */
export async function hasFileChanged(path: string): Promise<boolean> {
  const known = fileVersionSavedAt();
  if (!known || !fileVersion?.isRestored) return false;
  const file = await openDocumentFromPath(path).catch(() => null);
  return file !== null && isOtherVersion(file.savedAt, known.getTime());
}

/** A file that doesn't say when it was saved may be any. */
export const isOtherVersion = (savedAt: number, known: number): boolean =>
  !Number.isNaN(savedAt) && !Number.isNaN(known) && savedAt !== known;
