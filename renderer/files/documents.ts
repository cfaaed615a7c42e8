import { APP_VERSION, type FileFilter, getIpcClient } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import {
  type ConversionWarning,
  checkInSteps,
  type DocumentView,
  deserializeSong,
  formatIssueForLog,
  InvalidSongError,
  type Repair,
  repairAndValidate,
  type SongModel,
  serializeSong,
  songBytesInSteps,
  type ValidationIssue,
} from "@quavrelle/model";
import { getTranslator } from "../state/index.ts";

/** A document read from a file, not yet shown. */
export interface OpenedDocument {
  readonly song: SongModel;
  /** Where it is saved again; null for imports. */
  readonly filePath: string | null;
  readonly sourcePath: string;
  readonly importWarnings: readonly ConversionWarning[];
  /** The bytes of a .gp file, which its export writes over. */
  readonly gpSeed: Uint8Array | null;
  readonly view: DocumentView | null;
  /** In milliseconds since 1970, as the file says itself; NaN when it doesn't. */
  readonly savedAt: number;
}

/** Lets the user choose a file and reads it; null when they cancel. */
export async function openDocumentViaDialog(): Promise<OpenedDocument | null> {
  const file = await getIpcClient().dialog.openFile({ filters: openFilters() });
  return file && interpretFileBytes(file.path, file.bytes);
}

/** Reads the file; one that `isOptional` nobody waits for long. */
export async function openDocumentFromPath(
  path: string,
  { isOptional = false } = {},
): Promise<OpenedDocument> {
  // The reader is loaded while the file is read. Whether that went well shows when it is needed.
  if (!isNativePath(path) && !isLegacyGpPath(path)) loadGuitarPro().catch(() => {});
  const { bytes } = await getIpcClient().file.read({ path, isOptional });
  return interpretFileBytes(path, bytes);
}

/** Files that a song can be saved to. */
export const isNativePath = (path: string): boolean => /\.quavrelle$/i.test(path);

/** Files of Guitar Pro 3 to 5, which have another format altogether. */
const isLegacyGpPath = (path: string): boolean => /\.gp[345]$/i.test(path);

/** Reads a file's content by its ending. Fails with an error that `detailOf` has words for. */
export async function interpretFileBytes(path: string, bytes: Uint8Array): Promise<OpenedDocument> {
  if (isNativePath(path)) {
    const { song, warnings, repairs, view, savedAt } = deserializeSong(new TextDecoder().decode(bytes));
    for (const issue of warnings) console.warn("[open]", formatIssueForLog(issue));
    const importWarnings = repairWarnings(repairs);
    return { song, filePath: path, sourcePath: path, importWarnings, gpSeed: null, view, savedAt };
  }
  if (isLegacyGpPath(path)) throw new Error(getTranslator().t("app.error.legacyGpUnsupported"));

  const { archive, imported } = await readGuitarPro(bytes);
  const { song, importWarnings } = admitSong(imported.song);
  return {
    song,
    filePath: null,
    sourcePath: path,
    importWarnings: [...imported.warnings, ...importWarnings],
    gpSeed: archive.format === "gp" ? bytes : null,
    view: null,
    savedAt: Number.NaN,
  };
}

/** What is wrong with a damaged file helps only its readers' developers: the user gets a message of their own. */
async function readGuitarPro(bytes: Uint8Array) {
  const { archiveToModel, readGpArchive } = await loadGuitarPro();
  try {
    const archive = await readGpArchive(bytes);
    return { archive, imported: archiveToModel(archive) };
  } catch (error) {
    throw new Error(getTranslator().t("app.error.unreadableGp"), { cause: error });
  }
}

/** Whether the .gp file has this song, perhaps in another state. */
export async function isInGpFile(song: SongModel, bytes: Uint8Array): Promise<boolean> {
  const { isVersionOf, readGpArchive } = await loadGuitarPro();
  return isVersionOf(await readGpArchive(bytes), song);
}

/** The reader and writer of Guitar Pro files. They come with the first such file, not with the window. */
const loadGuitarPro = () => import("@quavrelle/gp");

interface AdmittedSong {
  readonly song: SongModel;
  /** What had to be repaired. */
  readonly importWarnings: readonly ConversionWarning[];
}

/**
 * The one gate for whatever comes as a song: from files of other programs, samples, AI clients. Takes any value
 * and gives a song that every room can work with and that can be saved. Fails with `InvalidSongError`.
 */
export function admitSong(value: unknown): AdmittedSong {
  const { song, repairs, errors } = repairAndValidate(value as SongModel);
  if (errors.length > 0) throw new InvalidSongError(errors);
  return { song, importWarnings: repairWarnings(repairs) };
}

/** What repairing a song changed, as warnings for the user. */
export const repairWarnings = (repairs: readonly Repair[]): readonly ConversionWarning[] =>
  repairs.map(({ kind, count }) => ({
    category: "structure",
    code: `repaired-${kind}`,
    count,
    sampleLocations: [],
  }));

