import type { RecentFile, RecentFileRequest } from "@quavrelle/bridge";
import { askDisk } from "@quavrelle/shell/disk";
import { atomicWriteFile, withFileLock } from "../files/atomic-write.ts";
import type { LastUse } from "../files/documents.ts";
import { exists, isRecord, parseJson, readTextOrNull, toJson } from "../files/read.ts";
import type { ScopedAccess } from "./scoped-access.ts";

const limit = 10;

interface RecentEntry extends RecentFile {
  /** Of the document's content, as the user saw it last. */
  digest?: string | undefined;
}

const isRecentFile = (value: unknown): value is RecentEntry =>
  isRecord(value) && [value.path, value.title, value.openedAt].every((field) => typeof field === "string");

/** The stored list, newest first; empty when the file is missing or damaged. */
export const readRecentEntries = async (file: string): Promise<RecentEntry[]> => {
  const stored = parseJson(await readTextOrNull(file));
  return Array.isArray(stored) ? stored.filter(isRecentFile) : [];
};

/**
 * How the document was when it was last opened or saved; null when the list doesn't know it, or can't be read: that is no
 * reason not to save a song.
 */
export const lastUseOf = async (file: string, path: string): Promise<LastUse | null> => {
  const entries = await readRecentEntries(file).catch(() => []);
  const known = entries.find((entry) => entry.path === path);
  return known ? { at: Date.parse(known.openedAt), digest: known.digest } : null;
};

/** The stored list without the files that are gone. */
export const listRecentFiles = async (
  file: string,
  { withScopedAccess }: ScopedAccess,
): Promise<RecentFile[]> => {
  const entries = await readRecentEntries(file);
  const paths = entries.map(({ path }) => path);
  return withScopedAccess(paths, () => keepExistingFiles(entries));
};

/**
 * The entries whose files are there now. The stored list keeps the others: a disk may come back. From a drive that
 * doesn't answer on, all are taken to be there.
 */
export const keepExistingFiles = async (entries: RecentFile[]): Promise<RecentFile[]> => {
  const found: RecentFile[] = [];
  for (const [index, entry] of entries.entries()) {
    const isThere = await askDisk(entry.path, exists).catch(() => null);
    if (isThere === null) return [...found, ...entries.slice(index)];
    if (isThere) found.push(entry);
  }
  return found;
};

/** Puts the document first, once. */
export const addRecentFile = (
  file: string,
  { path, title, digest }: RecentFileRequest & Pick<RecentEntry, "digest">,
  now: Date,
): Promise<void> =>
  withFileLock(file, async () => {
    const others = (await readRecentEntries(file)).filter((entry) => entry.path !== path);
    const entries = [{ path, title, openedAt: now.toISOString(), digest }, ...others].slice(0, limit);
    await atomicWriteFile(file, toJson(entries));
  });
