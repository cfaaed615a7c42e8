import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { dataFilesIn } from "../build.ts";
import { inFlightTempPaths, stagingDirFor, tempPrefixFor } from "./atomic-write.ts";
import { finishInterrupted } from "./interrupted.ts";
import { namesIn } from "./read.ts";

const uuid = "[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}";
const leftOver = new RegExp(`^(\\..*\\.tmp-${uuid}|kept-${uuid}(\\..*)?)$`, "i");
const uuidOnly = new RegExp(`^${uuid}$`, "i");

/**
 * Clears away what interrupted writes left: documents get their old content back, temporary files go. Never fails.
 */
export const sweepUserDataTempFiles = async (
  dataDir: string,
  log: (message: string) => void,
): Promise<void> => {
  try {
    const busy = new Set([...inFlightTempPaths].map((path) => basename(path)));
    const staging = stagingDirFor(dataDir);
    const { settings, recent, usage, usageBacklog, updateState } = dataFilesIn(dataDir);
    const stores = [settings, recent, usage, usageBacklog, updateState];
    const waiting = await finishInterrupted(staging);
    const stale = [
      ...(await namesIn(dataDir))
        .filter((name) => stores.some((file) => isLeftOverOf(file, name)))
        .map((name) => join(dataDir, name)),
      ...(await namesIn(staging))
        .filter((name) => leftOver.test(name) && !waiting.has(name))
        .map((name) => join(staging, name)),
    ].filter((path) => !busy.has(basename(path)));
    for (const path of stale) await rm(path, { force: true });
    if (stale.length) log(`[main] swept ${stale.length} stale temp file(s) under userData`);
  } catch (error) {
    console.warn("[main] could not sweep stale temp files:", error);
  }
};

const isLeftOverOf = (file: string, name: string) => {
  const prefix = tempPrefixFor(basename(file));
  return name.startsWith(prefix) && uuidOnly.test(name.slice(prefix.length));
};
