import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type ConversionWarning,
  compact,
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  isRecord,
  isSameValue,
  type KeySignature,
  type MasterBarModel,
  mapBeats,
  mapRecords,
  type NoteModel,
  repairSong,
  resolveTimeSignatures,
  type SongModel,
  type TrackModel,
  trackKind,
  WarningCollector,
} from "@quavrelle/model";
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
import { type GpifDocument, parseGpif, serializeGpif } from "../gpif/document.ts";
import { withoutCommonLetRing } from "../import/bars.ts";
import { archiveToModel } from "../import/song.ts";
import { withChild } from "./fields.ts";
import { keyTrackOf, trackKeys } from "./matching.ts";
import { writeSong } from "./song.ts";
import { plainCurve } from "./writers/beats.ts";
import { type TrackOrigin, withStyle, withViews, withVisibility } from "./writers/song.ts";

/** One difference between two values of the same kind. */
export interface ValueChange {
  /** For example `tracks[0].bars[2].clef`. */
  readonly path: string;
  /** "length": lists of different lengths. "missing" and "extra": a field that only one side has. */
  readonly kind: "length" | "missing" | "extra" | "value";
  readonly mine?: unknown;
  readonly baseline?: unknown;
}

/**
 * Everything in which two values differ, down to the single fields. Of lists of different lengths the common
 * part is compared. Records that are the same cost nothing.
 */
export function diffValues(mine: unknown, baseline: unknown, path = ""): readonly ValueChange[] {
  const changes: ValueChange[] = [];
  if (!isSameValue(mine, baseline)) collectChanges(mine, baseline, path, changes);
  return changes;
}

function collectChanges(mine: unknown, baseline: unknown, path: string, changes: ValueChange[]): void {
  if (Array.isArray(mine) && Array.isArray(baseline)) {
    if (mine.length !== baseline.length) {
      changes.push({ path, kind: "length", mine: mine.length, baseline: baseline.length });
    }
    const common = Math.min(mine.length, baseline.length);
    for (let index = 0; index < common; index += 1) {
      if (isSameValue(mine[index], baseline[index])) continue;
      collectChanges(mine[index], baseline[index], `${path}[${index}]`, changes);
    }
  } else if (isRecord(mine) && isRecord(baseline)) {
    for (const key of new Set([...Object.keys(mine), ...Object.keys(baseline)].sort())) {
      const [ours, theirs] = [mine[key], baseline[key]];
      if (isSameValue(ours, theirs)) continue;
      if (ours !== undefined && theirs !== undefined) collectChanges(ours, theirs, child(path, key), changes);
      else if (theirs !== undefined)
        changes.push({ path: child(path, key), kind: "missing", baseline: theirs });
      else if (ours !== undefined) changes.push({ path: child(path, key), kind: "extra", mine: ours });
    }
  } else {
    changes.push({ path, kind: "value", mine, baseline });
  }
}

const child = (path: string, key: string): string => (path === "" ? key : `${path}.${key}`);

/** The path without its indexes, `tracks[].bars[].clef`: the same for every bar. */
const aggregateKey = (path: string): string => path.replaceAll(/\[\d+\]/g, "[]");

/** The indexes on the path, in order. */
const pathIndices = (path: string): readonly number[] =>
  Array.from(path.matchAll(/\[(\d+)\]/g), ([, index]) => Number(index));

/**
 * The same music in few words, to find out whether two songs differ in more than how they put it: signatures stand
 * only where they change, tracks have keys of their own only when these are not the song's, a track all of whose
 * notes ring says so once, and curves end where they are reached.
 */
export function plainSpoken(song: SongModel): SongModel {
  const times = changesOf(resolveTimeSignatures(song.masterBars), DEFAULT_TIME_SIGNATURE);
  const keyTrack = keyTrackOf(song);
  const songKeys = keyTrack ? trackKeys(song, keyTrack) : [];
  const keys = changesOf(songKeys, DEFAULT_KEY_SIGNATURE);
  return {
    ...song,
    masterBars: song.masterBars.map((masterBar, index) =>
      compact<MasterBarModel>({ ...masterBar, timeSignature: times[index], keySignature: keys[index] }),
    ),
    tracks: song.tracks.map((track) => plainTrackOf(track, trackKeys(song, track), songKeys)),
  };
}

function plainTrackOf(
  track: TrackModel,
  keys: readonly KeySignature[],
  songKeys: readonly KeySignature[],
): TrackModel {
  const ownKeys = track.isPercussion || isSameValue(keys, songKeys) ? [] : changesOf(keys, undefined);
  const ringing = trackKind(track) === "strings" ? withoutCommonLetRing(track.bars) : undefined;
  return compact<TrackModel>({
    ...track,
    color: track.color?.toLowerCase(),
    autoLetRing: ringing ? true : track.autoLetRing,
    bars: (ringing ?? track.bars).map((bar, index) =>
      compact<BarModel>({ ...mapBeats(bar, plainBeatOf), keySignature: ownKeys[index] }),
    ),
  });
}

function plainBeatOf(beat: BeatModel): BeatModel {
  const { whammy } = beat;
  const notes = mapRecords(beat.notes, plainNoteOf);
  const points = whammy && plainCurve(whammy.points, ({ value }) => value);
  if (notes === beat.notes && points === whammy?.points) return beat;
  return compact<BeatModel>({ ...beat, notes, whammy: whammy && { ...whammy, points: points! } });
}

