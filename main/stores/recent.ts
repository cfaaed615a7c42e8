import type { RecentFile, RecentFileRequest } from "@quavrelle/bridge";
import { atomicWriteFile } from "../files/atomic-write.ts";
import { exists } from "../files/exists.ts";
import { withFileLock } from "../files/file-lock.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read-json.ts";

const limit = 10;

const isRecentFile = (value: unknown): value is RecentFile =>
  isRecord(value) && [value.path, value.title, value.openedAt].every((field) => typeof field === "string");

/** The stored list, newest first; empty when the file is missing or damaged. */
export const readRecentEntries = async (file: string): Promise<RecentFile[]> => {
  const stored = parseJson(await readTextOrNull(file));
  return Array.isArray(stored) ? stored.filter(isRecentFile) : [];
};

/** The entries whose files are there now. The stored list keeps the others: a disk may come back. */
export const keepExistingFiles = async (entries: RecentFile[]): Promise<RecentFile[]> => {
  const isThere = await Promise.all(entries.map(({ path }) => exists(path)));
  return entries.filter((_, index) => isThere[index]);
};

/** Puts the document first, once, and gives the new list. */
export const addRecentFile = (
  file: string,
  { path, title }: RecentFileRequest,
  now: Date,
): Promise<RecentFile[]> =>
  withFileLock(file, async () => {
    const others = (await readRecentEntries(file)).filter((entry) => entry.path !== path);
    const entries = [{ path, title, openedAt: now.toISOString() }, ...others].slice(0, limit);
    await atomicWriteFile(file, toJson(entries));
    return entries;
  });
