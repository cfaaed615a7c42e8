/*
 * Checks one beat and what hangs on it: whammy, chord, grace notes and notes. Each check adds to
 * the shared issue list and carries on, so one beat can yield several issues. `validateBeat` tests
 * the beat's own fields and leaves the rest to helpers, with the main notes last.
 */
import { graceDurationFor, graceStepCount } from "../edit/grace-steps.ts";
import type { BeatAddress } from "../places/position.ts";
import { isCount, isIntegerInRange } from "../plain-values.ts";
import type { BeatModel, Chord, Whammy } from "../records/beat.ts";
import type { GraceModel } from "../records/grace.ts";
import { MAX_FRET } from "../records/note.ts";
import { NOTE_VALUES } from "../time/ticks.ts";
import { CURVE_END, isWhammyCurve, WHAMMY_RANGE } from "./curves.ts";
import { type IssueList, shown } from "./issue-list.ts";
import { type NoteRules, validateGraceNote, validateNotes } from "./note.ts";

const MAX_DOTS = 2;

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
  // An empty list fails too, since `some` finds nothing in it; one non-empty line is enough to
  // pass.
  if (lyrics && !lyrics.some((line) => line !== "")) issues.error("empty-lyrics", undefined, location);
  if (chord) validateChord(chord, location, issues);
  if (grace) validateGrace(grace, rules, location, issues);
  validateNotes(notes, rules, location, issues);
}

function validateWhammy(whammy: Whammy, location: BeatAddress, issues: IssueList): void {
  if (whammy.points.length === 0) issues.error("empty-whammy", undefined, location);
  // A whammy without points passes as a curve, so the length check above is what catches it and
  // the two issues never come together.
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
  // Stays -1 when every fret passes or the chord has no strings; otherwise only the first bad fret
  // is reported. A fret of -1 is itself valid.
  const badFret = strings?.findIndex((fret) => !isIntegerInRange(fret, -1, MAX_FRET)) ?? -1;
  if (badFret >= 0) issues.error("invalid-chord-fret", { fret: shown(strings?.[badFret]) }, location);

  const flags: readonly unknown[] = [chord.showName, chord.showDiagram, chord.showFingering];
  // A first fret of 1 passes the range check above but is refused here, as are empty lists and
  // flags set to true. Absent or false flags pass.
  if (firstFret === 1 || strings?.length === 0 || barreFrets?.length === 0 || flags.includes(true)) {
    issues.error("non-canonical-chord", undefined, location);
  }
}

function validateGrace(grace: GraceModel, rules: NoteRules, beat: BeatAddress, issues: IssueList): void {
  const { duration, notes, run } = grace;
  // Marks the issues as those of the grace notes, which share the address of their beat.
  const location = { ...beat, inGrace: true } as const;
  if (notes.length === 0) issues.error("empty-grace", undefined, location);
  if (!NOTE_VALUES.includes(duration)) {
    issues.error("invalid-grace-duration", { duration: shown(duration) }, location);
  }
  const count = graceStepCount(grace);
  // Applies only when there is a run: it needs at least one step, and the stored duration must be
  // the one that `graceDurationFor` gives for the step count.
  if (run && (run.length === 0 || graceDurationFor(count) !== duration)) {
    issues.error("grace-run-mismatch", { count, duration: shown(duration) }, location);
  }
  // The grace holds the notes of one step itself and `run` holds further ones, so both are walked.
  for (const step of [grace, ...(run ?? [])]) {
    for (const note of step.notes) validateGraceNote(note, rules, location, issues);
  }
}
