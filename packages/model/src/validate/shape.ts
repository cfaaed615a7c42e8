import { isIntegerInRange, isNumberInRange, isRecord } from "../plain-values.ts";
import { SONG_TEXTS } from "../records/song.ts";
import { NOTE_VALUES } from "../time/ticks.ts";

/** A field of a value from outside that is not what a song has there. */
interface ShapeIssue {
  readonly code: "invalid-field";
  /** The path from the song: `tracks[0].bars[2].voices[0].beats[1].duration`. */
  readonly params: { readonly field: string };
}

/** Reports the field at a path. */
type Report = (path: string) => void;

const isText = (value: unknown): boolean => typeof value === "string";
const isTextOrAbsent = (value: unknown): boolean => value === undefined || isText(value);

/**
 * Whether a value from outside has the bones of a song: records and lists where every later step expects
 * them, and the right kind of value in the fields that are read without further tests. Takes any value.
 */
export function shapeIssues(value: unknown): ShapeIssue[] {
  const issues: ShapeIssue[] = [];
  const report: Report = (field) => issues.push({ code: "invalid-field", params: { field } });

  if (!isRecord(value)) {
    report("song");
    return issues;
  }
  if (!isText(value.title)) report("title");
  for (const field of SONG_TEXTS) if (!isTextOrAbsent(value[field])) report(field);
  if (!Number.isFinite(value.tempoBpm)) report("tempoBpm");
  checkList(value.masterBars, "masterBars", checkMasterBar, report);
  checkList(value.tracks, "tracks", checkTrack, report);
  return issues;
}

function checkList(
  value: unknown,
  path: string,
  checkEntry: (entry: unknown, path: string, report: Report) => void,
  report: Report,
): void {
  if (!Array.isArray(value)) report(path);
  else {
    value.forEach((entry, index) => {
      checkEntry(entry, `${path}[${index}]`, report);
    });
  }
}

function checkMasterBar(value: unknown, path: string, report: Report): void {
  if (!isRecord(value)) {
    report(path);
    return;
  }
  const { section, repeatEnd } = value;
  if (section !== undefined && !(isRecord(section) && isText(section.text))) report(`${path}.section`);
  if (repeatEnd === undefined) return;
  if (!isRecord(repeatEnd)) report(`${path}.repeatEnd`);
  else if (!isIntegerInRange(repeatEnd.count, 1, 100)) report(`${path}.repeatEnd.count`);
}

function checkTrack(value: unknown, path: string, report: Report): void {
  if (!isRecord(value)) {
    report(path);
    return;
  }
  const { tuning } = value;
  if (!isText(value.name)) report(`${path}.name`);
  if (!isTextOrAbsent(value.shortName)) report(`${path}.shortName`);
  if (!isIntegerInRange(value.midiProgram, 0, 127)) report(`${path}.midiProgram`);
  for (const field of ["volume", "balance"] as const) {
    if (value[field] !== undefined && !isNumberInRange(value[field], 0, 16)) report(`${path}.${field}`);
  }
  const isTuning = Array.isArray(tuning) && tuning.every((pitch) => isIntegerInRange(pitch, 0, 127));
  if (tuning !== undefined && !isTuning) report(`${path}.tuning`);
  checkList(value.bars, `${path}.bars`, checkBar, report);
}

function checkBar(value: unknown, path: string, report: Report): void {
  if (!isRecord(value) || !Array.isArray(value.voices)) {
    report(path);
    return;
  }
  checkList(value.voices, `${path}.voices`, checkVoice, report);
}

function checkVoice(value: unknown, path: string, report: Report): void {
  if (!isRecord(value) || !Array.isArray(value.beats)) {
    report(path);
    return;
  }
  checkList(value.beats, `${path}.beats`, checkBeat, report);
}

function checkBeat(value: unknown, path: string, report: Report): void {
  if (!isRecord(value)) {
    report(path);
    return;
  }
  const { lyrics, chord } = value;
  if (!(NOTE_VALUES as readonly unknown[]).includes(value.duration)) report(`${path}.duration`);
  if (!Array.isArray(value.notes)) report(`${path}.notes`);
  if (!isTextOrAbsent(value.text)) report(`${path}.text`);
  if (lyrics !== undefined && !(Array.isArray(lyrics) && lyrics.every(isText))) report(`${path}.lyrics`);
  if (chord !== undefined && !(isRecord(chord) && isText(chord.name))) report(`${path}.chord`);
}