/**
 * Writes the song to the path, or where the user chooses when there is none or its folder has gone. Gives the path, or
 * null when the user cancels. They are asked before a song that `isOutdated`, as it grew from another version of the file,
 * takes that one's place. To save the open document use `saveOpenDocument`, which keeps the store in line.
 */
export async function saveDocument(
  song: SongModel,
  path: string | null,
  view: DocumentView,
  { savedAt = new Date(), isOutdated = false } = {},
): Promise<string | null> {
  const bytes = new TextEncoder().encode(nativeFileText(song, view, savedAt));
  const { dialog, file } = getIpcClient();
  if (path !== null) return (await file.write({ path, bytes, isOutdated }))?.path ?? null;
  const saved = await dialog.saveFile({
    defaultName: suggestFileName(song.title),
    filters: [quavrelleFilter()],
    bytes,
  });
  return saved?.path ?? null;
}

/** The text of the native file. Fails with `UnsavableDocumentError`. */
export const nativeFileText = (song: SongModel, view: DocumentView, savedAt = new Date()): string =>
  serializeSong(songForSaving(song), { savedAt, appVersion: APP_VERSION, view });

/** The bytes of the same file without indentation, made in steps that nobody feels. Fails with `UnsavableDocumentError`. */
export function* nativeFileInSteps(
  song: SongModel,
  view: DocumentView,
  { savedAt = new Date(), pendingSaves = [] }: Partial<VersionTimes> = {},
): Generator<void, Uint8Array> {
  yield* checkInSteps(song);
  const sound = songForSaving(song);
  yield;
  return yield* songBytesInSteps(sound, { savedAt, appVersion: APP_VERSION, view, pendingSaves });
}

/** What an autosave says of the file that its song belongs to. */
export interface VersionTimes {
  /** When the version was saved that the song grew from. */
  readonly savedAt: Date;
  /** When saves began that may have put another one there by now. */
  readonly pendingSaves: readonly Date[];
}

/** The song as it can be written. Fails with `UnsavableDocumentError`; the song in the store stays as it is. */
function songForSaving(song: SongModel): SongModel {
  const { song: repaired, repairs, errors } = repairAndValidate(song);
  if (errors.length > 0) throw new UnsavableDocumentError(errors);
  if (repairs.length > 0) console.warn("[save] repaired the song before writing:", repairs);
  return repaired;
}

/** The song has errors with which the saved file could not be opened again. */
export class UnsavableDocumentError extends Error {
  override readonly name = "UnsavableDocumentError";
  readonly code = "unsavable-document";
  readonly issues: readonly ValidationIssue[];

  constructor(issues: readonly ValidationIssue[]) {
    const first = issues.slice(0, 3).map(formatIssueForLog).join(" / ");
    super(`the song has errors that would make the saved file impossible to open: ${first}`);
    this.issues = issues;
  }
}

/*
 * What file dialogs propose: names and kinds of files.
 */

/** The song's title as a file name without an extension. A name with a dot in front would hide the file. */
export const safeBaseName = (title: string): string =>
  (
    beginningOf(title.replace(/^[\s.]+/, ""), MAX_NAME_BYTES).trim() || getTranslator().t("song.untitled")
  ).replace(UNSAFE_IN_FILE_NAMES, "_");

/** Disks take names of 255 bytes. The extension and what tells a copy from its original need some of them. */
const MAX_NAME_BYTES = 235;

/** As much of the text as fits, up to the end of what readers take for one character: a letter with all its marks. */
function beginningOf(text: string, maxBytes: number): string {
  const encoder = new TextEncoder();
  let room = maxBytes;
  for (const { segment, index } of new Intl.Segmenter().segment(text)) {
    room -= encoder.encode(segment).length;
    if (room < 0) return text.slice(0, index);
  }
  return text;
}

/** Characters that some file system refuses in a name. */
const UNSAFE_IN_FILE_NAMES = /[/\\:*?"<>|]/g;

export const suggestFileName = (title: string): string => `${safeBaseName(title)}.quavrelle`;
export const suggestGpFileName = (title: string): string => `${safeBaseName(title)}.gp`;

/** The first choice shows every file that can be opened. */
const openFilters = (): FileFilter[] => [
  filter("file.filter.supported", "quavrelle", "gp", "gpx"),
  quavrelleFilter(),
  gpFilter(),
];

const quavrelleFilter = (): FileFilter => ({ name: "Quavrelle", extensions: ["quavrelle"] });
const gpFilter = (): FileFilter => filter("file.filter.gpOpen", "gp", "gpx");
export const gpExportFilter = (): FileFilter => filter("file.filter.gp", "gp");
export const midiExportFilter = (): FileFilter => filter("file.filter.midi", "mid");
export const wavExportFilter = (): FileFilter => filter("file.filter.wav", "wav");

const filter = (name: MessageKey, ...extensions: string[]): FileFilter => ({
  name: getTranslator().t(name),
  extensions,
});
