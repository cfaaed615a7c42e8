import { readdir, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { inFlightTempPaths, stagingDirFor, tempPrefixFor } from "./atomic-write.ts";

const storeFiles = [
  "settings.json",
  "recent.json",
  "telemetry.json",
  "telemetry-queue.json",
  "update-state.json",
];
const uuid = "[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}";
const leftOver = new RegExp(`^\\..*\\.tmp-${uuid}$`, "i");
const uuidOnly = new RegExp(`^${uuid}$`, "i");

const isStoreLeftOver = (name: string) =>
  storeFiles.some((file) => {
    const prefix = tempPrefixFor(file);
    return name.startsWith(prefix) && uuidOnly.test(name.slice(prefix.length));
  });

const list = (folder: string) =>
  readdir(folder).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return [];
    throw error;
  });

/** Removes the temporary files that interrupted writes left in the data folder. Never fails. */
export const sweepUserDataTempFiles = async (
  dataDir: string,
  log: (message: string) => void,
): Promise<void> => {
  try {
    const busy = new Set([...inFlightTempPaths].map((path) => basename(path)));
    const staging = stagingDirFor(dataDir);
    const stale = [
      ...(await list(dataDir)).filter(isStoreLeftOver).map((name) => join(dataDir, name)),
      ...(await list(staging)).filter((name) => leftOver.test(name)).map((name) => join(staging, name)),
    ].filter((path) => !busy.has(basename(path)));
    for (const path of stale) await rm(path, { force: true });
    if (stale.length) log(`[main] swept ${stale.length} stale temp file(s) under userData`);
  } catch (error) {
    console.warn("[main] could not sweep stale temp files:", error);
  }
};
