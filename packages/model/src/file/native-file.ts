import type { ValidationIssue } from "../issue.ts";
import { isIntegerInRange } from "../plain-values.ts";
import type { SongModel } from "../records/song.ts";
import type { Repair } from "../repair/repair-log.ts";
import { repairAndValidate } from "../repair/song.ts";
import { formatIssueForLog } from "../validate/issue-log.ts";
import { type DocumentView, parseDocumentView } from "./document-view.ts";
import { MIGRATIONS } from "./migrations.ts";
import { normalizeTrillUnits } from "./trills.ts";

const FORMAT = "quavrelle";
const FORMAT_VERSION = 2;

/** The whole ".quavrelle" file, its keys in this order. */
export interface SongFile {
  readonly format: typeof FORMAT;
  readonly formatVersion: number;
  /** ISO 8601 in UTC. */
  readonly savedAt: string;
  /** The program that wrote the file. */
  readonly appVersion: string;
  readonly model: SongModel;
  readonly view?: DocumentView;
}

/** What a file held. */
export interface OpenedSong {
  readonly song: SongModel;
  readonly warnings: readonly ValidationIssue[];
  readonly repairs: readonly Repair[];
  readonly view: DocumentView;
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

/** The text of a file with the song. Only a song without errors can be opened again: see `repairAndValidate`. */
export function serializeSong(
  song: SongModel,
  { savedAt, appVersion, view }: { savedAt: Date; appVersion: string; view?: DocumentView },
): string {
  const file: SongFile = {
    format: FORMAT,
    formatVersion: FORMAT_VERSION,
    savedAt: savedAt.toISOString(),
    appVersion,
    model: song,
    ...(view && { view }),
  };
  return JSON.stringify(file, null, 2);
}

/**
 * Reads a file's text, lifts older formats, repairs and checks the song. Throws an error that says what is
 * wrong with the file, `NewerFormatVersionError` when only a later program can read it.
 */
export function deserializeSong(text: string): OpenedSong {
  const file = parseFile(text);
  const { song, repairs, issues, errors } = repairAndValidate(migrated(file.model, file.formatVersion));
  if (errors.length > 0) {
    throw new Error(
      `file contents failed validation: ${errors.slice(0, 3).map(formatIssueForLog).join(" / ")}`,
    );
  }
  return {
    song: normalizeTrillUnits(song).song,
    warnings: issues.filter((issue) => issue.severity === "warning"),
    repairs,
    view: parseDocumentView(file.view),
  };
}

/** The file when its envelope is sound. Its model may still be anything but absent. */
function parseFile(text: string): { formatVersion: number; model: unknown; view?: unknown } {
  const file = parseJson(text);
  if (typeof file !== "object" || file === null) {
    throw new Error("not a Quavrelle file (root is not a JSON object)");
  }
  const { format, formatVersion, model, view } = file as Readonly<Record<string, unknown>>;
  if (format !== FORMAT) throw new Error("not a Quavrelle file (format mismatch)");
  if (!isIntegerInRange(formatVersion, 1)) {
    throw new Error(`invalid formatVersion: ${asText(formatVersion)}`);
  }
  if (formatVersion > FORMAT_VERSION) throw new NewerFormatVersionError(formatVersion);
  if (model === undefined || model === null) throw new Error("file has no model");
  return { formatVersion, model, view };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`not valid JSON: ${(error as Error).message}`, { cause: error });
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
