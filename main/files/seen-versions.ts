import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";

interface Version {
  /** When it was last changed, and its size. */
  readonly stamp: string;
  readonly digest: string;
}

const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");

/** Null when the file is not there. */
const stampOf = async (path: string): Promise<string | null> => {
  const status = await stat(path).catch(() => null);
  return status && `${status.mtimeMs} ${status.size}`;
};

/** Remembers the files as the user saw them last, so that nobody else's work is written over unseen. */
export const createSeenVersions = () => {
  const seen = new Map<string, Version>();
  return {
    /** The user has read or written these bytes there. */
    remember: async (path: string, bytes: Uint8Array): Promise<void> => {
      const stamp = await stampOf(path);
      if (stamp) seen.set(path, { stamp, digest: digestOf(bytes) });
    },
    /** Whether there is something else by now. A file that was only touched is the same, and so is one never seen. */
    isOther: async (path: string): Promise<boolean> => {
      const version = seen.get(path);
      const stamp = await stampOf(path);
      if (!version || !stamp || stamp === version.stamp) return false;
      return digestOf(await readFile(path)) !== version.digest;
    },
  };
};
