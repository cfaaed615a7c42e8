import { type ConversionWarning, repairSong, type SongModel, withTrueTies } from "@quavrelle/model";
import {
  BINARY_STYLESHEET_ENTRY,
  deriveGpArchive,
  entryData,
  type GpArchive,
  LAYOUT_CONFIGURATION_ENTRY,
  PART_CONFIGURATION_ENTRY,
  replaceGpArchiveEntries,
  SCORE_GPIF_ENTRY,
} from "../archive/archive.ts";
import {
  decodeLayoutConfiguration,
  decodePartConfiguration,
  encodeLayoutConfiguration,
  encodePartConfiguration,
} from "../archive/configurations.ts";
import { decodeBinaryStylesheetEntries, encodeBinaryStylesheetEntries } from "../archive/stylesheet.ts";
import { GpError } from "../errors.ts";
import { type GpifDocument, parseGpif, serializeGpif } from "../gpif/document.ts";
import { archiveToModel } from "../import/song.ts";
import { withChild } from "./fields.ts";
import { inFileTerms, leftOut } from "./file-terms.ts";
import { aggregateKey, diffExportLoss, diffValues } from "./loss.ts";
import { barKey } from "./matching.ts";
import { writeSong } from "./song.ts";
import { type TrackOrigin, withStyle, withViews, withVisibility } from "./writers/song.ts";

/** A song written over an archive. */
export interface ArchiveExport {
  readonly archive: GpArchive;
  /** What the archive can't hold, for the user. */
  readonly loss: readonly ConversionWarning[];
  /** The fields of the song that are read back otherwise, such as `tracks[].bars[].clef`, sorted. */
  readonly declined: readonly string[];
  /** The fields that were changed and are read back as they should, sorted. */
  readonly accepted: readonly string[];
  /** The names of the entries with new content, sorted. */
  readonly replacedEntries: readonly string[];
}

/**
 * Writes a song over the archive that it came from, or over any other. The archive keeps all that the song
 * doesn't know or hasn't changed, to the byte. What became of the song is found out by reading it back, so nothing
 * gets lost without a word. Fails with a `GpError` for an archive that isn't a .gp file.
 */
export function archiveFromModel(written: SongModel, seed: GpArchive): ArchiveExport {
  // A file ties a note to whatever stands before it: one that is struck has to say so.
  const song = withTrueTies(written);
  const document = parseGpif(seed.scoreGpif);
  const before = songIn(seed, document);
  const mine = inFileTerms(song, before);
  const known = leftOut(song, mine);
  const knownFields = new Set(known.map(({ field }) => field));
  const changes = diffValues(mine, before);
  if (changes.length === 0 && seed.container) {
    const loss = diffExportLoss(mine, before, known);
    return { archive: seed, loss, declined: [...knownFields].sort(), accepted: [], replacedEntries: [] };
  }
  let { archive, replacedEntries } = writeArchive(seed, document, mine, before);
  let readBack = songIn(archive);
  const isDrawnOtherwise = (): boolean =>
    diffValues(mine, readBack).some(({ path }) => DRAWN_BY_SURROUNDINGS.test(path));
  for (let count = 0; count < REDRAWINGS && isDrawnOtherwise(); count += 1) {
    const again = writeArchive(archive, parseGpif(archive.scoreGpif), mine, readBack);
    archive = again.archive;
    replacedEntries = [...new Set([...replacedEntries, ...again.replacedEntries])].sort();
    readBack = songIn(archive);
  }
  const lost = diffValues(mine, readBack);
  const lostPaths = new Set(lost.map(({ path }) => path));
  return {
    archive,
    loss: diffExportLoss(mine, readBack, known),
    declined: [...new Set([...aggregatesOf(lost), ...knownFields])].sort(),
    accepted: aggregatesOf(changes.filter(({ path }) => !lostPaths.has(path))),
    replacedEntries,
  };
}

/**
 * Files spell every note and give every stem a direction. With another key, clef or voice around them, notes that
 * nobody touched still say the old ones, which are then read as chosen: only a second writing can tell.
 */
const DRAWN_BY_SURROUNDINGS = /\.(accidental|computedBeamDirection)$/;

/** First the notes are spelled anew, which may then turn their stems. */
const REDRAWINGS = 2;

/**
 * Whether the archive has this song, perhaps in another state, so that what else it holds belongs to the song: at least
 * half of the bars with notes are the same in both.
 */
