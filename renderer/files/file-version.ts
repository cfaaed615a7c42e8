import { scoreStore } from "../editing/index.ts";
import { openDocumentFromPath, type VersionTimes } from "./documents.ts";
import { addRecentFile } from "./show-document.ts";

/*
 * Which version of its file a song grew from. Its autosave says so in place of the time of writing: whatever else has come
 * to stand there, a colleague's version or an older copy, is then told from it after any number of crashes.
 */

/** Times are in milliseconds since 1970. */
interface KnownVersion {
  /** When that version was saved; NaN when it doesn't say. */
  readonly savedAt: number;
  /** When saves over it began. Until one is known to be over, each may have put its version there. */
  readonly pendingSaves: readonly number[];
}

interface FileVersion extends KnownVersion {
  readonly documentInstance: number;
  /** The song was cut off by a crash, and stands in no file yet. */
  readonly isRestored: boolean;
}

let fileVersion: FileVersion | null = null;

const openVersion = (): FileVersion | null =>
  fileVersion?.documentInstance === scoreStore.getState().documentInstance ? fileVersion : null;

/** The open document stands in its file as that was saved then. */
export function noteFileVersion(savedAt: number): void {
  const { documentInstance } = scoreStore.getState();
  fileVersion = { documentInstance, savedAt, pendingSaves: [], isRestored: false };
}

/** The open document was restored, and grew from what its autosave says. */
export function noteRestored({ savedAt, pendingSaves }: KnownVersion): void {
  const { documentInstance } = scoreStore.getState();
  fileVersion = { documentInstance, savedAt, pendingSaves, isRestored: true };
}

/** The open document is about to be saved with this time. Until `noteFileVersion` nobody knows what came of it. */
export function notePendingSave(savedAt: Date): void {
  const version = openVersion();
  if (version) fileVersion = { ...version, pendingSaves: [...version.pendingSaves, savedAt.getTime()] };
}

/** What the autosave of the open document says of its file; nothing where that is unknown. */
export function versionTimes(): Partial<VersionTimes> {
  const version = openVersion();
  if (!version) return {};
  const pendingSaves = datesOf(version.pendingSaves);
  const [savedAt] = datesOf([version.savedAt]);
  return savedAt ? { savedAt, pendingSaves } : { pendingSaves };
}

const datesOf = (times: readonly number[]): readonly Date[] =>
  times.filter((time) => !Number.isNaN(time)).map((time) => new Date(time));

/** Whether the open document was restored, and its file is not the version that it grew from. */
export async function hasFileChanged(path: string): Promise<boolean> {
  const version = openVersion();
  if (!version?.isRestored) return false;
  const file = await openDocumentFromPath(path).catch(() => null);
  if (!file) return false;
  // The crash cut that save off. By the recent files the main process knows what the user has seen, and may lack this one.
  if (version.pendingSaves.includes(file.savedAt)) await addRecentFile(path, file.song.title);
  return isOtherVersion(file.savedAt, version);
}

/** A file that doesn't say when it was saved may be any. */
export const isOtherVersion = (fileSavedAt: number, { savedAt, pendingSaves }: KnownVersion): boolean =>
  !Number.isNaN(fileSavedAt) && !Number.isNaN(savedAt) && ![savedAt, ...pendingSaves].includes(fileSavedAt);
