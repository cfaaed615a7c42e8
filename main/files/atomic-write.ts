import { randomUUID } from "node:crypto";
import type { Stats } from "node:fs";
import { access, constants, lstat, mkdir, open, rename, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { keepAccess } from "./access.ts";
import {
  finishEarlier,
  forgetNote,
  OVERTAKEN,
  overwrite,
  wholeContent,
  withTemporaryFile,
} from "./interrupted.ts";
import { followLinks, inFolder, linkRefusal, patiently } from "./places.ts";
import { isInside } from "./read.ts";

type Data = string | Uint8Array;

/** `atomicWriteFile` in its turn: writes of one file land in the order in which they were asked for. */
export const writeInTurn = (target: string, data: Data): Promise<void> =>
  withFileLock(target, () => atomicWriteFile(target, data));

const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the task after every earlier one on the same path has settled, and gives its result or failure.
 * Everything that writes a file goes through here, so that the last one asked is the last one done.
 */
export const withFileLock = <T>(path: string, task: () => Promise<T>): Promise<T> => {
  const key = resolve(path);
  const run = (tails.get(key) ?? Promise.resolve()).then(task);
  const tail = run
    .catch(() => {})
    .then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
  tails.set(key, tail);
  return run;
};

/** Resolves when nothing is being written any more. */
export const filesSettled = async (): Promise<void> => {
  while (tails.size) await Promise.all(tails.values());
};

let stagingDir: string | null = null;

/** Temporary files of writes in progress, which the sweep leaves alone. */
export const inFlightTempPaths = new Set<string>();

export const stagingDirFor = (dataDir: string): string => join(dataDir, "staging");

/** Names the folder for temporary files. It lies in the user's own data folder, whose files only the owner may read. */
export const configureStagingDir = (directory: string | null): void => {
  stagingDir = directory;
};

/** Makes the file whole again where a write has failed halfway. Call it in the file's turn. */
export const mendFile = (place: string): Promise<void> => finishEarlier(stagingDir ?? tmpdir(), place);

/** What the file holds, by what was read there: where it can't be made whole for now, its old content. */
export const wholeFile = (place: string, found: Uint8Array): Promise<Uint8Array> =>
  wholeContent(stagingDir ?? tmpdir(), place, found);

/**
 * Replaces a file whole: whatever happens, its name stands for the old content or the new, never for a
 * part, and the new one stays when the disk is pulled or the power fails just then. Follows links as they lead now,
 * keeps the file's group, permissions, access list and tags, and makes missing folders.
 * Rejects with the file system's error, also for a file that is protected from being written and for what is no file.
 */
export const atomicWriteFile = async (target: string, data: Data): Promise<void> =>
  replaceFile(await followLinks(target), data, {
    isOwn: stagingDir !== null && isInside(dirname(stagingDir), target),
  });

interface ReplaceOptions {
  /** Until the new content stands, it leaves everything as it was. */
  readonly signal?: AbortSignal | undefined;
  /** The program's own file, which nobody else may read. */
  readonly isOwn?: boolean;
  /** Whether what stands there at the last moment may go. Where it may not, it rejects with `OVERTAKEN`. */
  readonly mayReplace?: ((file: string) => Promise<boolean>) | undefined;
  /** Called once the new content stands there: the disk may still fail to keep it. */
  readonly onPlaced?: () => void;
}

/**
 * Does so to the file at this very place, which `followLinks` has found. Rejects with "ELOOP" where a link has come to
 * stand there, or on the way: others who can write to the folder may have laid it.
 */
export const replaceFile = async (
  place: string,
  data: Data,
  { signal, isOwn = false, mayReplace, onPlaced }: ReplaceOptions = {},
): Promise<void> => {
  // Windows would hide the text in a part of an empty file, which no stick or mail carries along.
  if (process.platform === "win32" && basename(place).includes(":")) refuse("EINVAL", place);
  await makeFolder(dirname(place));
  if (!isOwn) await mendFile(place);
  await inFolder(dirname(place), async (folder) => {
    const file = join(folder, basename(place));
    const found = await statusOf(file);
    const old = isOwn ? null : found;
    if (old) await refuseUnwritable(file, old);

    const name = tempPrefixFor(shortNameOf(file)) + randomUUID();
    const beside = join(folder, name);
    const hasOthers = await isShared(folder);
    // What is made elsewhere and moved there would lack the group and the access list that the folder gives to new files.
    // An old file's can be copied, but not on Windows.
    const canMove = isOwn || (process.platform !== "win32" && (old || !hasOthers));
    const staged = stagingDir && canMove ? [join(stagingDir, name)] : [];
    const candidates = [...staged, beside];
    for (const temp of candidates) inFlightTempPaths.add(temp);
    const lastLook = async () => {
      if (mayReplace && !(await mayReplace(file))) throw OVERTAKEN;
    };
    let isPlaced = false;
    const placed = () => {
      isPlaced = true;
      onPlaced?.();
    };
    try {
      let rejection: unknown;
      for (const temp of candidates) {
        const replace = async () => {
          const isExposed = process.platform === "linux" && hasOthers && temp === beside;
          await replaceThroughTemp(file, temp, data, { old, isExposed, isOwn, signal, lastLook, placed });
          if (!isOwn && stagingDir) await forgetNote(stagingDir, place);
        };
        try {
          const isNoted = temp === beside && !isOwn;
          return await (isNoted
            ? withTemporaryFile(join(dirname(place), name), stagingDir, replace)
            : replace());
        } catch (error) {
          // Whatever ails the staging folder's disk, the document's may be sound.
          if (isPlaced || (temp === beside && !isPlacementRejection(error))) throw error;
          rejection = error;
        }
      }
      await overwrite(file, data, {
        place,
        found,
        keepIn: stagingDir ?? tmpdir(),
        signal,
        lastLook,
      }).catch((error) => {
        throw isPlacementRejection(error) ? rejection : error;
      });
      placed();
    } finally {
      for (const temp of candidates) inFlightTempPaths.delete(temp);
    }
  });
};

/** A temporary file's name without the UUID at its end. */
export const tempPrefixFor = (name: string): string => `.${name}.tmp-`;

/** Leaves room for what is added to it: disks take names of 255 bytes, and a song's may be that long. */
const shortNameOf = (file: string): string => basename(file).slice(0, 50);

/** What stands there; null when nothing does. */
const statusOf = async (file: string): Promise<Stats | null> => {
  const status = await lstat(file).catch(() => null);
  if (status?.isSymbolicLink()) throw linkRefusal(file);
  return status;
};

interface NewFile extends Pick<ReplaceOptions, "signal" | "isOwn"> {
  /** The file that it takes the place of. */
  readonly old: Stats | null;
  /** Others could put a link in its place: all is done to it through the open file. */
  readonly isExposed: boolean;
  /** Fails where the place is no longer as the caller has found it. */
  readonly lastLook: () => Promise<void>;
  readonly placed: () => void;
}

const replaceThroughTemp = async (
  target: string,
  temp: string,
  data: Data,
  { old, isExposed, isOwn, signal, lastLook, placed }: NewFile,
): Promise<void> => {
  await makeFolder(dirname(temp));
  try {
    const file = await open(temp, "wx", old || isOwn ? 0o600 : 0o666);
    try {
      if (old) await keepAccess(file, isExposed ? null : temp, { path: target, status: old });
      await file.writeFile(data, { signal });
      await file.sync();
    } finally {
      await file.close();
    }
    signal?.throwIfAborted();
    await onceScanned(async () => {
      await lastLook();
      await rename(temp, target);
    });
    await statusOf(target);
    placed();
    await syncFolder(dirname(target));
  } catch (error) {
    await onceScanned(() => rm(temp, { force: true })).catch(() => {});
    // Users know their document, and not its temporary file.
    if (error instanceof Error)
      error.message = error.message.replace(`'${temp}' -> `, "").replace(temp, () => target);
    throw error;
  }
};

/** Until then a disk may forget that the file stands in the folder. Some systems know no such thing. */
const syncFolder = async (path: string): Promise<void> => {
  const folder = await open(path, "r").catch(() => null);
  if (!folder) return;
  try {
    await folder.sync();
  } catch (error) {
    if (!UNKNOWN_TO_SYSTEM.includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
  } finally {
    await folder.close();
  }
};

const UNKNOWN_TO_SYSTEM = ["EINVAL", "ENOTSUP", "ENOSYS", "EBADF", "EISDIR", "EPERM", "EACCES"];

/** On Windows virus scanners hold every new file for a moment. */
const onceScanned = (task: () => Promise<void>): Promise<void> =>
  patiently(process.platform === "win32" ? ["EBUSY", "EPERM", "EACCES"] : [], task);

/** The failure means that this place for a temporary file doesn't work here; another may. */
const isPlacementRejection = (error: unknown): boolean =>
  ["EXDEV", "EPERM", "EACCES", "ENOENT"].includes((error as NodeJS.ErrnoException)?.code ?? "");

/**
 * Makes a folder and those above it, as far as that goes. Node's own recursive way tries for ever where a
 * file system says of a new folder that it doesn't exist, as /proc does.
 */
const makeFolder = async (folder: string, isRetry = false): Promise<void> => {
  const failure = await mkdir(folder).catch((error: NodeJS.ErrnoException) => error);
  if (!failure) return syncFolder(dirname(folder));
  if (failure.code !== "ENOENT" || dirname(folder) === folder || isRetry) return;
  await makeFolder(dirname(folder));
  await makeFolder(folder, true);
};

/** Whether others may write into the folder. */
const isShared = (folder: string): Promise<boolean> =>
  stat(folder).then(
    ({ mode, uid }) => (mode & 0o2022) !== 0 || (process.getuid !== undefined && uid !== process.getuid()),
    () => false,
  );

/** A folder's owner may replace a protected file in it, and an administrator may write it. The user protected it all the same. */
const refuseUnwritable = async (file: string, status: Stats): Promise<void> => {
  if (!status.isFile()) refuse("EISDIR", file);
  await access(file, constants.W_OK);
  if ((status.mode & 0o222) === 0) refuse("EACCES", file);
};

const refuse = (code: string, file: string) => {
  throw Object.assign(new Error(`${code}: cannot write '${file}'`), { code });
};