export function isVersionOf(archive: GpArchive, song: SongModel): boolean {
  if (!archive.container) return false;
  const [bars, others] = [barsWithNotes(withTrueTies(song)), barsWithNotes(songIn(archive))] as const;
  const free = new Map<string, number>();
  for (const key of others) free.set(key, (free.get(key) ?? 0) + 1);
  const shared = bars.filter((key) => {
    const count = free.get(key) ?? 0;
    free.set(key, count - 1);
    return count > 0;
  }).length;
  return shared > 0 && 2 * shared >= Math.max(bars.length, others.length);
}

const barsWithNotes = ({ tracks }: SongModel): readonly string[] =>
  tracks
    .flatMap(({ bars }) => bars)
    .filter(({ voices }) => voices.some(({ beats }) => beats.some(({ notes }) => notes.length > 0)))
    .map(barKey);

const songIn = (archive: GpArchive, document?: GpifDocument): SongModel =>
  withTrueTies(repairSong(archiveToModel(archive, document).song).song);

const aggregatesOf = (changes: ReturnType<typeof diffValues>): readonly string[] =>
  [...new Set(changes.map(({ path }) => aggregateKey(path)))].sort();

function writeArchive(
  seed: GpArchive,
  document: GpifDocument,
  song: SongModel,
  before: SongModel,
): Pick<ArchiveExport, "archive" | "replacedEntries"> {
  const { instruments, root } = writeSong(document, song, before);
  const { hasNewViews, replacements } = writeSideEntries(seed, song, before, instruments);
  const score = hasNewViews ? withChild(root, "ScoreViews", null) : root;
  if (score !== document.root) {
    replacements.set(SCORE_GPIF_ENTRY, serializeGpif({ xml: { ...document.xml, root: score } }));
  }
  const archive = replaceGpArchiveEntries(seed, replacements);
  return {
    archive: hasNewViews ? withoutViewFiles(archive) : archive,
    replacedEntries: [...replacements.keys()].sort(),
  };
}

/** The entries beside the score that change. Those that can't be read stay as they are. */
function writeSideEntries(
  seed: GpArchive,
  song: SongModel,
  before: SongModel,
  tracks: readonly TrackOrigin[],
) {
  const replacements = new Map<string, Uint8Array>();
  const update = <Value>(
    name: string,
    decode: (bytes: Uint8Array) => Value,
    change: (value: Value) => Value,
    encode: (value: Value) => Uint8Array,
  ): Value | null => {
    const bytes = entryData(seed, name);
    const present = bytes && decodeOrNull(() => decode(bytes));
    if (present === null) return null;
    const changed = change(present);
    if (changed !== present) replacements.set(name, encode(changed));
    return present;
  };

  const configuration = update(
    PART_CONFIGURATION_ENTRY,
    decodePartConfiguration,
    (present) => withViews(present, song, tracks),
    encodePartConfiguration,
  );
  // Only the views say for how many tracks the layout is.
  const trackCount = configuration?.scoreViews[0]?.trackFlags.length ?? 0;
  if (configuration) {
    update(
      LAYOUT_CONFIGURATION_ENTRY,
      (bytes) => decodeLayoutConfiguration(bytes, trackCount),
      (present) => withVisibility(present, tracks),
      (changed) => encodeLayoutConfiguration(changed, tracks.length),
    );
  }
  update(
    BINARY_STYLESHEET_ENTRY,
    decodeBinaryStylesheetEntries,
    (present) => withStyle(present, song, before),
    encodeBinaryStylesheetEntries,
  );
  const hasMovedTracks = tracks.some(({ source }, index) => source !== index) || tracks.length !== trackCount;
  return { replacements, hasNewViews: replacements.size > 0 || hasMovedTracks };
}

function decodeOrNull<Value>(decode: () => Value): Value | null {
  try {
    return decode();
  } catch (error) {
    if (!(error instanceof GpError)) console.error("[gp] reading an entry failed:", error);
    return null;
  }
}

/**
 * Newer files have the views and their styles also in files of their own, in a form that isn't known, and these would
 * now say something else. Without them the program that wrote them makes them anew.
 */
function withoutViewFiles(archive: GpArchive): GpArchive {
  const { container } = archive;
  const entries = container!.entries.filter(({ name }) => !/^Content\/(ScoreViews|Stylesheets)\//.test(name));
  return entries.length === container!.entries.length ? archive : deriveGpArchive({ ...container!, entries });
}
