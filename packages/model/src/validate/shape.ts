import type { BarModel, SoundChange, SustainPedal, VoiceModel } from "../records/bar.ts";
import type {
  Barre,
  BeatModel,
  Chord,
  GraceModel,
  GraceStepModel,
  Strum,
  Tuplet,
  Whammy,
  WhammyPoint,
} from "../records/beat.ts";
import type {
  BeamingRule,
  Fermata,
  KeySignature,
  MasterBarModel,
  RepeatEnd,
  Section,
  TempoChange,
} from "../records/master-bar.ts";
import type {
  Bend,
  BendPoint,
  Fingering,
  Harmonic,
  Slide,
  StringGraceNoteModel,
  StringNoteModel,
  Trill,
} from "../records/note.ts";
import { type PageText, SONG_TEXTS, type SongModel } from "../records/song.ts";
import type { PercussionArticulation, TrackModel } from "../records/track.ts";
import { NOTE_VALUES } from "../time/ticks.ts";
import { COUNT_LIMIT, isCount, isIntegerInRange, isNumberInRange, isRecord } from "../values.ts";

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

/*
 * What the shape checks leave open: the smaller records and lists of a song, and the numbers that later
 * steps count up to. A file may hold anything there, so this is one table of what belongs where, with every
 * field of every record. It is as mild as safety allows: unknown fields and words and odd numbers pass.
 */

/** Gives the paths of what is wrong, from the value on; the empty path is the value itself. */
type Check = (value: unknown) => readonly string[];

const SOUND: readonly string[] = [];
const WRONG: readonly string[] = [""];

const where =
  (isSound: (value: unknown) => boolean): Check =>
  (value) =>
    isSound(value) ? SOUND : WRONG;

const isPlain = (value: unknown): boolean => typeof value !== "object" || value === null;

/** Neither record nor list. Whether a word or number means something there is for validation. */
const plain = where(isPlain);
const text = where((value) => typeof value === "string");
/** A number that did not exist when it was written came out as null. */
const number = where((value) => value === null || Number.isFinite(value));
/** Any plain value, unless saving would turn it into its opposite: an endless number is written as null. */
const flag = where((value) => isPlain(value) && (typeof value !== "number" || Number.isFinite(value)));
const offset = where((value) => isCount(value, -COUNT_LIMIT));
const displayScale = where((value) => value === null || isNumberInRange(value, -COUNT_LIMIT, COUNT_LIMIT));

/** Deep enough for whatever a later version may add; writing goes down a few thousand steps before it fails. */
const MAX_DEPTH = 100;

const isWithinDepth = (value: unknown, depth: number): boolean =>
  isPlain(value) ||
  (depth > 0 && Object.values(value as object).every((child) => isWithinDepth(child, depth - 1)));

/** Fields that this version does not know, or judges elsewhere: they must only be fit to be saved again. */
const anything = where((value) => isWithinDepth(value, MAX_DEPTH));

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

const plainList = listOf(plain);

/** A record with these fields among others. Fields may be absent unless they are required. */
function record<Fields>(
  fields: { readonly [Name in keyof Required<Fields>]: Check },
  required: readonly (keyof Fields & string)[] = [],
): Check {
  const checks = new Map<string, Check>(Object.entries(fields));
  return (value) => {
    if (!isRecord(value)) return WRONG;
    const found = required.filter((key) => value[key] === undefined).map((key) => `.${key}`);
    for (const key of Object.keys(value)) {
      const field = value[key];
      const wrong = field === undefined ? SOUND : (checks.get(key) ?? anything)(field);
      for (const path of wrong) found.push(`.${key}${path}`);
    }
    return found.length > 0 ? found : SOUND;
  };
}

/** The same check for several fields. */
const each = <Name extends string>(check: Check, ...names: readonly Name[]): Record<Name, Check> =>
  Object.fromEntries(names.map((name) => [name, check])) as Record<Name, Check>;

/** Notes that are no records are reported as notes, with their place in the score. */
const ifRecord =
  (check: Check): Check =>
  (value) =>
    isRecord(value) ? check(value) : SOUND;

const keySignature = record<KeySignature>({ accidentals: offset, mode: plain }, ["accidentals"]);
/** Reported as a whole. */
const timeSignature: Check = (value) =>
  isRecord(value) && isCount(value.numerator, 1) && isCount(value.denominator, 1) ? anything(value) : WRONG;

const chord = record<Chord>({
  name: text,
  firstFret: plain,
  strings: plainList,
  barreFrets: listOf(number),
  ...each(flag, "showName", "showDiagram", "showFingering"),
});

const slide = record<Slide>(each(plain, "out", "in"));
const bend = record<Bend>(
  { type: plain, points: listOf(record<BendPoint>(each(plain, "offset", "quarterTones"))) },
  ["points"],
);
const place = each(plain, "string", "fret", "octave", "tone", "articulation");

const note = ifRecord(
  record<StringNoteModel>({
    ...place,
    ...each(flag, "tiedToPrevious", "hammerPullToNext", "isTapping", "showStringNumber"),
    ...each(flag, "isDead", "isGhost", "isPalmMute", "isLetRing", "isStaccato"),
    ...each(plain, "vibrato", "accidental", "accent", "ornament"),
    slide,
    harmonic: record<Harmonic>({ type: plain, artificialKey: number }),
    trill: record<Trill>({ fret: number, speed: plain }),
    bend,
    fingering: record<Fingering>(each(plain, "left", "right")),
  }),
);

