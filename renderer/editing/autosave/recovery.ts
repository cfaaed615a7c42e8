import { getIpcClient } from "@quavrelle/bridge";
import { documentKeyForPath } from "../document-key.ts";
import { documentViewStore } from "../document-view-store.ts";
import { deserializeQuavrelle, repairWarnings } from "../documents/open.ts";
import { playbackStore } from "../playback-store.ts";
import { scoreStore } from "../score-store.ts";
import { adoptRecovery, readNewestRecovery } from "./storage.ts";

/**
 * Opens the newest unsaved work that `listRecoveries` found, with its unsaved changes and the path of its file
 * when the recent files name it. Null when there is none. Fails with a message for the user.
 */
export async function restoreNewestRecovery(): Promise<{
  readonly key: string;
  readonly filePath: string | null;
} | null> {
  const recovery = await readNewestRecovery();
  if (!recovery) return null;
  const { key, json } = recovery;
  if (json === null) throw new Error("autosave file not found");
  const { song, repairs, view } = deserializeQuavrelle(json);
  const recentFiles = await getIpcClient()
    .recent.list()
    .catch(() => []);
  const filePath = recentFiles.find(({ path }) => documentKeyForPath(path) === key)?.path ?? null;
  adoptRecovery(key);
  scoreStore.replaceDocument(song, {
    dirty: true,
    filePath,
    importWarnings: repairWarnings(repairs),
    documentKey: key,
  });
  playbackStore.resetForDocument(song);
  documentViewStore.resetForDocument(view);
  return { key, filePath };
}
