import { mapBeats, mapList } from "../edit/update.ts";
import { stringTuningOf } from "../pitch.ts";
import type { NoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { SoundId, TrackModel } from "../records/track.ts";
import { type Repair, repairAndValidate } from "../repair.ts";
import { instrumentKindOf, isStringInstrument, soundOf } from "../sounds.ts";
import { formatIssueForLog, type ValidationIssue } from "../validate/issues.ts";
import { isIntegerInRange, isRecord } from "../values.ts";

const FORMAT = "quavrelle";

const FORMAT_VERSION = 2;

/** The whole ".quavrelle" file, its keys in this order. */
interface SongFile {
  readonly format: typeof FORMAT;
  readonly formatVersion: number;
  /** ISO 8601 in UTC. */
  readonly savedAt: string;
  /** The program that wrote the file. */
  readonly appVersion: string;
  readonly model: SongModel;
  readonly view?: DocumentView;
  /** In an autosave: when saves began that weren't over yet. The song may have grown from what they wrote. */
  readonly pendingSaves?: readonly string[];
}

/** The text of a file with the song. Only a song without errors can be opened again: see `repairAndValidate`. */
export const serializeSong = (song: SongModel, options: SerializeOptions): string =>
  JSON.stringify(fileWith(song, options), null, 2);

/**
 * The bytes of the same file without indentation: people can't read it, and it is a quarter as long. Made in steps so short
 * that whoever writes meanwhile feels none.
 */
export function* songBytesInSteps(
  song: SongModel,
  options: SerializeOptions,
): Generator<void, Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  let text = "";
  for (const piece of jsonPieces(fileWith(song, options), BAR_DEPTH)) {
    text += piece;
    if (text.length < STEP_LENGTH) continue;
    parts.push(encoder.encode(text));
    text = "";
    yield;
  }
  parts.push(encoder.encode(text));
  const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

/** In characters. */
const STEP_LENGTH = 1 << 15;

/** A bar is a piece of the text: file, model, tracks, track, bars. */
const BAR_DEPTH = 5;

/** What `JSON.stringify` gives for a value of a file, in pieces: down to that depth, each entry is one. */
function* jsonPieces(value: unknown, depth: number): Generator<string, void> {
  if (depth === 0 || typeof value !== "object" || value === null) {
    yield JSON.stringify(value ?? null);
    return;
  }
  const isList = Array.isArray(value);
  let lead = "";
  yield isList ? "[" : "{";
  for (const [key, entry] of Object.entries(value)) {
    if (entry === undefined && !isList) continue;
    yield isList ? lead : `${lead}${JSON.stringify(key)}:`;
    yield* jsonPieces(entry, depth - 1);
    lead = ",";
  }
  yield isList ? "]" : "}";
}

const fileWith = (
  song: SongModel,
  { savedAt, appVersion, view, pendingSaves = [] }: SerializeOptions,
): SongFile => ({
  format: FORMAT,
  formatVersion: FORMAT_VERSION,
  savedAt: savedAt.toISOString(),
  appVersion,
  model: song,
  ...(view && { view }),
  ...(pendingSaves.length > 0 && { pendingSaves: pendingSaves.map((time) => time.toISOString()) }),
});

interface SerializeOptions {
  readonly savedAt: Date;
  readonly appVersion: string;
  readonly view?: DocumentView;
  readonly pendingSaves?: readonly Date[];
}

/**
 * Reads a file's text, lifts older formats, repairs and checks the song. Throws `UnreadableFileError` for what is no such
 * file, `NewerFormatVersionError` when only a later program can read it, and `InvalidSongError` for its song.
 */
export function deserializeSong(text: string): OpenedSong {
  const file = parseFile(text);
  const { song, repairs, issues, errors } = repairAndValidate(migrated(file.model, file.formatVersion));
  if (errors.length > 0) throw new InvalidSongError(errors);
  return {
    song: normalizeTrillUnits(song).song,
    warnings: issues.filter((issue) => issue.severity === "warning"),
    repairs,
    view: parseDocumentView(file.view),
    savedAt: Date.parse(String(file.savedAt)),
    pendingSaves: Array.isArray(file.pendingSaves)
      ? file.pendingSaves.map((time) => Date.parse(String(time)))
      : [],
  };
}

/** What a file held. */
interface OpenedSong {
  readonly song: SongModel;
  readonly warnings: readonly ValidationIssue[];
  readonly repairs: readonly Repair[];
  readonly view: DocumentView;
  /** In milliseconds since 1970; NaN when the file doesn't say it. */
  readonly savedAt: number;
  readonly pendingSaves: readonly number[];
}

/** The text is no file of this program, or a damaged one. */
class UnreadableFileError extends Error {
  override readonly name = "UnreadableFileError";
  readonly code = "unreadable-file";
}

/** What came as a song has errors with which it could be neither drawn nor saved. */
export class InvalidSongError extends Error {
  override readonly name = "InvalidSongError";
  readonly code = "invalid-song";
  readonly issues: readonly ValidationIssue[];

  constructor(issues: readonly ValidationIssue[]) {
    super(`file contents failed validation: ${issues.slice(0, 3).map(formatIssueForLog).join(" / ")}`);
    this.issues = issues;
  }
}

/** The file was saved by a later version of the program. */
export class NewerFormatVersionError extends Error {
  override readonly name = "NewerFormatVersionError";
  readonly code = "newer-format-version";
  readonly formatVersion: number;

  constructor(formatVersion: number) {
    super(`saved by a newer Quavrelle (formatVersion ${formatVersion}); please update the app`);
    this.formatVersion = formatVersion;
  }
}

/** The file when its envelope is sound. Its model may still be anything but absent. */
function parseFile(text: string): {
  formatVersion: number;
  model: unknown;
  view?: unknown;
  savedAt?: unknown;
  pendingSaves?: unknown;
} {
  const file = parseJson(text);
  if (typeof file !== "object" || file === null) {
    throw new UnreadableFileError("not a Quavrelle file (root is not a JSON object)");
  }
  const { format, formatVersion, model, view, savedAt, pendingSaves } = file as Readonly<
    Record<string, unknown>
  >;
  if (format !== FORMAT) throw new UnreadableFileError("not a Quavrelle file (format mismatch)");
  if (!isIntegerInRange(formatVersion, 1)) {
    throw new UnreadableFileError(`invalid formatVersion: ${asText(formatVersion)}`);
  }
  if (formatVersion > FORMAT_VERSION) throw new NewerFormatVersionError(formatVersion);
  if (model === undefined || model === null) throw new UnreadableFileError("file has no model");
  return { formatVersion, model, view, savedAt, pendingSaves };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new UnreadableFileError(`not valid JSON: ${(error as Error).message}`, { cause: error });
  }
}

