import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Stats } from "node:fs";
import {
  access,
  constants,
  type FileHandle,
  mkdir,
  open,
  realpath,
  rename,
  rm,
  stat,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import { forgetNote, overwrite, withTemporaryFile } from "./interrupted.ts";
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

/**
 * Replaces a file whole: whatever happens, its name stands for the old content or the new, never for a
 * part. Follows a symbolic link, keeps the file's group, permissions, access list and tags, and makes missing folders.
 * Rejects with the file system's error, also for a file that is protected from being written and for what is no file.
 * Until the new content stands, the signal leaves everything as it was.
 */
export const atomicWriteFile = async (target: string, data: Data, signal?: AbortSignal): Promise<void> => {
  // Windows would hide the text in a part of an empty file, which no stick or mail carries along.
  if (process.platform === "win32" && basename(target).includes(":")) refuse("EINVAL", target);
  await makeFolder(dirname(target));
  const file = await realpath(target).catch(() => target);
  const isOwn = stagingDir !== null && isInside(dirname(stagingDir), target);
  const old = isOwn ? null : await stat(file).catch(() => null);
  if (old) await refuseUnwritable(file, old);
  const prepare = (temp: FileHandle) => (isOwn ? restrict(temp, 0o600) : old && keepAccess(temp, old));

  const name = tempPrefixFor(shortNameOf(file)) + randomUUID();
  const beside = join(dirname(file), name);
  const staged = stagingDir && !(await isShared(dirname(file))) ? [join(stagingDir, name)] : [];
  const candidates = [...staged, beside];
  for (const temp of candidates) inFlightTempPaths.add(temp);
  try {
    let rejection: unknown;
    for (const temp of candidates) {
      const replace = async () => {
        if (old) await copyAttributes(file, temp);
        await replaceThroughTemp(file, temp, data, prepare, signal);
        if (old && stagingDir) await forgetNote(stagingDir, file);
      };
      try {
        return await (temp === beside && !isOwn ? withTemporaryFile(temp, stagingDir, replace) : replace());
      } catch (error) {
        // Whatever ails the staging folder's disk, the document's may be sound.
        if (temp === beside && !isPlacementRejection(error)) throw error;
        rejection = error;
      }
    }
    await overwrite(file, data, old !== null, stagingDir ?? tmpdir(), signal).catch((error) => {
      throw isPlacementRejection(error) ? rejection : error;
    });
  } finally {
    for (const temp of candidates) inFlightTempPaths.delete(temp);
  }
};

/** A temporary file's name without the UUID at its end. */
export const tempPrefixFor = (name: string): string => `.${name}.tmp-`;

/** Leaves room for what is added to it: disks take names of 255 bytes, and a song's may be that long. */
const shortNameOf = (file: string): string => basename(file).slice(0, 50);

const replaceThroughTemp = async (
  target: string,
  temp: string,
  data: Data,
  prepare: (file: FileHandle) => unknown,
  signal?: AbortSignal,
): Promise<void> => {
  await makeFolder(dirname(temp));
  try {
    const file = await open(temp, "w");
    try {
      await prepare(file);
      await file.writeFile(data, { signal });
      await file.sync();
    } finally {
      await file.close();
    }
    signal?.throwIfAborted();
    await patiently(() => rename(temp, target));
  } catch (error) {
    await patiently(() => rm(temp, { force: true })).catch(() => {});
    // Users know their document, and not its temporary file.
    if (error instanceof Error)
      error.message = error.message.replace(`'${temp}' -> `, "").replace(temp, () => target);
    throw error;
  }
};

const PATIENCE_MS = 2000;

/** Does it again for a while where virus scanners hold every new file for a moment. */
const patiently = async (task: () => Promise<void>): Promise<void> => {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await task();
    } catch (error) {
      const isHeld = ["EBUSY", "EPERM", "EACCES"].includes((error as NodeJS.ErrnoException).code ?? "");
      if (process.platform !== "win32" || !isHeld || Date.now() > end) throw error;
    }
    await sleep(50);
  }
};

/** The failure means that this place for a temporary file doesn't work here; another may. */
const isPlacementRejection = (error: unknown): boolean =>
  ["EXDEV", "EPERM", "EACCES", "ENOENT"].includes((error as NodeJS.ErrnoException)?.code ?? "");

/**
 * Makes a folder and those above it, as far as that goes. Node's own recursive way tries for ever where a
 * file system says of a new folder that it doesn't exist, as /proc does.
 */
const makeFolder = async (folder: string): Promise<void> => {
  const failure = await mkdir(folder).catch((error: NodeJS.ErrnoException) => error);
  if (failure?.code !== "ENOENT" || dirname(folder) === folder) return;
  await makeFolder(dirname(folder));
  await mkdir(folder).catch(() => {});
};

/**
 * Whether others may write into the folder. What is made elsewhere and moved there lacks the group and the access list
 * that such a folder gives to its files, and so locks the others out.
 */
const isShared = (folder: string): Promise<boolean> =>
  stat(folder).then(
    ({ mode }) => (mode & 0o2022) !== 0,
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

/** What makes a file with the access list and the tags of another one. Node.js knows neither of them. */
const COPY_ATTRIBUTES: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ["--attributes-only", "--preserve=mode,xattr"],
  darwin: ["-p"],
};

/** Makes the temporary file with what colleagues are let in by. Where that fails, only the file itself can keep it. */
const copyAttributes = async (file: string, temp: string): Promise<void> => {
  const options = COPY_ATTRIBUTES[process.platform];
  if (!options) return;
  await makeFolder(dirname(temp));
  try {
    await promisify(execFile)("cp", [...options, "--", file, temp]);
  } catch (error) {
    await rm(temp, { force: true });
    throw Object.assign(new Error(`EPERM: the attributes can't be kept, copy '${file}'`, { cause: error }), {
      code: "EPERM",
    });
  }
};

/** Makes the new file as accessible as the old one: who shares it through its group still does. */
const keepAccess = async (file: FileHandle, { uid, gid, mode }: Stats): Promise<void> => {
  const made = await file.stat();
  const give = (owner: number) =>
    file.chown(owner, gid).then(
      () => true,
      () => false,
    );
  const isSame = made.uid === uid && made.gid === gid;
  // Only an administrator can give a file away. Others keep the group, where they belong to it.
  if (!isSame && !(await give(uid)) && !(await give(made.uid)))
    throw Object.assign(new Error("EPERM: the group can't be kept"), { code: "EPERM" });
  await restrict(file, mode);
};

/** Some file systems know no permissions. */
const restrict = (file: FileHandle, mode: number) => file.chmod(mode & 0o777).catch(() => {});
