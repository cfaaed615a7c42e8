import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";

interface Version {
  readonly changedAt: number;
  readonly size: number;
  readonly digest: string;
}

const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");

/** Null when the file is not there. */
const look = async (path: string) => {
  const status = await stat(path).catch(() => null);
  return status && { changedAt: status.mtimeMs, size: status.size };
};

/**
 * Remembers the files as the user saw them last, so that nobody else's work is written over unseen. `lastUse` tells
 * when an earlier run opened or saved a file: work that a crash cut off is saved without its file being read again.
 */
export const createSeenVersions = (lastUse: (path: string) => Promise<number | null>) => {
  const seen = new Map<string, Version>();
  return {
    /** The user has read or written these bytes there. */
    remember: async (path: string, bytes: Uint8Array): Promise<void> => {
      const found = await look(path);
      if (found) seen.set(path, { ...found, digest: digestOf(bytes) });
    },
    /** Whether there is something else by now. A file that was only touched is the same, and so is one never seen. */
    isOther: async (path: string): Promise<boolean> => {
      const found = await look(path);
      if (!found) return false;
      const version = seen.get(path);
      if (!version) return found.changedAt > ((await lastUse(path)) ?? Number.POSITIVE_INFINITY);
      if (found.size !== version.size) return true;
      return found.changedAt !== version.changedAt && digestOf(await readFile(path)) !== version.digest;
    },
  };
};
