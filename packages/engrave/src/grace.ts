import { type BeatModel, type GraceModel, graceStepsOf } from "@quavrelle/model";

/** The steps of a beat's grace notes, first to last, each as the small beat that it is drawn as. */
export const graceBeatsOf = (grace: GraceModel | undefined): readonly BeatModel[] =>
  grace ? graceStepsOf(grace).map((notes) => ({ duration: grace.duration, notes })) : [];
