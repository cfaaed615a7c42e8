import { GpError } from "../errors.ts";
import { MAX_SCORE_SIZE } from "../gpif/document.ts";
import { readZipArchive } from "../zip/read.ts";
import type { ZipArchive, ZipEntry } from "../zip/records.ts";
import { replaceZipEntryData, writeZip } from "../zip/write.ts";
import { gpxContainerKind, inflateBcfz, readBcfsFiles } from "./gpx.ts";

/** A Guitar Pro file taken apart. */
export interface GpArchive {
  readonly format: "gp" | "gpx";
  /** The score: XML in UTF-8. */
  readonly scoreGpif: Uint8Array;
  readonly version: string | null;
  readonly partConfiguration: Uint8Array | null;
  readonly layoutConfiguration: Uint8Array | null;
  /** All entries of a .gp file, those of the fields above among them; none of a .gpx file. */
  readonly entries: readonly ZipEntry[];
  /** What a .gp file is written back from. Null for a .gpx file, which can't be. */
  readonly container: ZipArchive | null;
}

/** Takes the bytes of a .gp or .gpx file apart; which it is, they say themselves. Fails with a `GpError`. */
export async function readGpArchive(bytes: Uint8Array): Promise<GpArchive> {
  const kind = gpxContainerKind(bytes);
  if (kind === null) return deriveGpArchive(await readZipArchive(bytes, SIZE_LIMITS));
  return deriveGpxArchive(readBcfsFiles(kind === "bcfz" ? inflateBcfz(bytes) : bytes));
}

/** The bytes of a .gp file, with every entry that nobody replaced as it was read. */
export async function writeGpArchive({ container }: GpArchive): Promise<Uint8Array> {
  if (container) return writeZip(container);
  throw new GpArchiveError(".gpx files can't be written");
}

/** The archive with new content in some of its entries. It can't get new entries. */
export function replaceGpArchiveEntries(
  archive: GpArchive,
  replacements: ReadonlyMap<string, Uint8Array>,
): GpArchive {
  const { container } = archive;
  if (!container) {
    throw new GpArchiveError("a .gpx file can't be written over");
  }
  const names = new Set(container.entries.map((entry) => entry.name));
  const missing = [...replacements.keys()].filter((name) => !names.has(name));
  if (missing.length > 0) {
    throw new GpArchiveError(`the archive has no entries of these names: ${missing.join(", ")}`);
  }
  const entries = container.entries.map((entry) => {
    const data = replacements.get(entry.name);
    return data ? replaceZipEntryData(entry, data) : entry;
  });
  return deriveGpArchive({ ...container, entries });
}

export function deriveGpArchive(container: ZipArchive): GpArchive {
  const scoreGpif = entryData(container, SCORE_GPIF_ENTRY);
  if (!scoreGpif) throw new GpArchiveError(`the archive has no ${SCORE_GPIF_ENTRY}`);
  const version = entryData(container, VERSION_ENTRY);
  return {
    format: "gp",
    scoreGpif,
    version: version && new TextDecoder().decode(version),
    partConfiguration: entryData(container, PART_CONFIGURATION_ENTRY),
    layoutConfiguration: entryData(container, LAYOUT_CONFIGURATION_ENTRY),
    entries: container.entries,
    container,
  };
}

/** From the files in a .gpx file, of which only the score is kept. */
function deriveGpxArchive(files: ReadonlyMap<string, Uint8Array>): GpArchive {
  const scoreGpif = files.get(GPX_SCORE_GPIF_FILE);
  if (!scoreGpif) {
    throw new GpArchiveError(`the file has no ${GPX_SCORE_GPIF_FILE}`);
  }
  return {
    format: "gpx",
    scoreGpif,
    version: null,
    partConfiguration: null,
    layoutConfiguration: null,
    entries: [],
    container: null,
  };
}

/** The content of the entry, the last one where the archive repeats a name. */
export const entryData = ({ entries }: Pick<GpArchive, "entries">, name: string): Uint8Array | null =>
  entries.findLast((entry) => entry.name === name)?.data ?? null;

/** Whether a recording was put beside the music, to play along with. */
export const hasRecording = ({ entries }: Pick<GpArchive, "entries">): boolean =>
  entries.some(({ name }) => /^Content\/Assets\/.|\.(mp3|m4a|aac|ogg|flac|wav|aiff?)$/i.test(name));

/** The names of the entries that mean something to this package. */
export const SCORE_GPIF_ENTRY = "Content/score.gpif";
export const VERSION_ENTRY = "VERSION";
export const PART_CONFIGURATION_ENTRY = "Content/PartConfiguration";
export const LAYOUT_CONFIGURATION_ENTRY = "Content/LayoutConfiguration";
export const BINARY_STYLESHEET_ENTRY = "Content/BinaryStylesheet";
/** The score in a .gpx file. */
const GPX_SCORE_GPIF_FILE = "score.gpif";

const SIZE_LIMITS = new Map([[SCORE_GPIF_ENTRY, MAX_SCORE_SIZE]]);

class GpArchiveError extends GpError {}
