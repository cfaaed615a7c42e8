import { execFile, spawn } from "node:child_process";
import { verify } from "node:crypto";
import { accessSync, constants, existsSync, renameSync, rmSync } from "node:fs";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { promisify } from "node:util";
import type { UpdateClient, UpdateSource } from "../api.ts";

const run = promisify(execFile);

interface Offer {
  version: string;
  url: string;
  signature: string;
}

/** Windows lets nobody move a running program away, and an administrator's folder is not ours to change. */
export const canReplaceItself = ({ directory }: UpdateSource): boolean => {
  try {
    accessSync(dirname(directory), constants.W_OK);
    return process.platform !== "win32";
  } catch {
    return false;
  }
};

/**
 * Finds, checks and installs new versions. A downloaded file is unpacked only when its signature fits the
 * key that came with this version; the signature covers the version too, so that no old file can pass for a new one.
 */
export const createUpdateClient = (
  { feed, publicKey, directory }: UpdateSource,
  quit: () => void,
  request: typeof fetch = fetch,
): UpdateClient => {
  let offer: Offer | null = null;
  let isStaged = false;
  let startsAgain = false;

  const get = async (url: string) => {
    if (!URL.canParse(url) || new URL(url).protocol !== "https:")
      throw new Error(`Not a safe address: ${url}`);
    const response = await request(url);
    if (!response.ok) throw new Error(`${url} answered ${response.status}.`);
    return response;
  };

  return {
    check: async () => {
      const found = readOffer(await (await get(feed)).json());
      offer = found;
      return found && { version: found.version };
    },

    download: async () => {
      if (!offer) throw new Error("There is no new version to download.");
      const file = Buffer.from(await (await get(offer.url)).arrayBuffer());
      const signed = Buffer.concat([Buffer.from(`${offer.version}\n`), file]);
      if (!verify(null, signed, publicKey, Buffer.from(offer.signature, "base64")))
        throw new Error("The downloaded file is not signed by the makers of this program.");
      await unpack(file, stagedPath(directory));
      if (!isStaged)
        process.once("exit", () => {
          installStaged(directory);
          const again = [...process.execArgv, ...process.argv.slice(1)];
          if (startsAgain) spawn(process.execPath, again, { detached: true, stdio: "ignore" }).unref();
        });
      isStaged = true;
    },

    quitAndInstall: () => {
      startsAgain = true;
      quit();
    },

    cancelRestart: () => {
      startsAgain = false;
    },
  };
};

/** The feed names a file for each system, such as `{ "version": "1.2.0", "files": { "linux-x64": { "url", "signature" } } }`. */
const readOffer = (feed: unknown): Offer | null => {
  const { version, files } = (feed ?? {}) as { version?: unknown; files?: Record<string, Partial<Offer>> };
  const { url, signature } = files?.[`${process.platform}-${process.arch}`] ?? {};
  if (typeof version !== "string" || typeof url !== "string" || typeof signature !== "string") return null;
  return { version, url, signature };
};

const stagedPath = (directory: string) => `${directory}.new`;

/**
 * The archive holds the program's folder and nothing beside it. The target is only ever a whole version: the
 * program may end at any moment, and then installs what stands there.
 */
const unpack = async (archive: Uint8Array, target: string) => {
  const file = `${target}.tar.gz`;
  const part = `${target}.part`;
  await rm(part, { recursive: true, force: true });
  await mkdir(part);
  try {
    await writeFile(file, archive);
    await run("tar", ["-xzf", file, "-C", part, "--strip-components=1"]);
    await rm(target, { recursive: true, force: true });
    await rename(part, target);
  } finally {
    await rm(part, { recursive: true, force: true });
    await rm(file, { force: true });
  }
};

/** Puts the unpacked version in the place of the running one, which comes back when that fails. */
export const installStaged = (directory: string): void => {
  const old = `${directory}.old`;
  if (!existsSync(stagedPath(directory))) return;
  try {
    rmSync(old, { recursive: true, force: true });
    renameSync(directory, old);
    renameSync(stagedPath(directory), directory);
    rmSync(old, { recursive: true, force: true });
  } catch (error) {
    console.error("[shell] the new version could not be installed:", error);
    if (!existsSync(directory)) renameSync(old, directory);
  }
};
