import { mkdir, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { dataFilesIn } from "../build.ts";
import { inFlightTempPaths, KEPT_PREFIX, stagingDirFor, tempPrefixFor } from "./atomic-write.ts";
import { namesIn } from "./read.ts";

const uuid = "[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}";
const leftOver = new RegExp(`^(\\..*\\.tmp-${uuid}|${KEPT_PREFIX}${uuid}(\\..*)?)$`, "i");
const keptSong = new RegExp(`^${KEPT_PREFIX}${uuid}\\.quavrelle$`, "i");
const uuidOnly = new RegExp(`^${uuid}$`, "i");

/**
 * Clears away what interrupted writes left in the data folder: songs go to the unsaved work, temporary files go. Never
 * fails.
 */
export const sweepUserDataTempFiles = async (
  dataDir: string,
  log: (message: string) => void,
): Promise<void> => {
  try {
    const busy = new Set([...inFlightTempPaths].map((path) => basename(path)));
    const staging = stagingDirFor(dataDir);
    const { autosaves, settings, recent, usage, usageBacklog, updateState } = dataFilesIn(dataDir);
    const stores = [settings, recent, usage, usageBacklog, updateState];
    await rescueSongs(staging, autosaves);
    const stale = [
      ...(await namesIn(dataDir))
        .filter((name) => stores.some((file) => isLeftOverOf(file, name)))
        .map((name) => join(dataDir, name)),
      ...(await namesIn(staging)).filter((name) => leftOver.test(name)).map((name) => join(staging, name)),
    ].filter((path) => !busy.has(basename(path)));
    for (const path of stale) await rm(path, { force: true });
    if (stale.length) log(`[main] swept ${stale.length} stale temp file(s) under userData`);
  } catch (error) {
    console.warn("[main] could not sweep stale temp files:", error);
  }
};

/** Puts songs whose files were cut off while they were written among the unsaved work, which is offered at the start. */
const rescueSongs = async (staging: string, autosaves: string) => {
  const songs = (await namesIn(staging)).filter((name) => keptSong.test(name));
  if (songs.length) await mkdir(autosaves, { recursive: true, mode: 0o700 });
  for (const name of songs) await rename(join(staging, name), join(autosaves, name.toLowerCase()));
};

const isLeftOverOf = (file: string, name: string) => {
  const prefix = tempPrefixFor(basename(file));
  return name.startsWith(prefix) && uuidOnly.test(name.slice(prefix.length));
};
