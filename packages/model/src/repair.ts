import { mapGraceStepNotes } from "./edit/grace-steps.ts";
import { normalizeSystemBreaks } from "./edit/system-breaks.ts";
import { invalidateBeamDirection, mapBeats, mapList, mapRecords } from "./edit/update.ts";
import { noteIdentityKey } from "./pitch.ts";
import type { BarModel } from "./records/bar.ts";
import type { BeatModel, Whammy } from "./records/beat.ts";
import type { GraceNoteModel, NoteModel } from "./records/note.ts";
import type { SongModel } from "./records/song.ts";
import type { TrackModel } from "./records/track.ts";
import { isStringsTrack } from "./tracks.ts";
import { withSoundFields } from "./validate/fields.ts";
import { type ValidationIssue, validationErrors } from "./validate/issues.ts";
import { BEND_RANGE, CURVE_END, WHAMMY_RANGE } from "./validate/notes.ts";
import { validateSong } from "./validate/song.ts";
import { clamp, compact, isIntegerInRange, isRecord, isSameList, remember } from "./values.ts";

/**
 * The one gate for songs from outside and on their way to a file. Takes any value and never throws; the
 * same song always gives the same result, without repeating the work.
 */
export const repairAndValidate = (song: SongModel): CheckedSong =>
  isRecord(song) ? checkOnce(song) : check(song);

/** Does the most of that in advance, a track at a time, for a page that can't stand still for all of it. */
export function* checkInSteps(song: SongModel): Generator<void, void> {
  for (const track of song.tracks) {
    const solo = { ...song, tracks: [track] };
    repairSong(solo);
    yield;
    check(solo);
    yield;
  }
}

/** What a song is worth after repair. It is sound exactly when there are no errors. */
interface CheckedSong extends RepairedSong {
  readonly issues: readonly ValidationIssue[];
  readonly errors: readonly ValidationIssue[];
}

interface RepairedSong {
  readonly song: SongModel;
  readonly repairs: readonly Repair[];
}

const checkOnce = remember(check);

function check(song: SongModel): CheckedSong {
  let failure: unknown;
  const repaired = repairSong(song, (error) => {
    failure = error;
  });
  const issues = validateSong(repaired.song);
  const errors = validationErrors(issues);
  if (failure && errors.length === 0) console.error("[song] a sound song could not be repaired:", failure);
  return { ...repaired, issues, errors };
}

/**
 * Corrects the damage that has an obvious safe correction and leaves the rest to validation. The same
 * song when there is none, or when it is too broken to walk: then `onFailure` hears of that.
 */
export function repairSong(song: SongModel, onFailure?: (error: unknown) => void): RepairedSong {
  try {
    return repairSongUnchecked(song);
  } catch (error) {
    onFailure?.(error);
    return { song, repairs: [] };
  }
}

function repairSongUnchecked(stored: SongModel): RepairedSong {
  const log = new RepairLog();
  const { song, mended } = withSoundFields(stored);
  log.add("fields", mended);
  const barCount = song.masterBars.length;
  const withTracks = mapList(song, "tracks", (track) => repairTrack(track, barCount, log));
  return { song: repairLayoutFields(withTracks, barCount, log), repairs: log.toArray() };
}

/** How often a kind of damage was repaired. */
export interface Repair {
  readonly kind: RepairKind;
  readonly count: number;
}

type RepairKind =
  | "fields"
  | "systems-layout"
  | "system-breaks"
  | "string-out-of-range"
  | "duplicate-notes"
  | "bend-points"
  | "whammy-points"
  | "sustain-pedals";

/** Counts repairs by kind. */
class RepairLog {
  readonly #counts = new Map<RepairKind, number>();

  add(kind: RepairKind, count = 1): void {
    if (count > 0) this.#counts.set(kind, (this.#counts.get(kind) ?? 0) + count);
  }

