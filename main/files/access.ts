import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { constants, type Stats } from "node:fs";
import { type FileHandle, lstat } from "node:fs/promises";
import { promisify } from "node:util";
import { openHere } from "./places.ts";

interface OldFile {
  readonly path: string;
  readonly status: Stats;
}

/**
 * Lets the same people in at a new, empty file as at the one that it takes the place of: by group, permissions, access
 * list and tags. Its name is null where others could put something else there. Rejects with "EPERM" where the new file
 * can't have them: then only the old file itself keeps them.
 */
export const keepAccess = async (
  file: FileHandle,
  name: string | null,
  { path, status }: OldFile,
): Promise<void> => {
  await copyAttributes(path, file, name);
  await keepOwner(file, status);
};

/** What gives a file the access list and the tags of another one. Node.js knows neither of them. */
const COPY_ATTRIBUTES: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ["--attributes-only", "--preserve=mode,xattr"],
  darwin: ["-p"],
};

/** Without a name that can be trusted, the open file gets them. */
const copyAttributes = async (old: string, file: FileHandle, name: string | null): Promise<void> => {
  const options = COPY_ATTRIBUTES[process.platform];
  if (!options) return;
  try {
    if (name === null) await copyOpenAttributes(options, old, file);
    else {
      verifyFile(await lstat(old));
      await promisify(execFile)("cp", [...options, "--", old, name]);
    }
    // On a Mac the content has come along.
    await file.truncate();
  } catch (error) {
    throw Object.assign(new Error(`EPERM: the attributes can't be kept, copy '${old}'`, { cause: error }), {
      code: "EPERM",
    });
  }
};

/** Somebody may have put a named pipe in its place, from which `cp` would read for ever. */
const verifyFile = (status: Stats): void => {
  if (!status.isFile()) throw new Error("no file");
};

/** From one open file to another, whatever others put in the place of their names. Some kinds of `cp` would do nothing. */
const copyOpenAttributes = async (
  options: readonly string[],
  old: string,
  file: FileHandle,
): Promise<void> => {
  const { stdout } = await promisify(execFile)("cp", ["--version"]);
  if (!stdout.includes("GNU coreutils")) throw new Error("another cp");
  const source = await openHere(old, constants.O_RDONLY);
  try {
    verifyFile(await source.stat());
    const copy = spawn("cp", [...options, "--", "/proc/self/fd/3", "/proc/self/fd/4"], {
      stdio: ["ignore", "ignore", "ignore", source.fd, file.fd],
    });
    const [code] = await once(copy, "exit");
    if (code !== 0) throw new Error(`cp ended with ${code}`);
  } finally {
    await source.close();
  }
};

/** Who shares the file through its group still does. */
const keepOwner = async (file: FileHandle, { uid, gid, mode }: Stats): Promise<void> => {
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
  // Some file systems know no permissions.
  await file.chmod(mode & 0o777).catch(() => {});
};
