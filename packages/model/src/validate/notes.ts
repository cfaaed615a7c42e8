/*
 * Judges one beat of a track, with its notes, grace notes, chord and curves, and adds what it
 * finds to the issue list it is given. validateBeat tests the beat's own fields and hands the
 * larger parts to a function for each. Notes and grace notes alike pass through validateForm,
 * which settles the form first, because the ranges and the banned effects depend on it. Rules,
 * location and list travel down through the calls, so no state is kept between beats. The two
 * curve tests are exported with their limits and report nothing themselves.
 */
import type { BeatAddress } from "../addresses.ts";
import { graceDurationFor, graceStepCount } from "../edit/grace-steps.ts";
import type { BeatModel, Chord, GraceModel, Whammy } from "../records/beat.ts";
import { type Bend, type GraceNoteModel, MAX_FRET, midiNumberOf, type NoteModel } from "../records/note.ts";
import type { TrackKind } from "../records/track.ts";
import { NOTE_VALUES } from "../time/ticks.ts";
import { isCount, isIntegerInRange, isNumberInRange, isRecord } from "../values.ts";
import { type IssueList, type IssueLocation, shown } from "./issues.ts";

/**
 * The beat's lists must already be lists: notes.length and lyrics.some are used without a test,
 * while numbers and single notes may still hold anything. An issue does not stop the checks, so
 * one beat can give several.
 */
export function validateBeat(
  beat: BeatModel,
  rules: NoteRules,
  location: BeatAddress,
  issues: IssueList,
): void {
  const { chord, dots, grace, lyrics, notes, tuplet, whammy } = beat;
  if (beat.isRest && notes.length > 0) issues.error("rest-with-notes", undefined, location);
  if (!beat.isRest && notes.length === 0) issues.error("empty-beat", undefined, location);
  if (dots !== undefined && !isIntegerInRange(dots, 0, MAX_DOTS)) {
    issues.error("invalid-dots", { dots: shown(dots), max: MAX_DOTS }, location);
  }
  if (tuplet && !(isCount(tuplet.numerator, 2) && isCount(tuplet.denominator, 2))) {
    const ratio = { numerator: shown(tuplet.numerator), denominator: shown(tuplet.denominator) };
    issues.error("invalid-tuplet", ratio, location);
  }
  if (whammy) validateWhammy(whammy, location, issues);
  // An empty list is reported as well as one of empty strings, since some finds nothing in either;
  // one line with text is enough to pass.
  if (lyrics && !lyrics.some((line) => line !== "")) issues.error("empty-lyrics", undefined, location);
  if (chord) validateChord(chord, location, issues);
  if (grace) validateGrace(grace, rules, location, issues);
  validateNotes(notes, rules, location, issues);
}

const MAX_DOTS = 2;

function validateWhammy(whammy: Whammy, location: BeatAddress, issues: IssueList): void {
  if (whammy.points.length === 0) issues.error("empty-whammy", undefined, location);
  // This test is true of an empty list, so a whammy without points gets the issue above and not
  // this one too.
  if (!isWhammyCurve(whammy)) {
    const [min, max] = WHAMMY_RANGE;
    issues.error("invalid-whammy-points", { maxOffset: CURVE_END, min, max }, location);
  }
}

function validateChord(chord: Chord, location: BeatAddress, issues: IssueList): void {
  const { barreFrets, firstFret, strings } = chord;
  if (firstFret !== undefined && !isCount(firstFret, 1)) {
    issues.error("invalid-chord-first-fret", { fret: shown(firstFret) }, location);
  }
  // The first bad fret stands for all: in [0, 41, 42] the index is 1 and the issue names 41. The
  // fallback of -1 treats a chord without strings like one in which nothing bad was found.
  const badFret = strings?.findIndex((fret) => !isIntegerInRange(fret, -1, MAX_FRET)) ?? -1;
  if (badFret >= 0) issues.error("invalid-chord-fret", { fret: shown(strings?.[badFret]) }, location);

  const flags: readonly unknown[] = [chord.showName, chord.showDiagram, chord.showFingering];
  // A chord must leave these out: a first fret of 1, an empty list, a flag that is true. They
  // share one issue however many are there, and a flag of false passes.
  if (firstFret === 1 || strings?.length === 0 || barreFrets?.length === 0 || flags.includes(true)) {
    issues.error("non-canonical-chord", undefined, location);
  }
}