/** Records and lists of a file have no text of their own. */
const asText = (value: unknown): string =>
  typeof value === "object" && value !== null ? Object.prototype.toString.call(value) : String(value);

/** The model in today's format, still unchecked: the gate it goes through next takes any value. */
function migrated(model: unknown, fileVersion: number): SongModel {
  let current = model;
  for (let version = fileVersion; version < FORMAT_VERSION; version += 1) {
    const migrate = MIGRATIONS[version];
    if (!migrate) throw new Error(`no migration path from formatVersion ${version}`);
    current = migrate(current);
  }
  return current as SongModel;
}

/*
 * Older formats.
 */

/** By the version of a stored model: what lifts it to the next one. The model may be broken. */
const MIGRATIONS: Readonly<Partial<Record<number, (model: unknown) => unknown>>> = {
  1: migrateSongPedalboardToSounds,
};

/**
 * Version 1 kept one pedal chain for the whole song. Each string sound that the song uses gets it, unless
 * it has its own.
 */
function migrateSongPedalboardToSounds(model: unknown): unknown {
  if (!isRecord(model) || !("pedalboard" in model)) return model;
  const { pedalboard, ...rest } = model;
  const sounds = Array.isArray(rest.tracks) ? rest.tracks.flatMap(stringSoundOf) : [];
  const chains = (sounds.length > 0 ? sounds : ["cleanGuitar"]).map((sound) => [sound, pedalboard]);
  const own = isRecord(rest.pedalboards) ? rest.pedalboards : {};
  return { ...rest, pedalboards: { ...Object.fromEntries(chains), ...own } };
}

/** The sound of a stored track, in a list; none when it has no strings or cannot be told. */
function stringSoundOf(value: unknown): SoundId[] {
  if (!isRecord(value)) return [];
  const track = value as unknown as TrackModel;
  try {
    return isStringInstrument(instrumentKindOf(track)) ? [soundOf(track)] : [];
  } catch {
    return [];
  }
}

/**
 * Older files stored the pitch that a trill leads to in the place of its fret. Turns those into frets and
 * counts them; everything else stays the very same.
 */
export function normalizeTrillUnits(song: SongModel): { song: SongModel; converted: number } {
  let converted = 0;
  const normalizeNote = (note: NoteModel, track: TrackModel): NoteModel => {
    // A stored trill may lack its fret.
    const stored: number | null | undefined = note.trill?.fret;
    if (note.string === undefined || typeof stored !== "number" || isTrillFret(stored, note.fret))
      return note;
    const fret = stored - (stringTuningOf(track, note.string) ?? 0);
    if (!isTrillFret(fret, note.fret)) return note;
    converted += 1;
    return { ...note, trill: { ...note.trill!, fret } };
  };

  const normalized = mapList(song, "tracks", (track) =>
    track.tuning?.length
      ? mapList(track, "bars", (bar) =>
          mapBeats(bar, (beat) => mapList(beat, "notes", (note) => normalizeNote(note, track))),
        )
      : track,
  );
  return { song: normalized, converted };
}

const isTrillFret = (fret: number, noteFret: number): boolean =>
  fret >= 0 && Math.abs(fret - noteFret) <= MAX_TRILL_FRETS;

/** A trill reaches no further than this from its note. */
const MAX_TRILL_FRETS = 12;

/*
 * How a document is looked at.
 */

/** How a document is looked at. It is saved with the song but is no part of it. */
export interface DocumentView {
  readonly scoreViewMode: ScoreViewMode;
}

const SCORE_VIEW_MODES = ["single", "multi"] as const;

/** The score shows the focused track alone, or all tracks. */
export type ScoreViewMode = (typeof SCORE_VIEW_MODES)[number];

const isScoreViewMode = (value: unknown): value is ScoreViewMode =>
  (SCORE_VIEW_MODES as readonly unknown[]).includes(value);

export const DEFAULT_DOCUMENT_VIEW: DocumentView = Object.freeze({ scoreViewMode: "multi" });

/** A stored view, or the default when the value is none. */
const parseDocumentView = (value: unknown): DocumentView =>
  isRecord(value) && isScoreViewMode(value.scoreViewMode)
    ? { scoreViewMode: value.scoreViewMode }
    : DEFAULT_DOCUMENT_VIEW;
