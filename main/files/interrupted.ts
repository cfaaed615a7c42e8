import { createHash, randomUUID } from "node:crypto";
import {
  copyFile,
  type FileHandle,
  mkdir,
  open,
  readFile,
  rm,
  stat,
  utimes,
  writeFile,
} from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { askDisk } from "@quavrelle/shell/disk";
import { exists, isRecord, namesIn, parseJson, readTextOrNull, toJson } from "./read.ts";

/*
 * What a write leaves among the user's documents when the program is killed meanwhile. A note in the staging folder
 * tells the next start of it, which puts everything in order.
 */

interface Note {
  /** A temporary file that nobody needs any more; with `original`, a document that was being written in place. */
  path: string;
  /** Where the document's old content waits. */
  original?: string;
  /** The digest of what should come to stand in the document. */
  digest?: string;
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

/**
 * Writes the file itself. Its old content waits in the folder `keepIn` meanwhile and comes back when the write fails;
 * where even that fails, or the program is killed, with the next start.
 */
export const overwrite = async (
  path: string,
  data: string | Uint8Array,
  isThere: boolean,
  keepIn: string,
  signal?: AbortSignal,
): Promise<void> => {
  // First of all, so that a file which can't be written is left alone.
  const file = await open(path, isThere ? "r+" : "w");
  try {
    const forget = isThere ? await keepOriginal(path, data, keepIn) : null;
    try {
      await fill(file, data, signal);
    } catch (error) {
      if (forget) await forget({ putsBack: true });
      else await rm(path, { force: true });
      throw error;
    }
    await forget?.();
  } finally {
    await file.close();
  }
};

/** Writes over what the file holds: emptied first, it could lose its room on a full disk to somebody else. */
const fill = async (file: FileHandle, data: string | Uint8Array, signal?: AbortSignal): Promise<void> => {
  await file.writeFile(data, { signal });
  await file.truncate(Buffer.byteLength(data));
  await file.sync();
};

const putBack = async (original: string, path: string): Promise<void> => {
  const file = await open(path, "r+");
  await fill(file, await readFile(original)).finally(() => file.close());
};

/** Copies the document into the folder. The function that is given takes the copy away, or first back into its place. */
const keepOriginal = async (path: string, data: string | Uint8Array, folder: string) => {
  const original = join(folder, `kept-${randomUUID()}${extname(path)}`);
  const drop = () => rm(original, { force: true });
  try {
    await mkdir(folder, { recursive: true });
    await copyFile(path, original);
    const copy = await open(original, "r+");
    await copy.sync().finally(() => copy.close());
    await leaveNote(folder, { path, original, digest: digestOf(data) });
    return async ({ putsBack = false } = {}) => {
      if (putsBack) await putBack(original, path);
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
 * them. Gives the names of what has to wait in the folder: its disk isn't there, or somebody has written the document
 * since. All other copies may go.
 */
export const finishInterrupted = async (staging: string): Promise<ReadonlySet<string>> => {
  const waiting = new Set<string>();
  for (const name of await namesIn(staging)) {
    if (!/^note-.*\.json$/.test(name)) continue;
    const file = join(staging, name);
    const note = parseJson(await readTextOrNull(file)) as Note | undefined;
    try {
      if (isRecord(note)) await finish(note, file);
      await rm(file);
    } catch (error) {
      console.warn(`[files] what was being written to ${note?.path} has to wait:`, error);
      for (const kept of [file, note?.original ?? ""]) waiting.add(basename(kept));
    }
  }
  return waiting;
};

const finish = async ({ path, original, digest }: Note, file: string): Promise<void> => {
  if (!(await askDisk(dirname(path), exists))) throw new Error("Its folder is not there.");
  if (original === undefined) return rm(path, { force: true });
  const content = await readFile(path);
  const isWhole = [digest, digestOf(await readFile(original))].includes(digestOf(content));
  if (!isWhole) {
    const [begun, ended] = [await stat(file), await stat(path)];
    if (content.length > 0 && ended.mtimeMs > begun.mtimeMs + LONGEST_WRITE_MS)
      throw new Error("Somebody has written it since.");
    const now = new Date();
    await utimes(file, now, now);
    await putBack(original, path);
  }
};

const LONGEST_WRITE_MS = 60_000;

export const digestOf = (content: string | Uint8Array): string =>
  createHash("sha256").update(content).digest("hex");