  /** In the order in which the kinds first came. */
  toArray(): readonly Repair[] {
    return Array.from(this.#counts, ([kind, count]) => ({ kind, count }));
  }
}

function repairTrack(track: TrackModel, barCount: number, log: RepairLog): TrackModel {
  const withLayout = repairLayoutFields(track, barCount, log);
  const { repaired, repairs } = repairBars(withLayout);
  for (const { kind, count } of repairs) log.add(kind, count);
  return repaired;
}

/** Most edits leave all tracks but one as they were. */
const repairBars = remember((track: TrackModel) => {
  const log = new RepairLog();
  const stringCount = isStringsTrack(track) ? track.tuning?.length : undefined;
  const withBeats = mapList(track, "bars", (bar) =>
    mapBeats(bar, (beat) => repairBeat(beat, stringCount, log)),
  );
  return { repaired: repairSustainSequence(withBeats, log), repairs: log.toArray() };
});

/** Drops the sustain marks that press a pedal already down or lift one already up. */
function repairSustainSequence(track: TrackModel, log: RepairLog): TrackModel {
  let isDown = false;
  return mapList(track, "bars", (bar) => {
    const marks = bar.sustainPedals;
    const kept = marks?.filter(({ type }) => {
      if ((type === "down") === isDown) {
        log.add("sustain-pedals");
        return false;
      }
      isDown = !isDown;
      return true;
    });
    if (!kept || kept.length === marks?.length) return bar;
    return compact<BarModel>({ ...bar, sustainPedals: kept.length > 0 ? kept : undefined });
  });
}

/** Drops what points outside the song from the layout fields of the song or a track. */
function repairLayoutFields<Fields extends SongModel | TrackModel>(
  record: Fields,
  barCount: number,
  log: RepairLog,
): Fields {
  const { defaultSystemsLayout, systemBreaks, systemsLayout } = record;
  const repaired: { -readonly [Key in keyof Layout]: Layout[Key] | undefined } = {};

  const counts = systemsLayout?.filter((count) => isIntegerInRange(count, 1));
  if (counts && counts.length < systemsLayout!.length) {
    repaired.systemsLayout = counts.length > 0 ? counts : undefined;
    log.add("systems-layout");
  }
  if (defaultSystemsLayout !== undefined && !isIntegerInRange(defaultSystemsLayout, 1)) {
    repaired.defaultSystemsLayout = undefined;
    log.add("systems-layout");
  }
  const breaks = systemBreaks && normalizeSystemBreaks(systemBreaks, barCount);
  if (systemBreaks?.length && !isSameList(breaks, systemBreaks)) {
    repaired.systemBreaks = breaks;
    log.add("system-breaks");
  }
  return Object.keys(repaired).length > 0 ? (compact<Layout>({ ...record, ...repaired }) as Fields) : record;
}

type Layout = Pick<SongModel, "defaultSystemsLayout" | "systemBreaks" | "systemsLayout">;

/**
 * Removes notes from strings that the track does not have, which may leave a rest, and all but the first on one string, key
 * or drum, and corrects bends and whammies. Without a string count the strings are left alone.
 */
function repairBeat(beat: BeatModel, stringCount: number | undefined, log: RepairLog): BeatModel {
  const repairNotes = <Note extends NoteModel | GraceNoteModel>(notes: readonly Note[]): readonly Note[] =>
    mapRecords(withoutOutsiders(notes, stringCount, log), (note) => repairBend(note, log));

  const notes = withoutDoubles(repairNotes(beat.notes), log);
  const grace = beat.grace && mapGraceStepNotes(beat.grace, repairNotes);
  const whammy = beat.whammy && repairWhammy(beat.whammy, log);
  if (notes === beat.notes && grace === beat.grace && whammy === beat.whammy) return beat;

  const isSilenced = notes.length === 0 && beat.notes.length > 0;
  const repaired = compact<BeatModel>({ ...beat, notes, grace, whammy, ...(isSilenced && { isRest: true }) });
  return invalidateBeamDirection(beat, repaired);
}

function withoutOutsiders<Note extends NoteModel | GraceNoteModel>(
  notes: readonly Note[],
  stringCount: number | undefined,
  log: RepairLog,
): readonly Note[] {
  if (stringCount === undefined) return notes;
  const kept = notes.filter((note) => !("string" in note) || isIntegerInRange(note.string, 1, stringCount));
  for (let removed = kept.length; removed < notes.length; removed += 1) log.add("string-out-of-range");
  return kept.length < notes.length ? kept : notes;
}

function withoutDoubles(notes: readonly NoteModel[], log: RepairLog): readonly NoteModel[] {
  if (notes.length < 2) return notes;
  const keys = notes.map(noteIdentityKey);
  const kept = notes.filter((_, index) => keys.indexOf(keys[index]!) === index);
  log.add("duplicate-notes", notes.length - kept.length);
  return kept.length < notes.length ? kept : notes;
}

function repairBend<Note extends NoteModel | GraceNoteModel>(note: Note, log: RepairLog): Note {
  const { bend } = note;
  if (!bend) return note;
  const points = repairCurve(bend.points, "quarterTones", BEND_RANGE);
  if (points === bend.points) return note;
  log.add("bend-points");
  return { ...note, bend: { ...bend, points } };
}

/** Undefined when the whammy has no points. */
function repairWhammy(whammy: Whammy, log: RepairLog): Whammy | undefined {
  const points = repairCurve(whammy.points, "value", WHAMMY_RANGE);
  if (points === whammy.points && points.length > 0) return whammy;
  log.add("whammy-points");
  return points.length > 0 ? { ...whammy, points } : undefined;
}

/**
 * The points of a bend or whammy with every offset on the beat and none before the one it follows, and
 * with every value in range. The same list when that was so.
 */
function repairCurve<Key extends string, Point extends { readonly offset: number } & Record<Key, number>>(
  points: readonly Point[],
  valueKey: Key,
  [low, high]: readonly [number, number],
): readonly Point[] {
  let floor = 0;
  return mapRecords(points, (point) => {
    floor = Math.max(floor, clampFinite(point.offset, 0, CURVE_END));
    const value = clampFinite(point[valueKey], low, high);
    if (point.offset === floor && point[valueKey] === value) return point;
    return { ...point, offset: floor, [valueKey]: value };
  });
}

/** A number within the bounds; the lower bound in the place of what is no finite number. */
const clampFinite = (value: number, low: number, high: number): number =>
  Number.isFinite(value) ? clamp(value, low, high) : low;