function validateGrace(grace: GraceModel, rules: NoteRules, beat: BeatAddress, issues: IssueList): void {
  const { duration, notes, run } = grace;
  // Grace notes share the address of their beat, so this mark is what tells their issues from
  // those of the beat's own notes.
  const location = { ...beat, inGrace: true } as const;
  if (notes.length === 0) issues.error("empty-grace", undefined, location);
  if (!NOTE_VALUES.includes(duration)) {
    issues.error("invalid-grace-duration", { duration: shown(duration) }, location);
  }
  const count = graceStepCount(grace);
  // The count takes in the grace itself: with one step in the run it is 2, and the duration must
  // be the one that graceDurationFor gives for 2. Without a run this comparison is skipped.
  if (run && (run.length === 0 || graceDurationFor(count) !== duration)) {
    issues.error("grace-run-mismatch", { count, duration: shown(duration) }, location);
  }
  for (const step of [grace, ...(run ?? [])]) {
    for (const note of step.notes) validateGraceNote(note, rules, location, issues);
  }
}

/** All notes of a beat, and that no two of them are the same. */
function validateNotes(
  notes: readonly NoteModel[],
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): void {
  if (notes.length === 1) {
    validateNote(notes[0]!, rules, location, issues);
    return;
  }
  const taken: { [Kind in PlaceKind]?: Set<unknown> } = {};
  for (const note of notes) {
    validateNote(note, rules, location, issues);
    const kind = isRecord(note) ? placeKindOf(note) : undefined;
    if (!kind) continue;
    const value = kind === "pitch" ? midiNumberOf(note) : note[kind];
    taken[kind] ??= new Set();
    // Looked up before it is added, or a note would match itself. Three notes on string 3 give two
    // issues.
    if (taken[kind].has(value)) issues.error(`duplicate-note-${kind}`, { value: shown(value) }, location);
    taken[kind].add(value);
  }
}

/** What only one note of a beat may have. */
type PlaceKind = "string" | "pitch" | "articulation";

function placeKindOf(note: NoteModel): PlaceKind | undefined {
  if (note.string !== undefined) return "string";
  if (note.octave !== undefined) return "pitch";
  return note.articulation === undefined ? undefined : "articulation";
}

function validateNote(note: NoteModel, rules: NoteRules, location: IssueLocation, issues: IssueList): void {
  const form = validateForm(note, rules, location, issues);
  // The bans depend on the form, so a note without a valid one skips them. Several banned effects
  // on one note give a single issue, and a field set to false passes.
  if (form && BANNED_EFFECTS[form].some((effect) => note[effect])) {
    issues.error(`effect-not-supported-${form}`, undefined, location);
  }
  if (!isRecord(note)) return;
  if (note.bend) validateBend(note.bend, location, issues);
  if (note.fingering && !note.fingering.left && !note.fingering.right) {
    issues.error("empty-fingering", undefined, location);
  }
}

/** Grace notes are held to the same forms, ranges and bends as notes. */
function validateGraceNote(
  note: GraceNoteModel,
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): void {
  validateForm(note, rules, location, issues);
  if (isRecord(note) && note.bend) validateBend(note.bend, location, issues);
}

/** What the notes of a track are held to. */
export interface NoteRules {
  readonly kind: TrackKind;
  readonly stringCount: number;
  /**
   * Articulations are numbered from 0: with 3 of them, 0 to 2 pass, and with none no number does.
   */
  readonly articulationCount: number;
}

type Form = "string" | "pitched" | "percussion";