function plainNoteOf(note: NoteModel): NoteModel {
  if (!note.bend) return note;
  const points = plainCurve(note.bend.points, ({ quarterTones }) => quarterTones);
  return points === note.bend.points ? note : { ...note, bend: { ...note.bend, points } };
}

/** Each value that differs from the one before it; undefined for the others. */
const changesOf = <Value>(
  values: readonly Value[],
  initial: Value | undefined,
): readonly (Value | undefined)[] =>
  values.map((value, index) =>
    isSameValue(value, index === 0 ? initial : values[index - 1]) ? undefined : value,
  );

/** The warning for a field that the file doesn't hold. The first that applies. */
const LOSS_CODES: readonly (readonly [applies: RegExp, code: string])[] = [
  [/\.notes\[\]|\.grace/, "export-note-changed"],
  [/\.beats\[\]/, "export-structure-changed"],
  [/^masterBars\[\]/, "export-masterbar-changed"],
  [/\.bars\[\]/, "export-bar-changed"],
  [/^tracks\[\]/, "export-track-changed"],
];

const lossCodeFor = (aggregate: string): string =>
  LOSS_CODES.find(([applies]) => applies.test(aggregate))?.[1] ?? "export-metadata-changed";

/** What files always say, also where the song leaves it open. */
const FILLED_IN = /\.(tuningName|chord\.show(Diagram|Fingering))$/;

/** How notes are drawn, which in files follows from what they are. */
const DRAWN = /\.(accidental|grace\.duration)$/;

/** Files round the places of a curve's points, and have as many lines of lyrics at each beat as anywhere. */
const isSameInFiles = ({ baseline, kind, mine, path }: ValueChange): boolean => {
  if (typeof mine !== "number" || typeof baseline !== "number") return false;
  if (kind === "length") return path.endsWith(".lyrics") && mine < baseline;
  return Math.abs(mine - baseline) < 1e-5;
};

/** What the song has and its file doesn't, as warnings. */
function lossWarnings(song: SongModel, readBack: SongModel): readonly ConversionWarning[] {
  const warnings = new WarningCollector();
  for (const change of diffValues(plainSpoken(song), plainSpoken(readBack))) {
    const { kind, path } = change;
    const aggregate = aggregateKey(path);
    const isFilledIn = kind === "missing" && FILLED_IN.test(aggregate);
    if (isFilledIn || DRAWN.test(aggregate) || isSameInFiles(change)) continue;
    warnings.add(
      "exportLoss",
      lossCodeFor(aggregate),
      { field: aggregate },
      locationForAggregate(aggregate, pathIndices(path)),
    );
  }
  return warnings.toWarnings();
}

const AXES = [
  ["tracks", "trackIndex"],
  ["bars", "barIndex"],
  ["voices", "voiceIndex"],
  ["beats", "beatIndex"],
] as const;

/** The place in the song that a path leads through; undefined for the song's own fields. */
function locationForAggregate(aggregate: string, indices: readonly number[]): BeatAddress | undefined {
  const axes = Array.from(aggregate.matchAll(/(\w+)\[\]/g), ([, axis]) => axis);
  const location = { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0 };
  if (axes[0] === "masterBars") return { ...location, barIndex: indices[0] ?? 0 };
  if (axes[0] !== "tracks") return undefined;
  for (const [depth, [axis, field]] of AXES.entries()) {
    if (axes[depth] !== axis) break;
    location[field] = indices[depth] ?? 0;
  }
  return location;
}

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
export function archiveFromModel(song: SongModel, seed: GpArchive): ArchiveExport {
  const mine = repairSong(song).song;
  const document = parseGpif(seed.scoreGpif);
  const before = songIn(seed, document);
  const changes = diffValues(mine, before);
  if (changes.length === 0 && seed.container) {
    return { archive: seed, loss: [], declined: [], accepted: [], replacedEntries: [] };
  }
  const { archive, replacedEntries } = writeArchive(seed, document, mine, before);
  const readBack = songIn(archive);
  const lost = diffValues(mine, readBack);
  const lostPaths = new Set(lost.map(({ path }) => path));
  return {
    archive,
    loss: lossWarnings(mine, readBack),
    declined: aggregatesOf(lost),
    accepted: aggregatesOf(changes.filter(({ path }) => !lostPaths.has(path))),
    replacedEntries,
  };
}

const songIn = (archive: GpArchive, document?: GpifDocument): SongModel =>
  repairSong(archiveToModel(archive, document).song).song;

const aggregatesOf = (changes: readonly ValueChange[]): readonly string[] =>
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
  } catch {
    return null;
  }
}

/**
 * Newer files repeat the views and their styles in files of their own, which would now say something else.
 * Without them the program that wrote them makes them anew.
 */
function withoutViewFiles(archive: GpArchive): GpArchive {
  const { container } = archive;
  const entries = container!.entries.filter(({ name }) => !/^Content\/(ScoreViews|Stylesheets)\//.test(name));
  return entries.length === container!.entries.length ? archive : deriveGpArchive({ ...container!, entries });
}
