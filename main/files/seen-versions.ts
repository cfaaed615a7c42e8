import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";

const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");

/**
 * Remembers the files as the user saw them last, so that nobody else's work is written over unseen. `lastUse` tells
 * when an earlier run opened or saved a file: work that a crash cut off is saved without its file being read again.
 */
export const createSeenVersions = (lastUse: (path: string) => Promise<number | null>) => {
  const seen = new Map<string, string>();
  return {
    /** The user has read or written these bytes there. */
    remember: (path: string, bytes: Uint8Array): void => {
      seen.set(path, digestOf(bytes));
    },
    /** Whether there is something else by now. A file that was only touched is the same, and so is one never seen. */
    isOther: async (path: string): Promise<boolean> => {
      const found = await stat(path).catch(() => null);
      if (!found) return false;
      const digest = seen.get(path);
      if (digest) return digestOf(await readFile(path)) !== digest;
      return found.mtimeMs > ((await lastUse(path)) ?? Number.POSITIVE_INFINITY);
    },
  };
};
