import { atomicWriteFile, withFileLock } from "../files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read.ts";

/** Leave to open a file again that the user chose once; the system gave the bookmark. */
interface BookmarkEntry {
  path: string;
  bookmark: string;
}

export interface ScopedAccess {
  /** Keeps the bookmark that came with a chosen path, if one came. */
  rememberBookmark(path: string, bookmark: string | undefined): Promise<void>;
  /** Runs the task with access to those of the paths that were chosen before, and ends it afterwards. */
  withScopedAccess<T>(paths: string[], task: () => Promise<T>): Promise<T>;
}

const limit = 50;

const isBookmarkEntry = (value: unknown): value is BookmarkEntry =>
  isRecord(value) && typeof value.path === "string" && typeof value.bookmark === "string";

const readBookmarks = async (file: string): Promise<BookmarkEntry[]> => {
  const stored = parseJson(await readTextOrNull(file).catch(() => null));
  return Array.isArray(stored) ? stored.filter(isBookmarkEntry) : [];
};

/** For builds that may open every file. */
export const freeAccess: ScopedAccess = {
  rememberBookmark: async () => {},
  withScopedAccess: (_, task) => task(),
};

/** For sandboxed builds: `startAccess` begins access to what a bookmark names and gives the function that ends it. */
export const createScopedAccess = (
  storeFile: string,
  startAccess: (bookmark: string) => () => void,
): ScopedAccess => {
  const begin = (bookmark: string) => {
    try {
      return [startAccess(bookmark)];
    } catch (error) {
      console.warn("[sandbox] could not start security scoped access:", error);
      return [];
    }
  };
  const end = (stop: () => void) => {
    try {
      stop();
    } catch (error) {
      console.error("[sandbox] failed to stop security scoped access:", error);
    }
  };
  return {
    async rememberBookmark(path, bookmark) {
      if (!bookmark) return;
      await withFileLock(storeFile, async () => {
        const others = (await readBookmarks(storeFile)).filter((entry) => entry.path !== path);
        await atomicWriteFile(storeFile, toJson([{ path, bookmark }, ...others].slice(0, limit)));
      });
    },
    async withScopedAccess(paths, task) {
      const entries = paths.length ? await readBookmarks(storeFile) : [];
      const stops = entries
        .filter(({ path }) => paths.includes(path))
        .flatMap((entry) => begin(entry.bookmark));
      try {
        return await task();
      } finally {
        for (const stop of stops) end(stop);
      }
    },
  };
};
