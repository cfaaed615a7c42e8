import type { Stats } from "node:fs";
import { constants, type FileHandle, lstat, open, readlink, realpath, stat } from "node:fs/promises";
import { dirname, isAbsolute, join, resolve } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

/*
 * Where a file really is. In a folder that others can write to, a name may lead elsewhere from one moment to the next:
 * so links are followed once, and what is written later goes to the place that was found.
 */

/**
 * The place to which the path leads behind all links; nothing need be there yet. Rejects with "ELOOP" where somebody
 * else has laid a link in a folder that others can write to: it leads where they want.
 */
export const followLinks = async (path: string): Promise<string> => {
  if (!process.getuid) return realpath(path).catch(() => path);
  const way = resolve(path).split("/");
  let place = "/";
  let count = 0;
  for (let name = way.shift(); name !== undefined; name = way.shift()) {
    const next = join(place, name);
    const target = await targetOf(next);
    if (target === null) place = next;
    else {
      count += 1;
      if (count > MOST_LINKS) throw linkRefusal(path);
      if (isAbsolute(target)) place = "/";
      way.unshift(...target.split("/"));
    }
  }
  return place;
};

/** The system, too, takes more for a circle. */
const MOST_LINKS = 40;

/** Where the link leads; null for what is none. */
const targetOf = async (path: string): Promise<string | null> => {
  const link = await lstat(path).catch(() => null);
  if (!link?.isSymbolicLink()) return null;
  if (await isForeign(link, dirname(path))) throw linkRefusal(path);
  const target = await readlink(path);
  // Another one may have taken its place meanwhile.
  const { ino, ctimeMs } = await lstat(path);
  if (ino !== link.ino || ctimeMs !== link.ctimeMs) throw linkRefusal(path);
  return target;
};

const isForeign = async (link: Stats, folder: string): Promise<boolean> => {
  // In a container the administrator has another number than 0.
  const trusted = [process.getuid?.(), 0, (await stat("/")).uid];
  if (trusted.includes(link.uid)) return false;
  const { mode, uid } = await stat(folder);
  return (mode & 0o022) !== 0 || !trusted.includes(uid);
};

/** Fails as the system does where a link must not be followed. */
export const linkRefusal = (path: string): Error =>
  Object.assign(new Error(`ELOOP: a link is in the way, open '${path}'`), { code: "ELOOP" });

/**
 * Runs the task with a name that means this very folder, whatever becomes of its path meanwhile. Fails with "ELOOP"
 * where the path leads over a link. Only Linux has such names; elsewhere the task gets the path.
 */
export const inFolder = async <Result>(
  path: string,
  task: (folder: string) => Promise<Result>,
): Promise<Result> => {
  if (process.platform !== "linux") return task(path);
  // A network drive may be mounted only when somebody looks into it, which the steps below don't.
  await stat(`${path}/.`).catch(() => {});
  let folder = await open("/", HOLD);
  let reached = "/";
  try {
    for (const name of path.split("/").filter(Boolean)) {
      const next = await open(join(nameOf(folder), name), HOLD).catch((error) => error as Error);
      reached = join(reached, name);
      if (next instanceof Error) {
        const found = await lstat(reached).catch(() => null);
        throw found?.isSymbolicLink()
          ? linkRefusal(reached)
          : inWordsOf(next, nameOf(folder), dirname(reached));
      }
      const passed = folder;
      folder = next;
      await passed.close();
    }
    return await task(nameOf(folder)).catch((error) => {
      throw inWordsOf(error, nameOf(folder), path);
    });
  } finally {
    await folder.close();
  }
};

/** Folders that one may pass through without seeing what they hold can be held as well, by Linux' O_PATH. */
const HOLD = 0o10000000 | (constants.O_DIRECTORY ?? 0) | (constants.O_NOFOLLOW ?? 0);

/** Means the open folder itself, for other programs as well. */
const nameOf = ({ fd }: FileHandle) => `/proc/${process.pid}/fd/${fd}`;

/** Users and AI clients know the path. */
const inWordsOf = (error: unknown, name: string, path: string): unknown => {
  if (error instanceof Error) error.message = error.message.replaceAll(name, () => path);
  return error;
};

/**
 * Opens what stands there by that name, and nothing that it leads to. A named pipe doesn't wait for somebody at its
 * other end; whoever reads asks first whether it is a file. A file server that keeps the file for somebody else is told
 * of this, and gives it back in a moment.
 */
export const openHere = (path: string, flags: number): Promise<FileHandle> =>
  patiently(["EAGAIN"], () => open(path, flags | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)));

const PATIENCE_MS = 2000;

/** Does it again for a while where it fails with one of these codes: others hold the file for a moment. */
export const patiently = async <Result>(
  heldCodes: readonly string[],
  task: () => Promise<Result>,
): Promise<Result> => {
  for (const end = Date.now() + PATIENCE_MS; ; await sleep(50)) {
    try {
      return await task();
    } catch (error) {
      const { code = "" } = error as NodeJS.ErrnoException;
      if (!heldCodes.includes(code) || Date.now() > end) throw error;
    }
  }
};
