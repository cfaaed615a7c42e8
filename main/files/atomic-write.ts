import { randomUUID } from "node:crypto";
import { copyFile, mkdir, open, realpath, rename, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { exists } from "./exists.ts";
import { withFileLock } from "./file-lock.ts";
import { isInside } from "./is-inside.ts";

type Data = string | Uint8Array;

let stagingDir: string | null = null;

/** Temporary files of writes in progress, which the sweep leaves alone. */
export const inFlightTempPaths = new Set<string>();

export const stagingDirFor = (dataDir: string): string => join(dataDir, "staging");

/** Names the folder for temporary files. It lies in the user's own data folder, whose files only the owner may read. */
export const configureStagingDir = (directory: string | null): void => {
  stagingDir = directory;
};

/** Leaves room for what is added to it: disks take names of 255 bytes, and a song's may be that long. */
const shortNameOf = (file: string): string => basename(file).slice(0, 50);

/** A temporary file's name without the UUID at its end. */
export const tempPrefixFor = (name: string): string => `.${name}.tmp-`;

/** The failure means that this place for a temporary file doesn't work here; another may. */
const isPlacementRejection = (error: unknown): boolean =>
  ["EXDEV", "EPERM", "EACCES", "ENOENT"].includes((error as NodeJS.ErrnoException)?.code ?? "");

/**
 * Replaces a file whole: whatever happens, its name stands for the old content or the new, never for a
 * part. Follows a symbolic link, keeps the file's permissions and makes missing folders. Rejects with the
 * file system's error.
 */
export const atomicWriteFile = async (target: string, data: Data): Promise<void> => {
  await makeFolder(dirname(target));
  const file = await realpath(target).catch(() => target);
  const mode = await modeFor(file);
  const name = tempPrefixFor(shortNameOf(file)) + randomUUID();
  const candidates = [...(stagingDir ? [stagingDir] : []), dirname(file)].map((folder) => join(folder, name));
  for (const temp of candidates) inFlightTempPaths.add(temp);
  try {
    let rejection: unknown;
    for (const temp of candidates) {
      try {
        return await replaceThroughTemp(file, temp, data, mode);
      } catch (error) {
        if (!isPlacementRejection(error)) throw error;
        rejection = error;
      }
    }
    await overwrite(file, data, mode).catch(() => {
      throw rejection;
    });
  } finally {
    for (const temp of candidates) inFlightTempPaths.delete(temp);
  }
};

/** `atomicWriteFile` in its turn: writes of one file land in the order in which they were asked for. */
export const writeInTurn = (target: string, data: Data): Promise<void> =>
  withFileLock(target, () => atomicWriteFile(target, data));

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

const modeFor = async (file: string): Promise<number | undefined> => {
  if (stagingDir && isInside(dirname(stagingDir), file)) return 0o600;
  return (await stat(file).catch(() => null))?.mode;
};

const replaceThroughTemp = async (target: string, temp: string, data: Data, mode?: number): Promise<void> => {
  await makeFolder(dirname(temp));
  try {
    await writeThrough(temp, data, mode);
    await rename(temp, target);
  } catch (error) {
    await rm(temp, { force: true });
    // Users know their document, and not its temporary file.
    if (error instanceof Error)
      error.message = error.message.replace(`'${temp}' -> `, "").replace(temp, () => target);
    throw error;
  }
};

/** Writes all of the data and waits until the device has it. */
const writeThrough = async (path: string, data: Data, mode?: number): Promise<void> => {
  const file = await open(path, "w", mode === undefined ? 0o666 : mode & 0o777);
  try {
    if (mode !== undefined) await file.chmod(mode & 0o777).catch(() => {});
    await file.writeFile(data);
    await file.sync();
  } finally {
    await file.close();
  }
};

/**
 * The last resort where no temporary file can take the target's place: writes the file itself. Its old
 * content waits in the staging folder meanwhile, and comes back when the write fails.
 */
const overwrite = async (target: string, data: Data, mode?: number): Promise<void> => {
  const existed = await exists(target);
  const kept = join(stagingDir ?? tmpdir(), `${shortNameOf(target)}.kept-${randomUUID()}`);
  if (existed) await copyFile(target, kept);
  try {
    await writeThrough(target, data, mode);
  } catch (error) {
    if (existed) await copyFile(kept, target);
    else await rm(target, { force: true });
    await rm(kept, { force: true });
    throw error;
  }
  await rm(kept, { force: true });
};
