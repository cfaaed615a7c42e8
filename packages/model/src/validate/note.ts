/*
 * Checks the notes and grace notes of a beat against the track they stand on. A note must first
 * show exactly one form, by the keys it has, and the form must fit the track; only then are its
 * ranges checked, and for ordinary notes the effects that the form can't have. Bends are checked
 * even when the form is wrong. Everything found goes to the issue list.
 */
import type { IssueLocation } from "../issue.ts";
import { isIntegerInRange, isRecord } from "../plain-values.ts";
import { type Bend, type GraceNoteModel, MAX_FRET, midiNumberOf, type NoteModel } from "../records/note.ts";
import type { TrackKind } from "../records/track.ts";
import { BEND_RANGE, CURVE_END, isBendCurve } from "./curves.ts";
import { type IssueList, shown } from "./issue-list.ts";

/** What the notes of a track are held to. */
export interface NoteRules {
  readonly kind: TrackKind;
  /**
   * Strings count from 1, so this is also the highest string number.
   */
  readonly stringCount: number;
  /**
   * Articulations count from 0, so the highest is one less than this.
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
/**
 * Each form bans more than the one before: a pitched note may still have a bend, vibrato or
 * fingering, a percussion note may not.
 */
const BANNED_EFFECTS = {
  string: [],
  pitched: PITCHED_BANS,
  percussion: [...PITCHED_BANS, "bend", "vibrato", "fingering"],
} as const satisfies Record<Form, readonly string[]>;

/** All notes of a beat, and that no two of them are the same. */
export function validateNotes(
  notes: readonly NoteModel[],
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): void {
  // A single note has no other to clash with, so no sets are made.
  if (notes.length === 1) {
    validateNote(notes[0]!, rules, location, issues);
    return;
  }
  // One set for each kind of place, so string 3 and articulation 3 don't clash.
  const taken: { [Kind in PlaceKind]?: Set<unknown> } = {};
  for (const note of notes) {
    validateNote(note, rules, location, issues);
    const kind = isRecord(note) ? placeKindOf(note) : undefined;
    if (!kind) continue;
    // Octave and tone tell a pitch only together, so they are compared as one MIDI number. Strings
    // are compared without the fret: two frets on one string clash.
    const value = kind === "pitch" ? midiNumberOf(note) : note[kind];
    taken[kind] ??= new Set();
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
  // An effect set to false doesn't count, and several banned ones give one issue.
  if (form && BANNED_EFFECTS[form].some((effect) => note[effect])) {
    issues.error(`effect-not-supported-${form}`, undefined, location);
  }
  // `validateForm` has already reported such a value, and reading `bend` from null would throw.
  if (!isRecord(note)) return;
  if (note.bend) validateBend(note.bend, location, issues);
  if (note.fingering && !note.fingering.left && !note.fingering.right) {
    issues.error("empty-fingering", undefined, location);
  }
}

/** Grace notes are held to the same forms, ranges and bends as notes. */
export function validateGraceNote(
  note: GraceNoteModel,
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): void {
  validateForm(note, rules, location, issues);
  if (isRecord(note) && note.bend) validateBend(note.bend, location, issues);
}

/** The note's form when it has exactly one and that belongs on the track; undefined otherwise. */
function validateForm(
  note: NoteModel | GraceNoteModel,
  rules: NoteRules,
  location: IssueLocation,
  issues: IssueList,
): Form | undefined {
  // A key counts even when its value is undefined or null; the range check then reports the value.
  const found = isRecord(note) ? FORMS.find(({ key }) => key in note) : undefined;
  if (!found || FORMS.some((other) => other !== found && other.key in note)) {
    issues.error("note-shape-invalid", undefined, location);
    return undefined;
  }
  // The limits of this track say nothing about a note of another form, so its ranges are not
  // checked.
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
    // String and fret are tested apart, so one note can give both issues.
    if (!isIntegerInRange(note.string, 1, stringCount)) {
      issues.error("string-out-of-range", { string: shown(note.string), max: stringCount }, location);
    }
    if (!isIntegerInRange(note.fret, 0, MAX_FRET)) {
      issues.error("fret-out-of-range", { fret: shown(note.fret), max: MAX_FRET }, location);
    }
  } else if (kind === "pitched") {
    const { octave, tone } = note;
    // The MIDI number comes last, when octave and tone are known to be whole numbers in range, and
    // keeps the pitch to 127 at most.
    if (!isIntegerInRange(octave, 0, 10) || !isIntegerInRange(tone, 0, 11) || midiNumberOf(note) > 127) {
      issues.error("pitch-out-of-range", { octave: shown(octave), tone: shown(tone) }, location);
    }
  } else if (!isIntegerInRange(note.articulation, 0, articulationCount - 1)) {
    issues.error("articulation-out-of-range", { articulation: shown(note.articulation) }, location);
  }
}

function validateBend(bend: Bend, location: IssueLocation, issues: IssueList): void {
  if (isBendCurve(bend)) return;
  // One issue stands for the whole curve and names the limits, not the point that breaks them.
  issues.error("invalid-bend-points", { maxOffset: CURVE_END, maxQuarterTones: BEND_RANGE[1] }, location);
}
