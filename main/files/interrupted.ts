import { createHash, randomUUID } from "node:crypto";
import { constants, type Stats } from "node:fs";
import { type FileHandle, mkdir, open, readFile, rm, writeFile } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { askDisk } from "@quavrelle/shell/disk";
import { inFolder, openHere } from "./places.ts";
import { exists, isRecord, namesIn, parseJson, readTextOrNull, toJson } from "./read.ts";

/*
 * What a write leaves among the user's documents when the program is killed meanwhile, or the drive fails. A note in the
 * staging folder tells the next start of it, or whoever uses the file before, and everything is put in order.
 */

interface Note {
  /** A temporary file that nobody needs any more; with `original`, a document that was being written in place. */
  path: string;
  /** Where the document's old content waits. */
  original?: string;
  /** Where its new content is kept as well: what stands there by then is compared with both. */
  replacement?: string;
}

/** A file has one note at most: the last write of it counts. */
const noteOf = (folder: string, path: string) => join(folder, `note-${digestOf(path)}.json`);

const leaveNote = async (folder: string, note: Note): Promise<void> => {
  await mkdir(folder, { recursive: true });
  await writeFile(noteOf(folder, note.path), toJson(note), { flush: true });
};

/** There is nothing to put in order any more: the file was written whole, or has gone. Never fails, since that holds. */
export const forgetNote = (folder: string, path: string): Promise<void> =>
  rm(noteOf(folder, path), { force: true }).catch(() => {});

/** The document needs its kept versions no more. What can't go now, the next start takes away: that spoils no save. */
const dropKept = async ({ original, replacement }: Note): Promise<void> => {
  for (const kept of [original, replacement]) if (kept) await rm(kept, { force: true }).catch(() => {});
};

/** Runs the task that makes this temporary file beside a document, and takes it away again. */
export const withTemporaryFile = async (
  path: string,
  staging: string | null,
  task: () => Promise<void>,
): Promise<void> => {
  // A full home folder is no reason not to save elsewhere.
  if (staging) await leaveNote(staging, { path }).catch(() => {});
  try {
    await task();
  } finally {
    if (staging && !(await exists(path))) await forgetNote(staging, path);
  }
};

/** Somebody else has written the file while this one was being made ready. Users read that it is in use. */
export const OVERTAKEN = Object.assign(new Error("Another program has written the file meanwhile."), {
  code: "ETXTBSY",
});

/** What the file holds. Rejects with `OVERTAKEN` for what is no file, or larger: whoever owns the folder has put it there. */
const readUpTo = async (largest: number, file: FileHandle): Promise<Buffer> => {
  const status = await file.stat();
  if (!status.isFile() || status.size > largest) throw OVERTAKEN;
  return file.readFile();
};

interface Overwriting {
  /** What stands for the file when the program starts again. */
  readonly place: string;
  /** The file that is there, if one is. */
  readonly found: Stats | null;
  /** The folder where the old content waits meanwhile. */
  readonly keepIn: string;
  readonly signal?: AbortSignal | undefined;
  /** Fails where the file that is there must stay after all. */
  readonly lastLook: () => Promise<void>;
}

/** The places that are written this way just now. Each has a note meanwhile, and is whole or half written. */
const underWay = new Set<string>();

/**
 * Writes the file itself. Its old content waits in a folder meanwhile and comes back when the write fails;
 * where even that fails, or the program is killed, with the next start.
 */
export const overwrite = async (
  path: string,
  data: string | Uint8Array,
  { place, found, keepIn, signal, lastLook }: Overwriting,
): Promise<void> => {
  // First of all, so that a file which can't be written is left alone.
  const file = await (found ? openHere(path, constants.O_RDWR) : open(path, "wx"));
  underWay.add(place);
  try {
    const original = found ? await readUpTo(found.size, file) : null;
    const forget = original && (await keepVersions(place, original, data, keepIn));
    if (found)
      await lastLook().catch(async (error) => {
        await forget?.();
        throw error;
      });
    try {
      await fill(file, data, signal);
    } catch (error) {
      if (original) await fill(file, original);
      else await rm(path, { force: true });
      await forget?.();
      throw error;
    }
    // Where nothing stood, an earlier write's note may still do.
    await (forget?.() ?? forgetNote(keepIn, place));
  } finally {
    underWay.delete(place);
    await file.close();
  }
};

/** Writes over what the file holds: emptied first, it could lose its room on a full disk to somebody else. */
const fill = async (file: FileHandle, data: string | Uint8Array, signal?: AbortSignal): Promise<void> => {
  const bytes = Buffer.from(data);
  for (let at = 0; at < bytes.length; ) {
    signal?.throwIfAborted();
    const { bytesWritten } = await file.write(bytes, at, Math.min(bytes.length - at, STEP), at);
    at += bytesWritten;
  }
  await file.truncate(bytes.length);
  await file.sync();
};

const STEP = 1024 * 1024;

/** Writes the document's old and new content into the folder. The function that is given takes them away. */
const keepVersions = async (
  path: string,
  old: Uint8Array,
  data: string | Uint8Array,
  folder: string,
): Promise<() => Promise<void>> => {
  const nameOne = () => join(folder, `kept-${randomUUID()}${extname(path)}`);
  const [original, replacement] = [nameOne(), nameOne()];
  const drop = () => dropKept({ path, original, replacement });
  try {
    await mkdir(folder, { recursive: true });
    const options = { flag: "wx", mode: 0o600, flush: true } as const;
    await writeFile(original, old, options);
    await writeFile(replacement, data, options);
    await leaveNote(folder, { path, original, replacement });
    return async () => {
      await forgetNote(folder, path);
      await drop();
    };
  } catch (error) {
    await drop();
    throw error;
  }
};

