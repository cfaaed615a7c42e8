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
  resolveTimeSignatures,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  UNITY_VOLUME,
  WarningCollector,
} from "@quavrelle/model";
import { plainCurve } from "./curves.ts";
import { keyTrackOf } from "./keys.ts";
import { withAllRepeats } from "./writers/master-bars.ts";

/**
 * What a song has lost once it was exported and read back, for the user: one warning for each kind of loss. Each note,
 * beat, bar and track counts once in it, however much of it is gone. Techniques that a song merely gained are no loss.
 * `known` is what neither song tells of.
 */
export function diffExportLoss(
  before: SongModel,
  after: SongModel,
  known: readonly KnownLoss[] = [],
): readonly ConversionWarning[] {
  const warnings = new WarningCollector();
  const counted = new Set<string>();
  let recounted = "";
  for (const change of diffValues(plainSpoken(before), plainSpoken(after))) {
    const { kind, path } = change;
    // Where beats or notes are missing, the others stand beside ones that they never were.
    if (recounted !== "" && path.startsWith(`${recounted}[`)) continue;
    if (kind === "length" && /\.(beats|notes)$/.test(path)) recounted = path;

    const aggregate = aggregateKey(path);
    if (kind === "missing" && (GAINED.test(aggregate) || techniqueOf(aggregate))) continue;
    if (DRAWN.test(aggregate) || isSameInFiles(change)) continue;
    const code = lossCodeFor(aggregate);
    const place = `${code} ${RECORD.exec(path)![0]}`;
    if (counted.has(place)) continue;
    counted.add(place);
    const location = locationForAggregate(aggregate, pathIndices(path));
    warnings.add("exportLoss", code, { field: aggregate }, location);
  }
  for (const { code, field, location } of known) warnings.add("exportLoss", code, { field }, location);
  return warnings.toWarnings();
}

export interface KnownLoss {
  /** Of the warning. */
  readonly code: string;
  /** For example `tracks[].transposition`. */
  readonly field: string;
  readonly location?: BeatAddress;
}

/** What files always say, also where the song leaves it open. */
const GAINED = /\.(tuningName|chord\.show(Diagram|Fingering))$/;

/** How notes and curves are drawn, which in files follows from what they are and what they come after. */
const DRAWN = /\.(accidental|computedBeamDirection|grace\.duration|(bend|whammy)\.type)$/;

/** Files round the places of a curve's points, and have as many lines of lyrics at each beat as anywhere. */
function isSameInFiles({ baseline, kind, mine, path }: ValueChange): boolean {
  if (typeof mine !== "number" || typeof baseline !== "number") return false;
  if (kind === "length") return path.endsWith(".lyrics") && mine < baseline;
  return Math.abs(mine - baseline) < 1e-5;
}

/** The part of a path that leads to the song's master bar, track, bar, voice, beat or note. */
const RECORD =
  /^(masterBars\[\d+\]|tracks\[\d+\](\.bars\[\d+\](\.voices\[\d+\](\.beats\[\d+\](\.notes\[\d+\])?)?)?)?)?/;

/** What warnings call the techniques of notes and beats, by the field that holds them. */
const TECHNIQUES: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    tiedToPrevious: "tie",
    hammerPullToNext: "hammer",
    slide: "slide",
    bend: "bend",
    vibrato: "vibrato",
    isDead: "dead",
    isGhost: "ghost",
    isPalmMute: "palmMute",
    isLetRing: "letRing",
    accent: "accent",
    isStaccato: "staccato",
    isTapping: "tapping",
    harmonic: "harmonic",
    trill: "trill",
    fingering: "fingering",
    tuplet: "tuplet",
    dots: "dots",
    dynamics: "dynamics",
    text: "text",
    chord: "chord",
    lyrics: "lyrics",
    strum: "strum",
    pickStroke: "pickStroke",
    tremoloPicking: "tremolo",
    grace: "grace",
    whammy: "whammy",
    ottava: "ottava",
  }),
);

const techniqueOf = (aggregate: string): string | undefined =>
  TECHNIQUES.get(/\.beats\[\](?:\.notes\[\])?\.(\w+)/.exec(aggregate)?.[1]);