/** Each form of note by the key that tells it, with the only kind of track it belongs on. */
const FORMS: readonly { key: "string" | "octave" | "articulation"; form: Form; kind: TrackKind }[] = [
  { key: "string", form: "string", kind: "strings" },
  { key: "octave", form: "pitched", kind: "pitched" },
  { key: "articulation", form: "percussion", kind: "percussion" },
];

const PITCHED_BANS = ["hammerPullToNext", "slide", "harmonic", "trill"] as const;

const BANNED_EFFECTS = {
  string: [],
  pitched: PITCHED_BANS,
  percussion: [...PITCHED_BANS, "bend", "vibrato", "fingering"],
} as const satisfies Record<Form, readonly string[]>;

/** The note's form when it has exactly one and that belongs on the track; undefined otherwise. */
function validateForm(
  note: NoteModel | GraceNoteModel,
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): Form | undefined {
  const found = isRecord(note) ? FORMS.find(({ key }) => key in note) : undefined;
  if (!found || FORMS.some((other) => other !== found && other.key in note)) {
    issues.error("note-shape-invalid", undefined, location);
    return undefined;
  }
  // Returns before the ranges, which are chosen by the track's kind and would be read from fields
  // of another form.
  if (found.kind !== rules.kind) {
    issues.error(`note-shape-mismatch-${found.form}`, undefined, location);
    return undefined;
  }
  validateRange(note, rules, location, issues);
  return found.form;
}

function validateRange(
  note: NoteModel | GraceNoteModel,
  { kind, stringCount, articulationCount }: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): void {
  if (kind === "strings") {
    if (!isIntegerInRange(note.string, 1, stringCount)) {
      issues.error("string-out-of-range", { string: shown(note.string), max: stringCount }, location);
    }
    if (!isIntegerInRange(note.fret, 0, MAX_FRET)) {
      issues.error("fret-out-of-range", { fret: shown(note.fret), max: MAX_FRET }, location);
    }
  } else if (kind === "pitched") {
    const { octave, tone } = note;
    // The MIDI number is computed once both parts are in range. Octave 10 with tone 8 passes both
    // ranges, yet its number is above 127.
    if (!isIntegerInRange(octave, 0, 10) || !isIntegerInRange(tone, 0, 11) || midiNumberOf(note) > 127) {
      issues.error("pitch-out-of-range", { octave: shown(octave), tone: shown(tone) }, location);
    }
  } else if (!isIntegerInRange(note.articulation, 0, articulationCount - 1)) {
    issues.error("articulation-out-of-range", { articulation: shown(note.articulation) }, location);
  }
}

function validateBend(bend: Bend, location: IssueLocation, issues: IssueList): void {
  if (isBendCurve(bend)) return;
  issues.error("invalid-bend-points", { maxOffset: CURVE_END, maxQuarterTones: BEND_RANGE[1] }, location);
}

/*
 * Curves over a beat: bends and whammies.
 */

/** Bends and whammies are curves over a beat: points with an offset from 0 to this. */
export const CURVE_END = 60;

/** In quarter tones. */
export const BEND_RANGE = [0, 12] as const;

export const WHAMMY_RANGE = [-32, 32] as const;

/** Also true of a bend without points. */
export const isBendCurve = ({ points }: Bend): boolean =>
  isCurve(points, ({ quarterTones }) => isNumberInRange(quarterTones, ...BEND_RANGE));

/** Also true of a whammy without points, which no song may keep. */
export const isWhammyCurve = ({ points }: Whammy): boolean =>
  isCurve(points, ({ value }) => isNumberInRange(value, ...WHAMMY_RANGE));

/** Whether every point lies on the beat, none before the one it follows, with a value in range. */
function isCurve<Point extends { readonly offset: number }>(
  points: readonly Point[],
  isInRange: (point: Point) => boolean,
): boolean {
  // The lowest offset the next point may have. Offsets 0, 30, 30 pass, while 0, 30, 20 fail at the
  // third, where the floor is 30.
  let floor = 0;
  return points.every((point) => {
    const isNext = isNumberInRange(point.offset, floor, CURVE_END) && isInRange(point);
    floor = point.offset;
    return isNext;
  });
}
