import { constants, type Stats } from "node:fs";
import { lstat, stat } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { mainTexts } from "../locale.ts";
import { mendFile, replaceFile, wholeFile } from "./atomic-write.ts";
import { digestOf, OVERTAKEN } from "./interrupted.ts";
import { followLinks, openHere } from "./places.ts";
import { forUser } from "./refusals.ts";

/** How the recent files remember a document that an earlier run opened or saved. */
export interface LastUse {
  /** In milliseconds since 1970. */
  readonly at: number;
  readonly digest?: string | undefined;
}

export type SeenDocuments = ReturnType<typeof createSeenDocuments>;

/** A document as it was read or written. */
interface Version {
  /** Where it lies behind all links. */
  readonly place: string;
  readonly digest: string;
}

/** What stood at a document's place when somebody looked; null for nothing. */
type Found = { readonly status: Stats; readonly digest?: string | undefined } | null;

/**
 * The user's documents, each remembered as the user saw it last: so nobody else's work is written over unseen, and
 * nothing comes to lie where the user never put it. `lastUse` tells of those that only an earlier run has opened: work
 * that a crash cut off is saved without its file being read again.
 */
export const createSeenDocuments = (lastUse: (path: string) => Promise<LastUse | null>) => {
  /** What the user has seen. */
  const seen = new Map<string, Version>();
  /** What was read or written last. The user may decide not to see what was read. */
  const last = new Map<string, Version>();
  /** The digests of what saves that failed may have left whole all the same: that, too, is the user's own. */
  const attempted = new Set<string>();
  const disks = new Map<string, number | null>();
  /** Places that the user has chosen for a file: what stands there may go with the save that follows. */
  const given = new Map<string, string>();
  /** Links are followed once: whoever changes them later doesn't change where the document is saved. */
  const placeOf = (path: string): string | Promise<string> =>
    given.get(path) ?? seen.get(path)?.place ?? followLinks(path);
  const remember = async (path: string, place: string, bytes: Uint8Array) => {
    last.set(path, { place, digest: digestOf(bytes) });
    disks.set(path, await diskOf(place));
  };
  /** The user has before them what was read or written there last. Gives its digest, if this run knows it. */
  const show = (path: string): string | undefined => {
    const version = last.get(path);
    if (version) {
      seen.set(path, version);
      given.delete(path);
    }
    return version?.digest;
  };

  return {
    read: (path: string): Promise<Uint8Array> =>
      forUser(path, async () => {
        const place = await followLinks(path);
        const bytes = await wholeFile(place, await readDocument(place, basename(path)));
        await remember(path, place, bytes);
        return bytes;
      }),

    /**
     * Gives false, and leaves all as it is, where something else stands there by now than `over`, which `look` has found.
     * What has its name counts as the user's own version, even where the disk then fails to keep it.
     */
    write: (
      path: string,
      bytes: Uint8Array,
      { signal, over }: { signal?: AbortSignal | undefined; over?: Found } = {},
    ): Promise<boolean> =>
      forUser(path, async () => {
        const place = await placeOf(path);
        try {
          await replaceFile(place, bytes, {
            signal,
            mayReplace: over === undefined ? undefined : (file) => isStill(over, file),
            onPlaced: () => {
              last.set(path, { place, digest: digestOf(bytes) });
              show(path);
            },
          });
        } catch (error) {
          if (error === OVERTAKEN && over !== undefined) return false;
          given.delete(path);
          attempted.add(digestOf(bytes));
          throw error;
        }
        disks.set(path, await diskOf(place));
        return true;
      }),

    show,

    /** The user has just chosen this place for a file, whatever stands there. */
    choose: (path: string): Promise<void> =>
      forUser(path, async () => {
        const place = await followLinks(path);
        disks.set(path, await diskOf(place));
        given.set(path, place);
      }),

    /**
     * Whether the file has gone together with the place that the user knows: its folder has another name by now, or its
     * disk isn't there and something else lies under it. A file that was only deleted has its place still.
     */
    hasLostPlace: (path: string): Promise<boolean> =>
      forUser(path, async () => {
        const place = await placeOf(path);
        const isThere = await lstat(place).then(
          () => true,
          ({ code }) => !["ENOENT", "ENOTDIR"].includes(code),
        );
        if (isThere) return false;
        const disk = await diskOf(place);
        if (disk === null) return true;
        // Where an earlier run had it, this one can't tell its disk from another.
        return disks.has(path) ? disk !== disks.get(path) : (await lastUse(path)) !== null;
      }),

    /**
     * What stands there now, and whether that is something else than the user knows. A file that was only touched is the
     * same, and so is one never seen. `write` then goes by the file's date; by what it holds where the user is asked first,
     * which takes a while, or when the look was a close one: for files that another program touches all the time.
     */
    look: (path: string, isClose = false): Promise<{ found: Found; isOther: boolean }> =>
      forUser(path, async () => {
        const place = await placeOf(path);
        await mendFile(place);
        const status = await lstat(place).catch(() => null);
        if (!status) return { found: null, isOther: false };
        const digestNow = async () => digestOf(await readDocument(place, basename(path)));
        const use = given.has(path) ? null : await lastUse(path);
        const known = given.has(path) ? undefined : (seen.get(path)?.digest ?? use?.digest);
        const digest = known && (await digestNow());
        const isOther = digest
          ? digest !== known && !attempted.has(digest)
          : use !== null && status.mtimeMs > use.at;
        if (!isOther && !isClose) return { found: { status }, isOther };
        return { found: { status, digest: digest ?? (await digestNow()) }, isOther };
      }),
  };
};

/** Network drives on Windows may number a file anew each time. */
const isStill = async (found: Found, file: string): Promise<boolean> => {
  const now = await lstat(file).catch(() => null);
  if (!found || !now) return !found && !now;
  if (found.digest) return digestOf(await readDocument(file, basename(file))) === found.digest;
  const { size, mtimeMs, ino } = found.status;
  return size === now.size && mtimeMs === now.mtimeMs && (ino === now.ino || process.platform === "win32");
};

/** The disk on which the file lies, or would lie; null where its folder isn't there. */
const diskOf = (place: string): Promise<number | null> =>
  stat(dirname(place)).then(
    ({ dev }) => dev,
    () => null,
  );

const MB = 1024 * 1024;

/** The longest text that a page can hold: no song was ever saved that is larger, and all others open again. */
const LARGEST_SONG = 512 * MB;

/** Reads a file of the user's whole. Rejects for what is no file at all, such as a device, and for one that no song is as large as. */
const readDocument = async (place: string, name: string): Promise<Uint8Array> => {
  const refuse = (text: string) => {
    const size = String(LARGEST_SONG / MB);
    throw new Error(text.replace("{name}", () => name).replace("{size}", size));
  };
  const file = await openHere(place, constants.O_RDONLY);
  try {
    const status = await file.stat();
    if (!status.isFile()) refuse(mainTexts().notAFile);
    if (status.size > LARGEST_SONG) refuse(mainTexts().tooLarge);
    return new Uint8Array(await file.readFile());
  } finally {
    await file.close();
  }
};
