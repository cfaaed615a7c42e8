import { getIpcClient } from "@quavrelle/bridge";
import {
  type ConversionWarning,
  type DocumentView,
  deserializeSong,
  formatIssueForLog,
  NewerFormatVersionError,
  type OpenedSong,
  type SongModel,
} from "@quavrelle/model";
import { getTranslator } from "../../i18n/index.ts";
import { admitSong, repairWarnings } from "./admit-song.ts";
import { loadGuitarPro } from "./guitar-pro.ts";
import { isLegacyGpPath, isNativePath, openFilters } from "./names.ts";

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
}

/** Lets the user choose a file and reads it; null when they cancel. */
export async function openDocumentViaDialog(): Promise<OpenedDocument | null> {
  const file = await getIpcClient().dialog.openFile({ filters: openFilters() });
  return file && interpretFileBytes(file.path, file.bytes);
}

export async function openDocumentFromPath(path: string): Promise<OpenedDocument> {
  const { bytes } = await getIpcClient().file.read({ path });
  return interpretFileBytes(path, bytes);
}

/** Reads a file's content by its ending. Fails with a message for the user. */
export async function interpretFileBytes(path: string, bytes: Uint8Array): Promise<OpenedDocument> {
  if (isNativePath(path)) {
    const { song, warnings, repairs, view } = deserializeQuavrelle(new TextDecoder().decode(bytes));
    for (const issue of warnings) console.warn("[open]", formatIssueForLog(issue));
    const importWarnings = repairWarnings(repairs);
    return { song, filePath: path, sourcePath: path, importWarnings, gpSeed: null, view };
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

/** Reads the native format. A file of a newer program fails with a message in the user's language. */
export function deserializeQuavrelle(text: string): OpenedSong {
  try {
    return deserializeSong(text);
  } catch (error) {
    if (!(error instanceof NewerFormatVersionError)) throw error;
    throw new Error(getTranslator().t("app.error.newerFormatVersion"), { cause: error });
  }
}
