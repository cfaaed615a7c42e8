import { getIpcClient } from "@quavrelle/bridge";
import { deserializeSong, isSameValue } from "@quavrelle/model";
import { documentKeyForPath, newDocumentKey, type ReplaceOptions, scoreStore } from "../editing/index.ts";
import {
  getTranslator,
  type NamedRecovery,
  type Recovery,
  reportFailure,
  windowStore,
} from "../state/index.ts";
import { inOrder } from "./autosave-requests.ts";
import {
  isInGpFile,
  isNativePath,
  type OpenedDocument,
  openDocumentFromPath,
  repairWarnings,
} from "./documents.ts";
import { isOtherVersion, noteRestored } from "./file-version.ts";

/*
 * How unsaved work is found again that a crash left behind.
 */

/** The autosaves of songs that aren't open any more and that the user has neither restored nor discarded. */
let recoveries: readonly Recovery[] = [];
let listing: Promise<unknown> = Promise.resolve();

/**
 * Lists the unsaved work that a crash left behind, the newest first. Until it is restored or discarded it is safe: a
 * document with the same key (the same file, opened again) doesn't write over it.
 */
export async function listRecoveries(): Promise<readonly Recovery[]> {
  const entries = getIpcClient().autosave.list();
  listing = entries.then(
    (listed) => {
      recoveries = listed.map((entry) => ({ ...entry }));
    },
    () => {},
  );
  await entries;
  await listing;
  if (recoveries.length > 0) await soon(clearSavedWork());
  return recoveriesNewestFirst();
}

/** Waits for the task, but not for a drive that has gone. */
const soon = (task: Promise<void>): Promise<void> =>
  Promise.race([task, new Promise<void>((resolve) => setTimeout(resolve, START_PATIENCE_MS))]);

/** The start screen is to come at once. */
const START_PATIENCE_MS = 700;

/** Whoever is killed just behind a save leaves an autosave with the very song that stands in the file. */
async function clearSavedWork(): Promise<void> {
  const paths = await pathsByKey();
  for (const recovery of recoveriesNewestFirst()) {
    const path = paths.get(recovery.key);
    if (!path) continue;
    const askedAt = Date.now();
    const file = await openDocumentFromPath(path, { isOptional: true }).catch(() => null);
    // The other files may lie on the same drive that doesn't answer.
    if (!file && Date.now() - askedAt > START_PATIENCE_MS) return;
    const work = file && (await readWork(recovery).catch(() => null));
    if (work && isSameValue(file.song, work.song)) await clearRecovery(recovery);
  }
}

/** The songs' files that are known, by the keys of their autosaves. */
async function pathsByKey(): Promise<ReadonlyMap<string, string>> {
  const files = await getIpcClient()
    .recent.list()
    .catch(() => []);
  return new Map(
    files.filter(({ path }) => isNativePath(path)).map(({ path }) => [documentKeyForPath(path), path]),
  );
}

/** Takes it from the list, even when another program keeps it from being removed. */
async function clearRecovery(recovery: Recovery): Promise<void> {
  await inOrder(recovery.key, async () => {
    if (!recoveries.includes(recovery)) return;
    recoveries = recoveries.filter((entry) => entry !== recovery);
    await getIpcClient().autosave.clear(recovery.key);
  }).catch(logUncleared);
  showNotice(windowStore.getState().recoveries !== null);
}

const logUncleared = (error: unknown): void => console.error("[autosave] failed to clear entry:", error);

/** Offers on the start screen, as after a crash, the unsaved changes that are kept under the key. */
export function keepForLater(key: string): void {
  // Its last words may still be on their way.
  void inOrder(key, async () => {
    recoveries = [...recoveries, { key, savedAt: new Date().toISOString() }];
    showNotice(true);
  });
}

const showNotice = (isShown: boolean): void =>
  windowStore.setState({ recoveries: isShown && recoveries.length > 0 ? recoveriesNewestFirst() : null });

/** What still waits of the recoveries that `listRecoveries` found. */
const recoveriesNewestFirst = (): readonly Recovery[] =>
  [...recoveries].sort((a, b) => (a.savedAt < b.savedAt ? 1 : -1));

/** The work with its song. Fails with a message for the user when it can't be read. */
async function readWork(recovery: Recovery) {
  const json = await inOrder(recovery.key, () => getIpcClient().autosave.read(recovery.key));
  if (json === null) throw new Error(getTranslator().t("app.error.recoveryGone"));
  return deserializeSong(json);
}

/*
 * From the start screen.
 */

/**
 * Opens the newest unsaved work that a crash left behind, and says when even newer work is damaged. The start
 * screen offers the rest when it shows again.
 */