/** The warning for any other field. The first that applies. */
const LOSS_CODES: readonly (readonly [applies: RegExp, code: string])[] = [
  [/^tracks$/, "export-track-dropped"],
  [/^masterBars$|\.(voices|beats|notes)$/, "export-structure-changed"],
  [/^(tracks\[\]\.)?systemBreaks/, "export-lost-systemBreaks"],
  [/^(tracks\[\]\.)?pedalboard/, "export-lost-pedalboard"],
  [/\.notes\[\]/, "export-note-changed"],
  [/\.beats\[\]/, "export-structure-changed"],
  [/^masterBars\[\]/, "export-masterbar-changed"],
  [/\.bars\[\]/, "export-bar-changed"],
  [/^tracks\[\]/, "export-track-changed"],
];

function lossCodeFor(aggregate: string): string {
  const technique = techniqueOf(aggregate);
  if (technique) return `export-lost-${technique}`;
  return LOSS_CODES.find(([applies]) => applies.test(aggregate))?.[1] ?? "export-metadata-changed";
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

/**
 * The same music in few words, to find out whether two songs differ in more than how they put it: signatures stand
 * only where they change, repeat signs count all endings, tracks have keys of their own only when these are not the
 * song's, each note says itself that it rings, and curves end where they are reached.
 */
export function plainSpoken(song: SongModel): SongModel {
  const songKeys = songKeysOf(song);
  return {
    ...song,
    masterBars: plainMasterBars(song),
    tracks: song.tracks.map((track) =>
      plainTrackOf(track, resolveTrackKeys(song.masterBars, track), songKeys),
    ),
  };
}

/** What all tracks share at each bar, in those words. */
export function plainMasterBars(song: SongModel): readonly MasterBarModel[] {
  const times = changesOf(resolveTimeSignatures(song.masterBars), DEFAULT_TIME_SIGNATURE);
  const keys = changesOf(songKeysOf(song), DEFAULT_KEY_SIGNATURE);
  return withAllRepeats(song.masterBars).map((masterBar, index) =>
    compact<MasterBarModel>({ ...masterBar, timeSignature: times[index], keySignature: keys[index] }),
  );
}

function songKeysOf(song: SongModel): readonly KeySignature[] {
  const keyTrack = keyTrackOf(song);
  return keyTrack ? resolveTrackKeys(song.masterBars, keyTrack) : [];
}

function plainTrackOf(
  track: TrackModel,
  keys: readonly KeySignature[],
  songKeys: readonly KeySignature[],
): TrackModel {
  const ownKeys = track.isPercussion || isSameValue(keys, songKeys) ? [] : changesOf(keys, undefined);
  const plainNote = track.autoLetRing
    ? (note: NoteModel): NoteModel => ({ ...plainNoteOf(note), isLetRing: true })
    : plainNoteOf;
  return compact<TrackModel>({
    ...track,
    color: track.color?.toLowerCase(),
    volume: track.volume === UNITY_VOLUME ? undefined : track.volume,
    autoLetRing: undefined,
    bars: track.bars.map((bar, index) =>
      compact<BarModel>({
        ...mapBeats(bar, (beat) => plainBeatOf(beat, plainNote)),
        keySignature: ownKeys[index],
      }),
    ),
  });
}

function plainBeatOf(beat: BeatModel, plainNote: (note: NoteModel) => NoteModel): BeatModel {
  const { whammy } = beat;
  const notes = mapRecords(beat.notes, plainNote);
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

/** One difference between two values of the same kind. */
interface ValueChange {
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
      const at = path === "" ? key : `${path}.${key}`;
      if (ours === undefined) changes.push({ path: at, kind: "missing", baseline: theirs });
      else if (theirs === undefined) changes.push({ path: at, kind: "extra", mine: ours });
      else collectChanges(ours, theirs, at, changes);
    }
  } else {
    changes.push({ path, kind: "value", mine, baseline });
  }
}

/** The path without its indexes, `tracks[].bars[].clef`: the same for every bar. */
export const aggregateKey = (path: string): string => path.replaceAll(/\[\d+\]/g, "[]");

/** The indexes on the path, in order. */
const pathIndices = (path: string): readonly number[] =>
  Array.from(path.matchAll(/\[(\d+)\]/g), ([, index]) => Number(index));
