import { rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { AutosaveEntry } from "@quavrelle/bridge";
import { withFileLock, writeInTurn } from "../files/atomic-write.ts";
import { namesIn, readTextOrNull } from "../files/read.ts";

const extension = ".quavrelle";
const isKey = (key: unknown) => typeof key === "string" && /^[A-Za-z0-9_-]+$/.test(key);

/** The file of a key. Throws for a key that could name anything else. */
const autosavePath = (folder: string, key: string): string => {
  if (!isKey(key)) throw new Error(`Invalid autosave key: ${key}`);
  return join(folder, key + extension);
};

const backupPathFor = (path: string): string => `${path}.bak`;

export const writeAutosave = async (
  folder: string,
  key: string,
  document: string | Uint8Array,
): Promise<void> => writeInTurn(autosavePath(folder, key), document);

/** The stored document, or null when there is none. */
export const readAutosave = async (folder: string, key: string): Promise<string | null> =>
  readTextOrNull(autosavePath(folder, key));

export const listAutosaves = async (folder: string): Promise<AutosaveEntry[]> => {
  const keys = (await namesIn(folder))
    .filter((name) => name.endsWith(extension))
    .map((name) => name.slice(0, -extension.length))
    .filter(isKey);
  const entries = await Promise.all(
    keys.map(async (key) => {
      // One that has gone meanwhile, or was never a file, must not hide the others.
      const status = await stat(autosavePath(folder, key)).catch(() => null);
      return status?.isFile() ? [{ key, savedAt: status.mtime.toISOString() }] : [];
    }),
  );
  return entries.flat();
};

/** Removes the key's document; waits for a write under way, so that nothing comes back. */
export const clearAutosave = async (folder: string, key: string): Promise<void> => {
  const path = autosavePath(folder, key);
  await withFileLock(path, async () => {
    await rm(path, { force: true });
    await rm(backupPathFor(path), { force: true });
  });
};
