import { createHash } from "node:crypto";
import { access, readFile, stat } from "node:fs/promises";

/** The file's text, or null when there is no such file. Other errors reach the caller. */
export const readTextOrNull = (file: string): Promise<string | null> =>
  readFile(file, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });

/** The value that the text holds, or undefined when it is no JSON. */
export const parseJson = (text: string | null): unknown => {
  try {
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
};

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** JSON as the stores keep it. */
export const toJson = (value: unknown): string => JSON.stringify(value, null, 2);

/** Whether there is a file or folder of that name now. */
export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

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
