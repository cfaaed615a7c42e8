import type { BeatModel, GraceModel, NoteModel } from "@quavrelle/model";

/** The steps of a beat's grace notes, first to last: each is the notes struck together. */
export function graceStepsOf(grace: GraceModel | undefined): readonly (readonly NoteModel[])[] {
  if (!grace) return [];
  return grace.run ? [grace.notes, ...grace.run.map((step) => step.notes)] : [grace.notes];
}

/** One grace step as the small beat that it is drawn as; without notes past the last step. */
export function graceStepBeatOf(grace: GraceModel, index: number): BeatModel {
  return { duration: grace.duration, notes: graceStepsOf(grace)[index] ?? [] };
}
