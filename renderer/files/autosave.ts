import type { SongModel } from "@quavrelle/model";
import { documentViewStore, type ScoreFields, scoreStore } from "../editing/index.ts";
import { heardSong } from "../sound/index.ts";
import {
  clearError,
  detailOf,
  getTranslator,
  showError,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";
import { nativeFileInSteps, UnsavableDocumentError } from "./documents.ts";
import { versionTimes } from "./file-version.ts";
import { autosaveSettled, clearAutosave, keepForLater, writeAutosave } from "./recoveries.ts";

/*
 * Unsaved changes are kept on the disk, each document's under its own key, so that a crash costs nobody their work:
 * `recoveries.ts` finds them again.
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
    setInterval(writeUnfelt, uiSettingsStore.getState().autosaveIntervalSeconds * 1000);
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
    pause = setTimeout(writeUnfelt, PAUSE_MS);
  });
  for (const moment of LAST_MOMENTS) window.addEventListener(moment, writeNow);
  return () => {
    clearInterval(timer);
    clearTimeout(pause);
    stopFollowingSettings();
    stopFollowingScore();
    for (const moment of LAST_MOMENTS) window.removeEventListener(moment, writeNow);
    finishWriting();
  };
}

const PAUSE_MS = 2000;

/** After these the page may not run again. */
const LAST_MOMENTS = ["blur", "pagehide"];

/** The song that needs no writing under its key: written, on its way, discarded, or impossible to write. */
let settled: { readonly song: SongModel; readonly key: string } | null = null;
const writtenKeys = new Set<string>();
/** Keys that the open document had before it was saved under another name, while it has unsaved changes. */
let formerKeys = new Set<string>();

/** The last song that could not be written. */
let unkept: SongModel | null = null;
/** What the user was told when a write failed. It is said once, until one succeeds or the song is saved. */
let complaint: string | null = null;

/**
 * Writes the open document's unsaved changes now, whether or not autosave runs. Settles when they are on
 * disk, at the latest after two seconds; never fails. Gives whether the document may go: false when it has changes that
 * could not be written.
 */
export async function flushAutosave(): Promise<boolean> {
  writeNow();
  await autosaveSettled();
  return !scoreStore.getState().dirty || heardSong() !== unkept;
}

/** Removes a document's autosave: the user gave its changes up. They are not written again. */
export async function discardAutosave(key: string): Promise<void> {
  finishWriting();
  writtenKeys.delete(key);
  if (key === scoreStore.getState().documentKey) {
    settled = { song: heardSong(), key };
    for (const former of formerKeys) clearKey(former);
    formerKeys = new Set();
  }
  await clearAutosave(key);
}

/**
 * Brings what is kept of the open document up to date, if anything is. Called as it is saved: whoever is killed before the
 * autosave is removed is then not asked about a song that stands in its file.
 */
export function refreshAutosave(): void {
  finishWriting();
  if (writtenKeys.has(scoreStore.getState().documentKey)) writeNow();
}

/** Writes with room for others between the steps: a key or a note that is due waits for one of them at most. */
function writeUnfelt(): void {
  const steps = beginWriting();
  const goOn = () => {
    if (steps?.next().done === false) setTimeout(goOn);
  };
  goOn();
}

function writeNow(): void {
  beginWriting();
  finishWriting();
}

/** What is being written, which stops at each step. */
let writing: Generator<void, void> | null = null;

/** Null when there is nothing new to write. */
function beginWriting(): typeof writing {
  const { dirty, documentKey: key } = scoreStore.getState();
  const song = heardSong();
  if (!dirty || (settled?.song === song && settled.key === key)) return null;
  finishWriting();
  writing = write(song, key);
  return writing;
}

/** Whatever else is done about autosaves comes after this, and so finds them as if writing took no time. */
function finishWriting(): void {
  while (writing?.next().done === false);
}

function* write(song: SongModel, key: string): Generator<void, void> {
  const own = { song, key };
  settled = own;
  const failed = (error: unknown) => {
    unkept = song;
    if (error instanceof UnsavableDocumentError) console.warn(`[autosave] skipped: ${error.message}`);
    else {
      console.error("[autosave] failed to write:", error);
      if (settled === own) settled = null;
    }
    // A song that stands in its file has no need of it.
    if (complaint !== null || !scoreStore.getState().dirty) return;
    complaint = getTranslator().t("app.error.autosaveFailed", { detail: detailOf(error) });
    showError(complaint);
  };
  let bytes: Uint8Array;
  try {
    bytes = yield* nativeFileInSteps(song, documentViewStore.snapshot(), versionTimes());
  } catch (error) {
    failed(error);
    return;
  }
  writtenKeys.add(key);
  // Left under the old name, the changes would one day be restored over the original file.
  const outdated = [...formerKeys];
  writeAutosave(key, bytes).then(() => {
    withdrawComplaint();
    unkept = null;
    for (const former of outdated) {
      formerKeys.delete(former);
      if (former !== scoreStore.getState().documentKey) clearKey(former);
    }
  }, failed);
}

function withdrawComplaint(): void {
  if (complaint !== null && windowStore.getState().error === complaint) clearError();
  complaint = null;
}

function followDocument(state: ScoreFields, previous: ScoreFields): void {
  if (state.model !== previous.model) settled = null;
  const isSameDocument = state.documentInstance === previous.documentInstance;
  const isRenamed = state.documentKey !== previous.documentKey;
  if (!isSameDocument || isRenamed || !state.dirty) finishWriting();
  if (isSameDocument && previous.dirty && !state.dirty) {
    withdrawComplaint();
    for (const key of new Set([previous.documentKey, ...formerKeys])) clearKey(key);
    formerKeys.clear();
  } else if (isSameDocument && isRenamed && state.dirty) {
    formerKeys.add(previous.documentKey);
    formerKeys.delete(state.documentKey);
  } else if (isRenamed && !previous.dirty && writtenKeys.has(previous.documentKey)) {
    clearKey(previous.documentKey);
  }
  if (isSameDocument) return;
  withdrawComplaint();
  formerKeys = new Set();
  // Somebody else has replaced the song, and the user has neither saved nor discarded it.
  if (previous.dirty && writtenKeys.delete(previous.documentKey)) keepForLater(previous.documentKey);
}

function clearKey(key: string): void {
  writtenKeys.delete(key);
  if (settled?.key === key) settled = null;
  clearAutosave(key).catch((error) => console.error("[autosave] failed to clear:", error));
}
