import {
  type BeatModel,
  barCapacityTicks,
  beatDurationTicks,
  type GraceModel,
  type NoteValue,
  type TimeSignature,
} from "@quavrelle/model";

/** How long a beat is played: whole ticks, each beat rounded for itself. */
export const beatTicks = (beat: Pick<BeatModel, "duration" | "dots" | "tuplet">): number =>
  Math.round(beatDurationTicks(beat));

export const timeSignatureTicks = (timeSignature: TimeSignature): number =>
  Math.round(barCapacityTicks(timeSignature));

/** How long the grace notes of a beat are played. */
export interface GraceTicks {
  /** The number of steps. */
  readonly size: number;
  readonly perBeat: number;
  readonly total: number;
}

const GRACE_STEPS: Readonly<Partial<Record<NoteValue, readonly [size: number, perBeat: number]>>> = {
  sixteenth: [2, 60],
  thirtySecond: [3, 30],
};
const ONE_GRACE_STEP = [1, 120] as const;

/** Without a run the group lasts as long as a full one of its note value: its last steps are silent. */
export function graceGroupTicksOf({ duration, run }: GraceModel): GraceTicks {
  const [fullSize, perBeat] = GRACE_STEPS[duration] ?? ONE_GRACE_STEP;
  const size = run ? 1 + run.length : fullSize;
  return { size, perBeat, total: size * perBeat };
}
