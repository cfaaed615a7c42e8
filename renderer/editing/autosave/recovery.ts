import { getIpcClient } from "@quavrelle/bridge";
import { documentKeyForPath } from "../document-key.ts";
import { repairWarnings } from "../documents/admit-song.ts";
import { deserializeQuavrelle } from "../documents/open.ts";
import { scoreStore } from "../score-store.ts";
import { adoptRecovery, type Recovery, readRecovery, recoveriesNewestFirst } from "./storage.ts";

export interface RestoredDocument {
  readonly key: string;
  readonly filePath: string | null;
  /** Why newer work than this could not be restored; undefined when this is the newest. */
  readonly failure?: unknown;
}

/**
 * Opens the newest unsaved work that `listRecoveries` found and that can be read, with its unsaved changes
 * and the path of its file when the recent files name it. Null when there is none. Fails with a message for
 * the user when nothing can be read.
 */
export async function restoreNewestRecovery(): Promise<RestoredDocument | null> {
  const failures: unknown[] = [];
  for (const recovery of recoveriesNewestFirst()) {
    try {
      const restored = await restoreOneRecovery(recovery);
      return failures.length > 0 ? { ...restored, failure: failures[0] } : restored;
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) throw failures[0];
  return null;
}

/** Opens the work as `restoreNewestRecovery` does. */
export async function restoreOneRecovery(recovery: Recovery): Promise<RestoredDocument> {
  const { key, json } = await readRecovery(recovery);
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
    view,
  });
  return { key, filePath };
}
