import type { CursorPosition } from "../addresses.ts";
import type { GraceModel, GraceStepModel } from "../records/beat.ts";
import type { GraceNoteModel } from "../records/note.ts";
import type { NoteValue } from "../time/ticks.ts";
import { removeAt, replaceAt } from "../values.ts";

type Notes = readonly GraceNoteModel[];

const NO_NOTES: Notes = Object.freeze([]);

/** The notes of each step, first to last: step 0 is the group's own notes, step k the k-th entry of its run. */
export const graceStepsOf = (grace: GraceModel | undefined): readonly Notes[] =>
  grace ? [grace.notes, ...(grace.run ?? []).map((step) => step.notes)] : [];

export const graceStepCount = (grace: GraceModel): number => 1 + (grace.run?.length ?? 0);

/** Empty when there is no such step. */
export const graceStepNotes = (grace: GraceModel, step: number): Notes =>
  (step === 0 ? grace.notes : grace.run?.[step - 1]?.notes) ?? NO_NOTES;

/** The grace step that the cursor stands on. */
export const graceIndexOf = (position: Pick<CursorPosition, "graceIndex">): number =>
  position.graceIndex ?? 0;

/** The note value in which a run of so many steps is drawn. */
export function graceDurationFor(stepCount: number): NoteValue {
  if (stepCount <= 1) return "eighth";
  return stepCount === 2 ? "sixteenth" : "thirtySecond";
}

/** A new group of the steps, without leading empty ones; undefined when none remains. */
function rebuild(type: GraceModel["type"], steps: readonly Notes[]): GraceModel | undefined {
  const first = steps.findIndex((notes) => notes.length > 0);
  const notes = steps[first];
  if (!notes) return undefined;
  const run: readonly GraceStepModel[] = steps.slice(first + 1).map((later) => ({ notes: later }));
  const duration = graceDurationFor(1 + run.length);
  return run.length > 0 ? { type, notes, duration, run } : { type, notes, duration };
}

/** The same group when there is no such step or it already holds that very list. */
export function withGraceStepNotes(grace: GraceModel, step: number, notes: Notes): GraceModel {
  if (step === 0) return notes === grace.notes ? grace : { ...grace, notes };
  const before = grace.run?.[step - 1];
  if (!grace.run || !before || before.notes === notes) return grace;
  return { ...grace, run: replaceAt(grace.run, step - 1, { notes }) };
}

/** The same group when there is no such step; undefined when no grace note remains. */
export function withoutGraceStep(grace: GraceModel, step: number): GraceModel | undefined {
  const steps = graceStepsOf(grace);
  return steps[step] ? rebuild(grace.type, removeAt(steps, step)) : grace;
}

/** The group with a new first step before all others. */
export function withGraceStepPrepended(grace: GraceModel, notes: Notes): GraceModel {
  const run = graceStepsOf(grace).map((later) => ({ notes: later }));
  return { type: grace.type, notes, duration: graceDurationFor(1 + run.length), run };
}

/**
 * Changes the notes of every step. Steps that lose all their notes are dropped; undefined when none
 * remains. The same group when the function gives back every list it got.
 */
export function mapGraceStepNotes(
  grace: GraceModel,
  change: (notes: Notes) => Notes,
): GraceModel | undefined {
  const before = graceStepsOf(grace);
  const after = before.map(change);
  if (after.every((notes, step) => notes === before[step])) return grace;

  const kept = after.filter((notes, step) => notes.length > 0 || before[step]?.length === 0);
  const hasDropped = kept.length < after.length;
  if (hasDropped || kept[0]?.length === 0) return rebuild(grace.type, kept);
  return {
    ...grace,
    notes: kept[0]!,
    ...(grace.run && {
      run: grace.run.map((entry, index) => {
        const notes = kept[index + 1]!;
        return notes === entry.notes ? entry : { ...entry, notes };
      }),
    }),
  };
}