const graceNotes = listOf(
  ifRecord(
    record<StringGraceNoteModel>({ ...place, ...each(flag, "hammerPullToNext", "isDead"), slide, bend }),
  ),
);
const graceStep = record<GraceStepModel>({ notes: graceNotes, computedBeamDirection: plain }, ["notes"]);
const grace = record<GraceModel>(
  {
    ...each(plain, "type", "duration", "computedBeamDirection"),
    notes: graceNotes,
    run: listOf(graceStep),
  },
  ["notes"],
);

const beat = record<BeatModel>({
  ...each(plain, "duration", "dots", "dynamics", "text", "pickStroke", "tremoloPicking", "fade"),
  ...each(plain, "crescendo", "wah", "golpe", "rasgueado", "ottava"),
  ...each(plain, "beamDirection", "computedBeamDirection", "beamingMode"),
  ...each(flag, "isRest", "slap", "pop", "tap", "slashed", "deadSlapped", "showTimer", "invertBeamDirection"),
  notes: listOf(note),
  tuplet: record<Tuplet>(each(plain, "numerator", "denominator")),
  chord,
  lyrics: listOf(text),
  strum: record<Strum>(each(plain, "direction", "speed")),
  barre: record<Barre>({ fret: offset, shape: plain }),
  whammy: record<Whammy>(
    { type: plain, points: listOf(record<WhammyPoint>(each(plain, "offset", "value"))) },
    ["points"],
  ),
  timer: number,
  grace,
});

const bar = record<BarModel>({
  voices: listOf(record<VoiceModel>({ beats: listOf(beat) })),
  ...each(plain, "simileMark", "clef", "clefOttava", "barNumberDisplay"),
  displayScale,
  sustainPedals: listOf(record<SustainPedal>(each(plain, "position", "type"))),
  keySignature,
  soundChanges: listOf(
    record<SoundChange>({ ...each(number, "position", "midiProgram", "midiBank"), label: text }),
  ),
});

const articulation = record<PercussionArticulation>({
  ...each(plain, "id", "outputMidiNumber"),
  ...each(text, "elementType", "noteHeadDefault", "noteHeadHalf", "noteHeadWhole"),
  ...each(text, "techniqueSymbol", "techniqueSymbolPlacement"),
  staffLine: where((value) => isPlain(value) && (!Number.isInteger(value) || isCount(value, -COUNT_LIMIT))),
});

const track = record<TrackModel>({
  ...each(text, "name", "shortName", "tuningName"),
  ...each(plain, "midiProgram", "color", "capo", "standardNotationLineCount", "defaultSystemsLayout"),
  ...each(number, "midiBank", "volume", "balance"),
  ...each(flag, "isPercussion", "staffOfPrevious", "autoLetRing", "isMute", "isSolo"),
  ...each(flag, "showTablature", "showStandardNotation", "showSlash", "showNumbered"),
  ...each(flag, "isVisibleOnMultiTrack"),
  ...each(offset, "displayTransposition", "transposition"),
  ...each(plainList, "systemsLayout", "systemBreaks"),
  tuning: where((value) => Array.isArray(value) && value.length <= COUNT_LIMIT),
  percussionArticulations: listOf(articulation),
  chords: listOf(chord),
  pedalboard: anything,
  bars: listOf(bar),
});

const masterBar = record<MasterBarModel>({
  timeSignature,
  keySignature,
  ...each(flag, "timeSignatureCommon", "repeatStart", "isDoubleBar", "isFreeTime", "isAnacrusis"),
  ...each(plain, "tripletFeel", "barLineLeft", "barLineRight"),
  repeatEnd: record<RepeatEnd>({ count: plain }),
  alternateEndings: listOf(number),
  section: record<Section>({ text, marker: text }),
  tempoChanges: listOf(
    record<TempoChange>({ ...each(plain, "position", "bpm"), isLinear: flag, label: text }),
  ),
  directions: listOf(text),
  fermata: listOf(record<Fermata>(each(plain, "offset", "type", "length"))),
  beamingRule: record<BeamingRule>({ duration: plain, groups: listOf(number) }, ["groups"]),
  displayScale,
});

const song = record<SongModel>({
  ...each(text, "title", "subtitle", "artist", "album", "words", "music", "copyright", "notices"),
  ...each(text, "instructions", "tab", "tempoLabel"),
  ...each(plain, "tempoBpm", "defaultSystemsLayout", "barNumberDisplay", "bracketExtendMode"),
  ...each(plain, "singleTrackTrackNamePolicy", "multiTrackTrackNamePolicy"),
  ...each(plain, "firstSystemTrackNameMode", "otherSystemsTrackNameMode"),
  ...each(plain, "firstSystemTrackNameOrientation", "otherSystemsTrackNameOrientation"),
  ...each(flag, "chordDiagramsOnTop", "chordDiagramsInScore", "displayTuning", "hideDynamics"),
  ...each(flag, "useSystemSignSeparator", "extendBarLines", "hideUselessRests", "hideTupletBracket"),
  ...each(flag, "multiTrackMultiBarRest"),
  ...each(plainList, "systemsLayout", "systemBreaks"),
  perTrackMultiBarRest: listOf(number),
  pageTexts: listOf(
    record<PageText>({ ...each(plain, "slot", "element", "align"), template: text, hidden: flag }),
  ),
  pedalboards: anything,
  masterBars: listOf(masterBar),
  tracks: listOf(track),
});

/**
 * The paths of the fields in which a song whose shape is sound holds something that later steps cannot
 * walk: a record or list of another kind, or a number that nothing could count up to.
 */
export const detailIssues = (value: unknown): readonly string[] => song(value).map((path) => path.slice(1));