/**
 * Puts documents in order that were being written when the program was killed, and takes temporary files from beside
 * them. Gives the names of what has to wait in the folder: its disk isn't there, or the document is somebody else's by
 * now, and stays. All other copies may go.
 */
export const finishInterrupted = async (staging: string): Promise<ReadonlySet<string>> => {
  const waiting = new Set<string>();
  for (const name of await namesIn(staging)) {
    if (!/^note-.*\.json$/.test(name)) continue;
    const file = join(staging, name);
    const note = parseJson(await readTextOrNull(file)) as Note | undefined;
    try {
      if (isRecord(note)) {
        if (!(await askDisk(dirname(note.path), exists))) throw new Error("Its folder is not there.");
        await finish(note);
      }
      await rm(file);
    } catch (error) {
      console.warn(`[files] what was being written to ${note?.path} has to wait:`, error);
      for (const kept of [file, note?.original, note?.replacement]) if (kept) waiting.add(basename(kept));
    }
  }
  return waiting;
};

/**
 * Gives the document its old content back where an earlier write has failed and could not. Nothing else is done with it
 * before: fails where the disk still refuses. What somebody else has put there stays, and so does what is just being
 * written, for a save that reaches the document by another path.
 */
export const finishEarlier = async (folder: string, path: string): Promise<void> => {
  const note = await noteOfFailure(folder, path);
  if (!note) return;
  try {
    await finish(note);
  } catch (error) {
    if (error === OVERTAKEN || (error as NodeJS.ErrnoException).code === "ENOENT") return;
    throw error;
  }
  await forgetNote(folder, path);
  await dropKept(note);
};

/** What the document held before such a write, as long as the disk refuses to take it back; else what was found there. */
export const wholeContent = async (folder: string, path: string, found: Uint8Array): Promise<Uint8Array> => {
  const note = await noteOfFailure(folder, path);
  const versions = note && (await versionsOf(note).catch(() => null));
  const whole = versions && wholeOf(versions, Buffer.from(found));
  return whole ? new Uint8Array(whole) : found;
};

/** The note of a write in place that has failed, and left the document half written; null without one. */
const noteOfFailure = async (folder: string, path: string): Promise<Note | null> => {
  if (underWay.has(path)) return null;
  // Whatever ails this folder, the document's disk may be sound.
  const text = await readTextOrNull(noteOf(folder, path)).catch(() => null);
  const note = parseJson(text) as Note | undefined;
  return isRecord(note) && note.original ? note : null;
};

/** The document's old content, and the new. */
type Versions = readonly [Buffer, Buffer];

const versionsOf = async ({ original = "", replacement = "" }: Note): Promise<Versions> => [
  await readFile(original),
  await readFile(replacement),
];

/** The version that is to stand where this was found; null when that is somebody else's. */
const wholeOf = (versions: Versions, found: Buffer): Buffer | null =>
  versions.find((version) => version.equals(found)) ?? (isMixOf(versions, found) ? versions[0] : null);

const finish = async (note: Note): Promise<void> => {
  const { path } = note;
  if (note.original === undefined) return rm(path, { force: true });
  const versions = await versionsOf(note);
  await inFolder(dirname(path), async (folder) => {
    const file = await openHere(join(folder, basename(path)), constants.O_RDWR);
    try {
      const found = await readUpTo(Math.max(...versions.map(({ length }) => length)), file);
      const whole = wholeOf(versions, found);
      if (!whole) throw OVERTAKEN;
      // Also what looks whole: a disk that has failed shows what it never kept.
      await fill(file, whole);
    } finally {
      await file.close();
    }
  });
};

/** Disks write files in pieces of this size, and of multiples of it. */
const PIECE = 512;

/**
 * Whether each piece is as in one of the versions, or empty, or begins as one of these and ends as another: so it looks
 * when one version was being written over the other.
 */
const isMixOf = ([old, replacement]: Versions, found: Buffer): boolean => {
  // What is shorter has the other's end behind it until the file is cut.
  const over = (top: Uint8Array, below: Uint8Array) => Buffer.concat([top, below.subarray(top.length)]);
  const looks = [old, replacement, over(old, replacement), over(replacement, old), Buffer.alloc(0)];
  for (let at = 0; at < found.length; at += PIECE) {
    const piece = found.subarray(at, at + PIECE);
    const expected = looks.map((look) => {
      const there = Buffer.alloc(piece.length);
      there.set(look.subarray(at, at + piece.length));
      return there;
    });
    if (expected.some((there) => there.equals(piece))) continue;
    const begun = Math.max(...expected.map((there) => sharedStart(there, piece)));
    const ended = Math.max(...expected.map((there) => sharedStart(there.toReversed(), piece.toReversed())));
    if (begun + ended < piece.length) return false;
  }
  return true;
};

/** How many bytes the two begin with alike, which are equally long and differ. */
const sharedStart = (one: Uint8Array, other: Uint8Array): number =>
  one.findIndex((byte, at) => byte !== other[at]);

export const digestOf = (content: string | Uint8Array): string =>
  createHash("sha256").update(content).digest("hex");
