import type { BarModel, BeatModel, GraceModel } from "@quavrelle/model";
import { beatStarts, graceStepsOf } from "@quavrelle/model";
/** A beat of a bar, or one step of its grace notes as a small beat of its own. */
export interface BarStep {
  /** What is struck. */
  readonly beat: BeatModel;
  /** The beat itself, for its grace steps too. */
  readonly main: BeatModel;
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly isGrace: boolean;
  /** 0 for the beat itself. */
  readonly graceIndex: number;
}

/** The steps of a beat's grace notes, first to last, each as the small beat that it is drawn as. */
export const graceBeatsOf = (grace: GraceModel | undefined): readonly BeatModel[] =>
  grace ? graceStepsOf(grace).map((notes) => ({ duration: grace.duration, notes })) : [];

/** The beats of one voice, each after its grace steps. */
export function voiceSteps(bar: BarModel, voiceIndex: number): BarStep[] {
  const steps: BarStep[] = [];
  const beats = bar.voices[voiceIndex]?.beats ?? [];
  for (const [beatIndex, main] of beats.entries()) {
    for (const [graceIndex, beat] of graceBeatsOf(main.grace).entries()) {
      steps.push({ beat, main, voiceIndex, beatIndex, isGrace: true, graceIndex });
    }
    steps.push({ beat: main, main, voiceIndex, beatIndex, isGrace: false, graceIndex: 0 });
  }
  return steps;
}

/** The steps of all voices, voice by voice. */
export const barSteps = (bar: BarModel): BarStep[] =>
  bar.voices.length === 1
    ? voiceSteps(bar, 0)
    : bar.voices.flatMap((_, voiceIndex) => voiceSteps(bar, voiceIndex));

/**
 * The same steps as they are read: from left to right, and where several voices play at once the upper voice
 * first. Grace notes stand before all beats of their tick.
 */
export function inReadingOrder(bar: BarModel, steps: readonly BarStep[]): readonly BarStep[] {
  if (bar.voices.length < 2) return steps;
  const starts = bar.voices.map(beatStarts);
  const tickOf = ({ voiceIndex, beatIndex }: BarStep) => starts[voiceIndex]![beatIndex]!;
  return steps.toSorted(
    (a, b) =>
      tickOf(a) - tickOf(b) ||
      Number(b.isGrace) - Number(a.isGrace) ||
      a.graceIndex - b.graceIndex ||
      a.voiceIndex - b.voiceIndex,
  );
}
