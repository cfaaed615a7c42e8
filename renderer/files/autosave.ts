import { type AutosaveEntry, getIpcClient } from "@quavrelle/bridge";
import { deserializeSong, type SongModel } from "@quavrelle/model";
import {
  documentKeyForPath,
  documentViewStore,
  newDocumentKey,
  type ScoreFields,
  scoreStore,
} from "../editing/index.ts";
import { heardSong } from "../sound/index.ts";
import {
  clearError,
  getTranslator,
  playbackStore,
  type Recovery,
  reportFailure,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";
import { nativeFileText, repairWarnings, UnsavableDocumentError } from "./documents.ts";

/*
 * Unsaved changes are kept on the disk, each document's under its own key, so that a crash costs nobody their work.
 * First how the open document is kept, then how the next start finds what was left behind, and last the requests to
 * the disk, on which both depend.
 */

/**
 * Starts writing unsaved changes every few seconds, when the user pauses and when the window loses focus or ends, and
 * removing what a save made needless. Gives the function that stops it; requests on their way still finish.
 */
export function startAutosave(): () => void {
  settled = null;
  complaint = null;
  formerKeys = new Set();
  const startTimer = () =>
    setInterval(writeUnheard, uiSettingsStore.getState().autosaveIntervalSeconds * 1000);
  let timer = startTimer();
  const stopFollowingSettings = uiSettingsStore.subscribe((state, previous) => {
    if (state.autosaveIntervalSeconds === previous.autosaveIntervalSeconds) return;
    clearInterval(timer);
    timer = startTimer();
  });
  let pause: ReturnType<typeof setTimeout> | undefined;
  const stopFollowingScore = scoreStore.subscribe((state, previous) => {
    followDocument(state, previous);
    if (state.model === previous.model) return;
    clearTimeout(pause);
    pause = setTimeout(writeUnheard, Math.max(PAUSE_MS, PAUSE_PER_WRITING * writingTime));
  });
  for (const moment of LAST_MOMENTS) window.addEventListener(moment, writeIfDirty);
  return () => {
    clearInterval(timer);
    clearTimeout(pause);
    stopFollowingSettings();
    stopFollowingScore();
    for (const moment of LAST_MOMENTS) window.removeEventListener(moment, writeIfDirty);
  };
}

const PAUSE_MS = 2000;
/** A long song on a slow computer is written less often: whoever goes on meanwhile would feel it. */
const PAUSE_PER_WRITING = 15;
/** How long the page stood still for the last text, in milliseconds. */
let writingTime = 0;

/** After these the page may not run again. */
const LAST_MOMENTS = ["blur", "pagehide"];

/** The song that needs no writing under its key: written, on its way, discarded, or impossible to write. */
let settled: { readonly song: SongModel; readonly key: string } | null = null;
const writtenKeys = new Set<string>();
/** Keys that the open document had before it was saved under another name, while it has unsaved changes. */
let formerKeys = new Set<string>();

/** The last song that could not be written. */
let unkept: SongModel | null = null;
/** What the user was told when the last write failed; null while all goes well. */
let complaint: string | null = null;

/**
 * Writes the open document's unsaved changes now, whether or not autosave runs. Settles when they are on
 * disk, at the latest after two seconds; never fails. Gives whether the document may go: false when it has changes that
 * could not be written.
 */
export async function flushAutosave(): Promise<boolean> {
  writeIfDirty();
  await autosaveSettled();
  return !scoreStore.getState().dirty || heardSong() !== unkept;
}

/** Removes a document's autosave: the user gave its changes up. They are not written again. */
export async function discardAutosave(key: string): Promise<void> {
  writtenKeys.delete(key);
  if (key === scoreStore.getState().documentKey) {
    settled = { song: heardSong(), key };
    for (const former of formerKeys) clearKey(former);
    formerKeys = new Set();
  }
  await clearAutosave(key);
}

/** Writes now, unless the song plays and is so long that its notes would come late: then one of the next times does. */
function writeUnheard(): void {
  if (!playbackStore.getState().isPlaying || writingTime < LONGEST_HOLD_MS) writeIfDirty();
}

/** Sounds are handed to the engine a tenth of a second ahead. */
const LONGEST_HOLD_MS = 80;

function writeIfDirty(): void {
  const { dirty, documentKey: key } = scoreStore.getState();
  const song = heardSong();
  if (!dirty || (settled?.song === song && settled.key === key)) return;
  const writing = { song, key };
  settled = writing;
  const failed = (error: unknown) => {
    unkept = song;
    if (error instanceof UnsavableDocumentError) return console.warn(`[autosave] skipped: ${error.message}`);
    // Said once, and not after a save: the user had better do that.
    if (complaint !== null || !scoreStore.getState().dirty)
      console.error("[autosave] failed to write:", error);
    else {
      reportFailure("[autosave] failed to write:", "app.error.autosaveFailed", error);
      complaint = windowStore.getState().error;
    }
    if (settled === writing) settled = null;
  };
  const begun = performance.now();
  let json: string;
  try {
    json = nativeFileText(song, documentViewStore.snapshot());
  } catch (error) {
    failed(error);
    return;
  }
  // Handing it over takes as long again.
  setTimeout(() => {
    writingTime = performance.now() - begun;
  });
  writtenKeys.add(key);
  // Left under the old name, the changes would one day be restored over the original file.
  const outdated = [...formerKeys];
  writeAutosave(key, json).then(() => {
    hideComplaint();
    complaint = null;
    unkept = null;
    for (const former of outdated) {
      formerKeys.delete(former);
      if (former !== scoreStore.getState().documentKey) clearKey(former);
    }
  }, failed);
}

function hideComplaint(): void {
  if (complaint !== null && windowStore.getState().error === complaint) clearError();
}

function followDocument(state: ScoreFields, previous: ScoreFields): void {
  if (state.model !== previous.model) settled = null;
  const isSameDocument = state.documentInstance === previous.documentInstance;
  const isRenamed = state.documentKey !== previous.documentKey;
  if (isSameDocument && previous.dirty && !state.dirty) {
    hideComplaint();
    for (const key of new Set([previous.documentKey, ...formerKeys])) clearKey(key);
    formerKeys.clear();
  } else if (isSameDocument && isRenamed && state.dirty) {
    formerKeys.add(previous.documentKey);
    formerKeys.delete(state.documentKey);
  } else if (isRenamed && !previous.dirty && writtenKeys.has(previous.documentKey)) {
    clearKey(previous.documentKey);
  }
  if (isSameDocument) return;
  formerKeys = new Set();
  if (previous.dirty && writtenKeys.has(previous.documentKey)) keepForLater(previous.documentKey);
}

function clearKey(key: string): void {
  writtenKeys.delete(key);
  if (settled?.key === key) settled = null;
  clearAutosave(key).catch((error) => console.error("[autosave] failed to clear:", error));
}

/*
 * What a crash left behind.
 */

/** The autosaves of songs that aren't open any more and that the user has neither restored nor discarded. */
let recoveries: readonly Recovery[] = [];
let listing: Promise<unknown> = Promise.resolve();

/**
 * Lists the unsaved work that a crash left behind. Until it is restored or discarded it is safe: a document
 * with the same key (the same file, opened again) doesn't write over it.
 */
export function listRecoveries(): Promise<readonly AutosaveEntry[]> {
  const entries = getIpcClient().autosave.list();
  listing = entries.then(
    (listed) => {
      recoveries = listed.map((entry) => ({ ...entry }));
    },
    () => {},
  );
  return entries;
}

/** Somebody else has replaced the song, and the user has neither saved nor discarded it: it is offered as after a crash. */
function keepForLater(key: string): void {
  writtenKeys.delete(key);
  // Its last words may still be on their way.
  void inOrder(key, async () => {
    recoveries = [...recoveries, { key, savedAt: new Date().toISOString() }];
    windowStore.setState({ recoveries: recoveriesNewestFirst() });
  });
}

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

/** Opens the work as `restoreNewestRecovery` does. */
async function restoreOneRecovery(recovery: Recovery): Promise<RestoredDocument> {
  const json = await inOrder(recovery.key, () => getIpcClient().autosave.read(recovery.key));
  if (json === null) throw new Error(getTranslator().t("app.error.recoveryGone"));
  // It may have been moved to a key of its own while this waited for its turn.
  const { key } = recovery;
  const { song, repairs, view } = deserializeSong(json);
  const recentFiles = await getIpcClient()
    .recent.list()
    .catch(() => []);
  const filePath = recentFiles.find(({ path }) => documentKeyForPath(path) === key)?.path ?? null;
  // The open document takes it over: from now on it is written and cleared like any autosave.
  recoveries = recoveries.filter((entry) => entry.key !== key);
  scoreStore.replaceDocument(song, {
    dirty: true,
    filePath,
    importWarnings: repairWarnings(repairs),
    documentKey: key,
    view,
  });
  return { key, filePath };
}

/** What still waits of the recoveries that `listRecoveries` found. */
const recoveriesNewestFirst = (): readonly Recovery[] =>
  [...recoveries].sort((a, b) => (a.savedAt < b.savedAt ? 1 : -1));

/**
 * Asks whether to go on with the unsaved changes that a crash left behind of the file that was just opened. Whoever has
 * gone on to other work until the disk answers finds them on the start screen.
 */
export async function offerNewerWork(path: string): Promise<void> {
  const ownKey = documentKeyForPath(path);
  await listing;
  await inOrder(ownKey, async () => {});
  const newerWork = recoveries.find(({ key }) => key === ownKey);
  const { dirty, filePath } = scoreStore.getState();
  if (newerWork && filePath === path && !dirty) windowStore.setState({ newerWork });
}

/** The answer "Restore" to `offerNewerWork`. */
export async function restoreNewerWork(): Promise<void> {
  const { newerWork } = windowStore.getState();
  keepNewerWorkForLater();
  if (newerWork) await showRestored(() => restoreOneRecovery(newerWork));
}

export const keepNewerWorkForLater = (): void => windowStore.setState({ newerWork: null });

async function showRestored(restore: () => Promise<RestoredDocument | null>): Promise<void> {
  try {
    const restored = await restore();
    if (!restored) return;
    const others = recoveriesNewestFirst();
    const recoveries = others.length > 0 ? others : null;
    windowStore.setState({ error: null, isStartScreen: false, recoveries });
    console.info(`[autosave] restored ${restored.key}${restored.filePath ? ` of ${restored.filePath}` : ""}`);
    if (restored.failure) reportRestoreFailure(restored.failure);
  } catch (error) {
    reportRestoreFailure(error);
  }
}

const reportRestoreFailure = (error: unknown): void =>
  reportFailure("[autosave] failed to restore:", "app.error.restoreFailed", error);

/** Puts the notice about recoveries away. They stay on the disk. */
export const dismissRecoveries = (): void => windowStore.setState({ recoveries: null });

/** Removes all recoveries, one after the other, and their notice; those that can't be removed are logged. */
export async function discardRecoveries(): Promise<void> {
  const discarded = recoveries;
  recoveries = [];
  for (const { key } of discarded) {
    try {
      await clearAutosave(key);
    } catch (error) {
      console.error("[autosave] failed to clear entry:", error);
    }
  }
  dismissRecoveries();
}

/*
 * The disk. A key's requests run one after another, whatever becomes of them, and never touch a recovery that still
 * waits for the user.
 */

const writeAutosave = (key: string, json: string): Promise<void> =>
  inOrder(key, async () => {
    await keepRecoveryAside(key);
    await getIpcClient().autosave.write({ key, json });
  });

const clearAutosave = (key: string): Promise<void> =>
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
  if (json !== null) await autosave.write({ key: ownKey, json });
  recovery.key = ownKey;
}

function inOrder<Result>(key: string, request: () => Promise<Result>): Promise<Result> {
  const result = (lastRequests.get(key) ?? Promise.resolve()).then(request);
  const settled = result
    .catch(() => {})
    .then(() => {
      if (lastRequests.get(key) === settled) lastRequests.delete(key);
    });
  lastRequests.set(key, settled);
  return result;
}

const lastRequests = new Map<string, Promise<unknown>>();

/** Settles when all autosave requests are done, at the latest after two seconds. Never fails. */
export async function autosaveSettled(): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const patience = new Promise<void>((resolve) => {
    timer = setTimeout(() => {
      isOver = true;
      resolve();
    }, PATIENCE_MS);
  });
  while (lastRequests.size > 0 && !isOver) await Promise.race([Promise.all(lastRequests.values()), patience]);
  clearTimeout(timer);
}

/** How long anybody waits for the disk before the window goes. */
const PATIENCE_MS = 2000;
