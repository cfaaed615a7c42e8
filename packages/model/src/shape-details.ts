import { COUNT_LIMIT, isCount, isNumberInRange, isRecord } from "./plain-values.ts";

/*
 * What the shape checks leave open: the smaller records and lists of a song, and the numbers that later
 * steps count up to. A file may hold anything there, so this is one table of what belongs where. It is
 * as mild as safety allows: unknown words, odd numbers and flags pass.
 */

/** Gives the paths of what is wrong, from the value on; the empty path is the value itself. */
type Check = (value: unknown) => readonly string[];

const SOUND: readonly string[] = [];
const WRONG: readonly string[] = [""];

const where =
  (isSound: (value: unknown) => boolean): Check =>
  (value) =>
    isSound(value) ? SOUND : WRONG;

const text = where((value) => typeof value === "string");
/** A number that did not exist when it was written came out as null. */
const number = where((value) => value === null || Number.isFinite(value));

/** Any value will do, unless saving would turn it into its opposite: an endless number is written as null. */
const flag = where((value) => typeof value !== "number" || Number.isFinite(value));
const offset = where((value) => isCount(value, -COUNT_LIMIT));

function listOf(check: Check): Check {
  return (value) => {
    if (!Array.isArray(value)) return WRONG;
    let found: string[] | undefined;
    for (let index = 0; index < value.length; index += 1) {
      const wrong = check(value[index]);
      if (wrong === SOUND) continue;
      found ??= [];
      for (const path of wrong) found.push(`[${index}]${path}`);
    }
    return found ?? SOUND;
  };
}

/** A record with these fields among others. Fields may be absent unless they are required. */
function record(fields: Readonly<Record<string, Check>>, required: readonly string[] = []): Check {
  const checks = Object.entries(fields).map(([key, check]) => ({
    key,
    check,
    isRequired: required.includes(key),
  }));
  return (value) => {
    if (!isRecord(value)) return WRONG;
    let found: string[] | undefined;
    for (const { key, check, isRequired } of checks) {
      const field = value[key];
      if (field === undefined && !isRequired) continue;
      const wrong = check(field);
      if (wrong === SOUND) continue;
      found ??= [];
      for (const path of wrong) found.push(`.${key}${path}`);
    }
    return found ?? SOUND;
  };
}

/** Notes that are no records are reported as notes, with their place in the score. */
const noteWith = (fields: Readonly<Record<string, Check>>): Check => {
  const check = record(fields);
  return (value) => (isRecord(value) ? check(value) : SOUND);
};

const anyList = where(Array.isArray);
const anyRecord = record({});
const displayScale = where((value) => value === null || isNumberInRange(value, -COUNT_LIMIT, COUNT_LIMIT));
const keySignature = record({ accidentals: offset }, ["accidentals"]);
const timeSignature = where(
  (value) => isRecord(value) && isCount(value.numerator, 1) && isCount(value.denominator, 1),
);

const chord = record({ strings: anyList, barreFrets: listOf(number) });
const bend = record({ points: listOf(anyRecord) }, ["points"]);
const graceNotes = listOf(noteWith({ slide: anyRecord, bend }));

const note = noteWith({
  slide: anyRecord,
  harmonic: record({ artificialKey: number }),
  trill: record({ fret: number }),
  bend,
  fingering: anyRecord,
});

const beat = record({
  isRest: flag,
  notes: listOf(note),
  tuplet: anyRecord,
  chord,
  strum: anyRecord,
  barre: record({ fret: offset }),
  whammy: record({ points: listOf(anyRecord) }, ["points"]),
  timer: number,
  grace: record({ notes: graceNotes, run: listOf(record({ notes: graceNotes }, ["notes"])) }, ["notes"]),
});

const bar = record({
  voices: listOf(record({ beats: listOf(beat) })),
  displayScale,
  sustainPedals: listOf(anyRecord),
  keySignature,
  soundChanges: listOf(record({ position: number, midiProgram: number, midiBank: number, label: text })),
});

const articulation = record({
  elementType: text,
  staffLine: where((value) => !Number.isInteger(value) || isCount(value, -COUNT_LIMIT)),
  noteHeadDefault: text,
  noteHeadHalf: text,
  noteHeadWhole: text,
  techniqueSymbol: text,
  techniqueSymbolPlacement: text,
});

const track = record({
  isPercussion: flag,
  staffOfPrevious: flag,
  midiBank: number,
  tuning: where((value) => Array.isArray(value) && value.length <= COUNT_LIMIT),
  tuningName: text,
  percussionArticulations: listOf(articulation),
  displayTransposition: offset,
  transposition: offset,
  systemsLayout: anyList,
  systemBreaks: anyList,
  chords: listOf(chord),
  bars: listOf(bar),
});

const masterBar = record({
  timeSignature,
  keySignature,
  section: record({ marker: text }),
  alternateEndings: listOf(number),
  tempoChanges: listOf(record({ label: text })),
  directions: listOf(text),
  fermata: listOf(anyRecord),
  beamingRule: record({ groups: listOf(number) }, ["groups"]),
  displayScale,
});

const song = record({
  systemsLayout: anyList,
  systemBreaks: anyList,
  perTrackMultiBarRest: listOf(number),
  pageTexts: listOf(record({ template: text })),
  masterBars: listOf(masterBar),
  tracks: listOf(track),
});

/**
 * The paths of the fields in which a song whose shape is sound holds something that later steps cannot
 * walk: a record or list of another kind, or a number that nothing could count up to.
 */
export const detailIssues = (value: unknown): readonly string[] => song(value).map((path) => path.slice(1));
