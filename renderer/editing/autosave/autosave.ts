import type { SongModel } from "@quavrelle/model";
import type { ScoreFields } from "../../contracts/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { documentViewStore } from "../document-view-store.ts";
import { nativeFileText, UnsavableDocumentError } from "../documents/save.ts";
import { scoreStore } from "../score-store.ts";
import { autosaveSettled, clearAutosave, writeAutosave } from "./storage.ts";

/** The song that needs no writing under its key: written, on its way, discarded, or impossible to write. */
let settled: { readonly song: SongModel; readonly key: string } | null = null;
const writtenKeys = new Set<string>();
/** Keys that the open document had before it was saved under another name, while it has unsaved changes. */
let formerKeys = new Set<string>();

/** The last song that could not be written. */
let unkept: SongModel | null = null;
let tellFailure: (error: unknown) => void = () => {};
/** The last write failed, and somebody has been told. */
let isFailing = false;

/** After these the page may not run again. */
const LAST_MOMENTS = ["blur", "pagehide"];

/**
 * Starts writing unsaved changes every few seconds and when the window loses focus or ends, and removing
 * what a save made needless. Gives the function that stops it; requests on their way still finish. `onFailure` hears
 * of the first write that fails after one that didn't.
 */
export function startAutosave(onFailure: (error: unknown) => void = () => {}): () => void {
  tellFailure = onFailure;
  settled = null;
  formerKeys = new Set();
  const startTimer = () =>
    setInterval(writeIfDirty, uiSettingsStore.getState().autosaveIntervalSeconds * 1000);
  let timer = startTimer();
  const stopFollowingSettings = uiSettingsStore.subscribe((state, previous) => {
    if (state.autosaveIntervalSeconds === previous.autosaveIntervalSeconds) return;
    clearInterval(timer);
    timer = startTimer();
  });
  const stopFollowingScore = scoreStore.subscribe(followDocument);
  for (const moment of LAST_MOMENTS) window.addEventListener(moment, writeIfDirty);
  return () => {
    clearInterval(timer);
    stopFollowingSettings();
    stopFollowingScore();
    for (const moment of LAST_MOMENTS) window.removeEventListener(moment, writeIfDirty);
  };
}

/**
 * Writes the open document's unsaved changes now, whether or not autosave runs. Settles when they are on
 * disk, at the latest after two seconds; never fails. Gives whether the document may go: false when it has changes that
 * could not be written.
 */
export async function flushAutosave(): Promise<boolean> {
  writeIfDirty();
  await autosaveSettled();
  const { model, dirty } = scoreStore.getState();
  return !dirty || model !== unkept;
}

/** Removes a document's autosave: the user gave its changes up. They are not written again. */
export async function discardAutosave(key: string): Promise<void> {
  const { model, documentKey } = scoreStore.getState();
  writtenKeys.delete(key);
  if (key === documentKey) {
    settled = { song: model, key };
    for (const former of formerKeys) clearKey(former);
    formerKeys = new Set();
  }
  await clearAutosave(key);
}

function writeIfDirty(): void {
  const { model: song, dirty, documentKey: key } = scoreStore.getState();
  if (!dirty || (settled?.song === song && settled.key === key)) return;
  const writing = { song, key };
  settled = writing;
  const failed = (error: unknown) => {
    unkept = song;
    if (error instanceof UnsavableDocumentError) return console.warn(`[autosave] skipped: ${error.message}`);
    console.error("[autosave] failed to write:", error);
    if (!isFailing) tellFailure(error);
    isFailing = true;
    if (settled === writing) settled = null;
  };
  let json: string;
  try {
    json = nativeFileText(song, documentViewStore.snapshot());
  } catch (error) {
    failed(error);
    return;
  }
  writtenKeys.add(key);
  // Left under the old name, the changes would one day be restored over the original file.
  const outdated = [...formerKeys];
  writeAutosave(key, json).then(() => {
    isFailing = false;
    unkept = null;
    for (const former of outdated) {
      formerKeys.delete(former);
      if (former !== scoreStore.getState().documentKey) clearKey(former);
    }
  }, failed);
}

function followDocument(state: ScoreFields, previous: ScoreFields): void {
  if (state.model !== previous.model) settled = null;
  const isSameDocument = state.documentInstance === previous.documentInstance;
  const isRenamed = state.documentKey !== previous.documentKey;
  if (isSameDocument && previous.dirty && !state.dirty) {
    for (const key of new Set([previous.documentKey, ...formerKeys])) clearKey(key);
    formerKeys.clear();
  } else if (isSameDocument && isRenamed && state.dirty) {
    formerKeys.add(previous.documentKey);
    formerKeys.delete(state.documentKey);
  } else if (isRenamed && !previous.dirty && writtenKeys.has(previous.documentKey)) {
    clearKey(previous.documentKey);
  }
  if (!isSameDocument) formerKeys = new Set();
}

function clearKey(key: string): void {
  writtenKeys.delete(key);
  if (settled?.key === key) settled = null;
  clearAutosave(key).catch((error) => console.error("[autosave] failed to clear:", error));
}
