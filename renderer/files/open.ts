import { recordUsage } from "@quavrelle/bridge";
import type { TrackPresetId } from "@quavrelle/model";
import { documentKeyForPath, scoreStore } from "../editing/index.ts";
import { clearError, detailOf, getTranslator, reportFailure, showError } from "../state/index.ts";
import { admitSong, type OpenedDocument, openDocumentFromPath, openDocumentViaDialog } from "./documents.ts";
import { noteFileVersion } from "./file-version.ts";
import { offerEarlierWork } from "./recoveries.ts";
import { savesDone } from "./save.ts";
import { addRecentFile, createNewSong, loadRecentFiles, showDocument } from "./show-document.ts";
import { confirmReplace, nextRequest } from "./unsaved-changes.ts";

/*
 * A file is read first and the question about unsaved changes comes after, so that a file that can't be
 * read costs nobody an answer.
 */

/** Lets the user choose the file. */
export async function openFromDialog(): Promise<void> {
  clearError();
  const save = savesDone();
  try {
    const document = await openDocumentViaDialog();
    if (document) confirmReplace(() => showAsItIsNow(document, save));
  } catch (error) {
    console.error("[open] failed to load:", error);
    showError(detailOf(error));
  }
}

/** Opens a recent file, or one that the system hands over. Of several, the one asked for last stays open. */
export const openPath = (path: string): Promise<void> => onItsWay(readPath(path));

/** Opens a sample as a new song. The samples are loaded with the first one that is asked for. */
export const openSample = (id: string): Promise<void> => onItsWay(readSample(id));

let opening: Promise<void> | null = null;

/** Settles when the song asked for last is open, or could not be opened. Null while none is on its way. */
export const songOnItsWay = (): Promise<void> | null => opening;

function onItsWay(song: Promise<void>): Promise<void> {
  const ended = song.finally(() => {
    if (opening === ended) opening = null;
  });
  opening = ended;
  return ended;
}

async function readPath(path: string): Promise<void> {
  clearError();
  const earlier = opening;
  const request = nextRequest();
  const save = savesDone();
  try {
    const document = await openDocumentFromPath(path);
    confirmReplace(() => showAsItIsNow(document, save), request);
  } catch (error) {
    console.error(`[open] failed to load ${path}:`, error);
    // A song that opens would take the message away.
    await earlier;
    showError(detailOf(error));
    void loadRecentFiles();
  }
}

async function readSample(id: string): Promise<void> {
  clearError();
  const request = nextRequest();
  try {
    const { findSampleScore } = await import("@quavrelle/samples");
    const sample = findSampleScore(id);
    if (!sample) {
      showError(getTranslator().t("app.error.sampleNotFound", { id }));
      return;
    }
    const { song } = admitSong(sample.model);
    confirmReplace(() => {
      showDocument(song);
      recordUsage({ name: "file.open", props: { kind: "sample" } });
    }, request);
  } catch (error) {
    reportFailure("[sample] failed to load the sample score:", "app.error.sampleLoadFailed", error);
  }
}

/** Whoever opens the open file again may have answered that it be saved first: then what was read is out of date. */
function showAsItIsNow(document: OpenedDocument, saveBefore: number): void {
  const { filePath } = document;
  const isSavedSince = savesDone() !== saveBefore && scoreStore.getState().filePath === filePath;
  if (filePath !== null && isSavedSince) void openPath(filePath);
  else showOpened(document);
}

function showOpened(document: OpenedDocument): void {
  const { song, sourcePath, filePath, importWarnings, gpSeed, view, savedAt } = document;
  // Imports have no file, but their work is found again with what they came from.
  const documentKey = documentKeyForPath(sourcePath);
  showDocument(song, { filePath, importWarnings, gpSeed, view, documentKey });
  noteFileVersion(savedAt);
  recordUsage({ name: "file.open", props: { kind: /\.gpx?$/i.test(sourcePath) ? "gp" : "quavrelle" } });
  void addRecentFile(sourcePath, song.title);
  void offerEarlierWork(document);
  logOpened(document);
}

function logOpened({ song, sourcePath, importWarnings }: OpenedDocument): void {
  const counts = `${song.tracks.length} tracks, ${song.masterBars.length} bars, ${importWarnings.length} import warnings`;
  console.info(`[open] loaded ${sourcePath}: ${counts}`);
  for (const { category, code, params, count } of importWarnings)
    console.warn(
      `[gp-import] [${category}] ${code}${params ? ` ${JSON.stringify(params)}` : ""} (${count} occurrences)`,
    );
}

/** Begins an untitled song for the preset's instrument. */
export const newDocument = (preset: TrackPresetId = "standard"): void =>
  confirmReplace(() => {
    showDocument(createNewSong(preset));
    recordUsage({ name: "file.open", props: { kind: "new" } });
  });
