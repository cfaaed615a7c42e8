import { constants } from "node:fs";
import { open, realpath, stat } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { mainTexts } from "../locale.ts";
import { atomicWriteFile } from "./atomic-write.ts";
import { digestOf } from "./interrupted.ts";
import { forUser } from "./refusals.ts";

/** How the recent files remember a document that an earlier run opened or saved. */
export interface LastUse {
  /** In milliseconds since 1970. */
  readonly at: number;
  readonly digest?: string | undefined;
}

export type SeenDocuments = ReturnType<typeof createSeenDocuments>;

/**
 * The user's documents, each remembered as the user saw it last: so nobody else's work is written over unseen, and
 * nothing comes to lie where the user never put it. `lastUse` tells of those that only an earlier run has opened: work
 * that a crash cut off is saved without its file being read again.
 */
export const createSeenDocuments = (lastUse: (path: string) => Promise<LastUse | null>) => {
  /** Of what the user has seen. */
  const seenDigests = new Map<string, string>();
  /** Of what was read or written last. The user may decide not to see what was read. */
  const lastDigests = new Map<string, string>();
  const disks = new Map<string, number | null>();
  /** What stands there may go. */
  const given = new Set<string>();
  const remember = async (path: string, bytes: Uint8Array) => {
    lastDigests.set(path, digestOf(bytes));
    disks.set(path, await diskOf(path));
  };
  /** The user has before them what was read or written there last. Gives its digest, if this run knows it. */
  const show = (path: string): string | undefined => {
    const digest = lastDigests.get(path);
    if (digest) seenDigests.set(path, digest);
    return digest;
  };

  return {
    read: (path: string): Promise<Uint8Array> =>
      forUser(path, async () => {
        const bytes = await readDocument(path);
        await remember(path, bytes);
        return bytes;
      }),

    write: (path: string, bytes: Uint8Array, signal?: AbortSignal): Promise<void> =>
      forUser(path, async () => {
        await atomicWriteFile(path, bytes, signal);
        await remember(path, bytes);
        given.delete(path);
        show(path);
      }),

    show,

    /** The user has just chosen this place for a file, whatever stands there. */
    choose: async (path: string): Promise<void> => {
      disks.set(path, await diskOf(path));
      given.add(path);
    },

    /**
     * Whether the file has gone together with the place that the user knows: its folder has another name by now, or its
     * disk isn't there and something else lies under it. A file that was only deleted has its place still.
     */
    hasLostPlace: async (path: string): Promise<boolean> => {
      const isThere = await stat(path).then(
        () => true,
        ({ code }) => !["ENOENT", "ENOTDIR"].includes(code),
      );
      if (isThere) return false;
      const disk = await diskOf(path);
      if (disk === null) return true;
      // Where an earlier run had it, this one can't tell its disk from another.
      return disks.has(path) ? disk !== disks.get(path) : (await lastUse(path)) !== null;
    },

    /** Whether there is something else by now. A file that was only touched is the same, and so is one never seen. */
    isOther: (path: string): Promise<boolean> =>
      forUser(path, async () => {
        const found = await stat(path).catch(() => null);
        if (!found || given.has(path)) return false;
        const last = await lastUse(path);
        const digest = seenDigests.get(path) ?? last?.digest;
        if (digest) return digestOf(await readDocument(path)) !== digest;
        return last !== null && found.mtimeMs > last.at;
      }),
  };
};

/** The disk on which the file lies, or would lie; null where its folder isn't there. */
const diskOf = async (path: string): Promise<number | null> => {
  const file = await realpath(path).catch(() => path);
  return stat(dirname(file)).then(
    ({ dev }) => dev,
    () => null,
  );
};

const MB = 1024 * 1024;

/** The longest text that a page can hold: no song was ever saved that is larger, and all others open again. */
const LARGEST_SONG = 512 * MB;

/** Reads a file of the user's whole. Rejects for what is no file at all, such as a device, and for one that no song is as large as. */
const readDocument = async (path: string): Promise<Uint8Array> => {
  const refuse = (text: string) => {
    const size = String(LARGEST_SONG / MB);
    throw new Error(text.replace("{name}", () => basename(path)).replace("{size}", size));
  };
  // Opening a named pipe would otherwise wait for somebody to write into it.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const status = await file.stat();
    if (!status.isFile()) refuse(mainTexts().notAFile);
    if (status.size > LARGEST_SONG) refuse(mainTexts().tooLarge);
    return new Uint8Array(await file.readFile());
  } finally {
    await file.close();
  }
};
