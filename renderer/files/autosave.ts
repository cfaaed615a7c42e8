import type { SongModel } from "@quavrelle/model";
import { documentViewStore, type ScoreFields, scoreStore } from "../editing/index.ts";
import { heardSong } from "../sound/index.ts";
import { detailOf, getTranslator, showError, uiSettingsStore, withdrawError } from "../state/index.ts";
import { autosaveSettled } from "./autosave-requests.ts";
import { nativeFileInSteps, UnsavableDocumentError } from "./documents.ts";
import { versionTimes } from "./file-version.ts";
import { clearAutosave, keepForLater, writeAutosave } from "./recoveries.ts";

/*
 * Unsaved changes are kept on the disk, each document's under its own key, so that a crash costs nobody their work:
 * `recoveries.ts` finds them again.
 */

/**
 * Starts writing unsaved changes every few seconds, when the user pauses and when the window loses focus or ends, and
 * removing what a save made needless. Gives the function that stops it; requests on their way still finish.
 */
export function startAutosave(): () => void {
  kept = atStart(kept.writtenKeys);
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

/** What has become of the open document's changes. */
interface Autosave {
  /** The song that needs no writing under its key: written, on its way, discarded, or impossible to write. */
  settled: { readonly song: SongModel; readonly key: string } | null;
  /** What is being written, which stops at each step. */
  writing: Generator<void, void> | null;
  /** Keys under which there may be something on the disk. */
  readonly writtenKeys: Set<string>;
  /** Those that the open document had before it was saved under another name, while it has unsaved changes. */
  formerKeys: Set<string>;
  /** The last song that could not be written. */
  unkept: SongModel | null;
  /** What the user was told when a write failed. It is said once, until one succeeds or the song is saved. */
  complaint: string | null;
}

const atStart = (writtenKeys: Set<string>): Autosave => ({
  settled: null,
  writing: null,
  writtenKeys,
  formerKeys: new Set(),
  unkept: null,
  complaint: null,
});

/**
 * It outlives the end of autosave: the crash screen still flushes what is unsaved. A new start forgets all but the keys,
 * whose files are still there.
 */
let kept = atStart(new Set());

/**
 * Writes the open document's unsaved changes now, whether or not autosave runs. Settles when they are on
 * disk, at the latest after two seconds; never fails. Gives whether the document may go: false when it has changes that
 * could not be written.
 */
export async function flushAutosave(): Promise<boolean> {
  writeNow();
  await autosaveSettled();
  return !scoreStore.getState().dirty || heardSong() !== kept.unkept;
}

/** Removes a document's autosave: the user gave its changes up. They are not written again. */
export async function discardAutosave(key: string): Promise<void> {
  finishWriting();
  kept.writtenKeys.delete(key);
  if (key === scoreStore.getState().documentKey) {
    kept.settled = { song: heardSong(), key };
    for (const former of kept.formerKeys) clearKey(former);
    kept.formerKeys = new Set();
  }
  await clearAutosave(key);
}

/**
 * Runs what puts the next version of the open song into its place. What is kept of the open one goes as soon as that is
 * written, where otherwise it would wait for the user.
 */
export function supersedeAutosave(replace: () => void): void {
  finishWriting();
  const { formerKeys, writtenKeys } = kept;
  const { documentKey } = scoreStore.getState();
  if (writtenKeys.delete(documentKey)) formerKeys.add(documentKey);
  replace();
  for (const key of formerKeys) kept.formerKeys.add(key);
}

/**
 * Brings what is kept of the open document up to date, if anything is. Called as it is saved: whoever is killed before the
 * autosave is removed is then not asked about a song that stands in its file.
 */
export function refreshAutosave(): void {
  finishWriting();
  if (kept.writtenKeys.has(scoreStore.getState().documentKey)) writeNow();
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

/** Null when there is nothing new to write. */
function beginWriting(): Autosave["writing"] {
  const { dirty, documentKey: key } = scoreStore.getState();
  const song = heardSong();
  if (!dirty || (kept.settled?.song === song && kept.settled.key === key)) return null;
  finishWriting();
  kept.writing = write(song, key);
  return kept.writing;
}

/** Whatever else is done about autosaves comes after this, and so finds them as if writing took no time. */
function finishWriting(): void {
  while (kept.writing?.next().done === false);
}

function* write(song: SongModel, key: string): Generator<void, void> {
  const own = { song, key };
  kept.settled = own;
  const failed = (error: unknown) => {
    kept.unkept = song;
    if (error instanceof UnsavableDocumentError) console.warn(`[autosave] skipped: ${error.message}`);
    else {
      console.error("[autosave] failed to write:", error);
      if (kept.settled === own) kept.settled = null;
    }
    // A song that stands in its file has no need of it.
    if (kept.complaint !== null || !scoreStore.getState().dirty) return;
    kept.complaint = getTranslator().t("app.error.autosaveFailed", { detail: detailOf(error) });
    showError(kept.complaint);
  };
  let bytes: Uint8Array;
  try {
    bytes = yield* nativeFileInSteps(song, documentViewStore.snapshot(), versionTimes());
  } catch (error) {
    failed(error);
    return;
  }
  kept.writtenKeys.add(key);
  // Left under the old name, the changes would one day be restored over the original file.
  const outdated = [...kept.formerKeys];
  writeAutosave(key, bytes).then(() => {
    withdrawComplaint();
    kept.unkept = null;
    for (const former of outdated) {
      kept.formerKeys.delete(former);
      if (former !== scoreStore.getState().documentKey) clearKey(former);
    }
  }, failed);
}

function withdrawComplaint(): void {
  if (kept.complaint !== null) withdrawError(kept.complaint);
  kept.complaint = null;
}

function followDocument(state: ScoreFields, previous: ScoreFields): void {
  if (state.model !== previous.model) kept.settled = null;
  const isSameDocument = state.documentInstance === previous.documentInstance;
  const isRenamed = state.documentKey !== previous.documentKey;
  if (!isSameDocument || isRenamed || !state.dirty) finishWriting();
  if (isSameDocument && previous.dirty && !state.dirty) {
    withdrawComplaint();
    for (const key of new Set([previous.documentKey, ...kept.formerKeys])) clearKey(key);
    kept.formerKeys.clear();
  } else if (isSameDocument && isRenamed && state.dirty) {
    kept.formerKeys.add(previous.documentKey);
    kept.formerKeys.delete(state.documentKey);
  } else if (isRenamed && !previous.dirty && kept.writtenKeys.has(previous.documentKey)) {
    clearKey(previous.documentKey);
  }
  if (isSameDocument) return;
  withdrawComplaint();
  kept.formerKeys = new Set();
  // Somebody else has replaced the song, and the user has neither saved nor discarded it.
  if (previous.dirty && kept.writtenKeys.delete(previous.documentKey)) keepForLater(previous.documentKey);
}

function clearKey(key: string): void {
  kept.writtenKeys.delete(key);
  if (kept.settled?.key === key) kept.settled = null;
  clearAutosave(key).catch((error) => console.error("[autosave] failed to clear:", error));
}