export async function restoreRecovery(): Promise<void> {
  // A double click means one of them.
  dismissRecoveries();
  await showRestored(restoreNewestRecovery);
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

interface RestoredDocument {
  readonly key: string;
  readonly filePath: string | null;
  /** Why newer work than this could not be restored; undefined when this is the newest. */
  readonly failure?: unknown;
}

/** Opens the work as `restoreNewestRecovery` does. What it belongs to may be open. */
async function restoreOneRecovery(
  recovery: Recovery,
  opened?: Pick<ReplaceOptions, "filePath" | "gpSeed">,
): Promise<RestoredDocument> {
  const { song, repairs, view, ...version } = await readWork(recovery);
  const seed = opened?.gpSeed;
  const gpSeed = seed && (await isInGpFile(song, seed)) ? seed : null;
  // It may have been moved to a key of its own while this waited for its turn.
  const { key } = recovery;
  const filePath = opened?.filePath ?? (await pathsByKey()).get(key) ?? null;
  // The open document takes it over: from now on it is written and cleared like any autosave.
  recoveries = recoveries.filter((entry) => entry.key !== key);
  scoreStore.replaceDocument(song, {
    dirty: true,
    filePath,
    importWarnings: repairWarnings(repairs),
    gpSeed,
    documentKey: key,
    view,
  });
  noteRestored(version);
  return { key, filePath };
}

async function showRestored(restore: () => Promise<RestoredDocument | null>): Promise<void> {
  try {
    const restored = await restore();
    if (!restored) return;
    showNotice(true);
    windowStore.setState({ error: null, isStartScreen: false });
    console.info(`[autosave] restored ${restored.key}${restored.filePath ? ` of ${restored.filePath}` : ""}`);
    if (restored.failure) reportRestoreFailure(restored.failure);
  } catch (error) {
    reportRestoreFailure(error);
  }
}

const reportRestoreFailure = (error: unknown): void =>
  reportFailure("[autosave] failed to restore:", "app.error.restoreFailed", error);

/** Puts the notice about recoveries away. They stay on the disk. */
export const dismissRecoveries = (): void => showNotice(false);

/** Asks once more, with the names of what would be gone. */
export async function askToDiscardRecoveries(): Promise<void> {
  const doomedWork: NamedRecovery[] = [];
  for (const recovery of recoveriesNewestFirst()) {
    const title = await readWork(recovery).then(
      ({ song }) => song.title,
      () => "",
    );
    doomedWork.push({ ...recovery, title });
  }
  windowStore.setState({ doomedWork });
}

/** The answer "Cancel" to that. */
export const keepRecoveries = (): void => windowStore.setState({ doomedWork: null });

/** Removes all recoveries, one after the other, and their notice; those that can't be removed are logged. */
export async function discardRecoveries(): Promise<void> {
  keepRecoveries();
  const discarded = recoveries;
  recoveries = [];
  for (const { key } of discarded) await clearAutosave(key).catch(logUncleared);
  dismissRecoveries();
}

/*
 * With the file that it belongs to.
 */

/**
 * Asks whether to go on with the unsaved changes that a crash left behind of the file that was just opened, unless the
 * very same stands in the file. Whoever has gone on to other work until the disk answers finds them on the start screen.
 */
export async function offerEarlierWork({ sourcePath, song, savedAt }: OpenedDocument): Promise<void> {
  const { documentInstance } = scoreStore.getState();
  const ownKey = documentKeyForPath(sourcePath);
  await listing;
  await inOrder(ownKey, async () => {});
  const recovery = recoveries.find(({ key }) => key === ownKey);
  if (!recovery) return;
  // Why it can't be read, the user learns when restoring it.
  const work = await readWork(recovery).catch(() => null);
  if (work && isSameValue(work.song, song)) return clearRecovery(recovery);
  const { dirty, documentInstance: current } = scoreStore.getState();
  if (dirty || current !== documentInstance) return;
  const fileSavedAt = work && isOtherVersion(savedAt, work) ? new Date(savedAt).toISOString() : null;
  const otherTitle = work && work.song.title !== song.title ? work.song.title : null;
  windowStore.setState({ earlierWork: { recovery, otherTitle, fileSavedAt } });
}

/** The answer "Restore" to `offerEarlierWork`. */
export async function restoreEarlierWork(): Promise<void> {
  const { earlierWork } = windowStore.getState();
  const opened = scoreStore.getState();
  keepEarlierWorkForLater();
  if (earlierWork) await showRestored(() => restoreOneRecovery(earlierWork.recovery, opened));
}

export const keepEarlierWorkForLater = (): void => windowStore.setState({ earlierWork: null });

/*
 * What the autosave asks of the disk. It never touches a recovery that still waits for the user.
 */

export const writeAutosave = (key: string, bytes: Uint8Array): Promise<void> =>
  inOrder(key, async () => {
    await keepRecoveryAside(key);
    await getIpcClient().autosave.write({ key, bytes });
  });

export const clearAutosave = (key: string): Promise<void> =>
  inOrder(key, async () => {
    await keepRecoveryAside(key);
    await getIpcClient().autosave.clear(key);
  });

/** Moves a recovery to a key of its own before anything happens under its key. */
async function keepRecoveryAside(key: string): Promise<void> {
  await listing;
  const recovery = recoveries.find((entry) => entry.key === key);
  if (!recovery) return;
  const { autosave } = getIpcClient();
  const json = await autosave.read(key);
  const ownKey = newDocumentKey();
  if (json !== null) await autosave.write({ key: ownKey, bytes: new TextEncoder().encode(json) });
  recovery.key = ownKey;
}
