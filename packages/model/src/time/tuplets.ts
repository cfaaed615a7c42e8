import type { VoiceModel } from "../records/bar.ts";
import { beatDurationTicks } from "./durations.ts";

/** Neighbouring beats of one ratio are one tuplet until that is complete. */
export function groupVoiceTuplets(voice: VoiceModel): TupletMembership {
  if (!voice.beats.some((beat) => beat.tuplet)) return NO_TUPLETS;
  const fullIds = new Set<number>();
  let state: TupletState | undefined;
  let nextId = 0;
  const idAt = voice.beats.map((beat) => {
    const { tuplet } = beat;
    if (!tuplet) {
      state = undefined;
      return undefined;
    }
    const ticks = beatDurationTicks(beat);
    const continues =
      state?.numerator === tuplet.numerator &&
      state.denominator === tuplet.denominator &&
      !fullIds.has(state.id);
    if (!state || !continues) {
      state = { ...tuplet, id: nextId, headTicks: ticks, equalLength: true, totalTicks: 0, count: 0 };
      nextId += 1;
    }
    state.equalLength &&= ticks === state.headTicks;
    state.totalTicks += ticks;
    state.count += 1;
    if (isFullNow(state)) fullIds.add(state.id);
    return state.id;
  });
  return { idAt, fullIds };
}

/** The indexes of the beats that make one tuplet with the beat; none outside tuplets. */
export function tupletAt(voice: VoiceModel, beatIndex: number): readonly number[] {
  const { idAt } = groupVoiceTuplets(voice);
  const id = idAt[beatIndex];
  return id === undefined ? [] : [...idAt.keys()].filter((index) => idAt[index] === id);
}

/** Which tuplet each beat of a voice belongs to. */
export interface TupletMembership {
  /** By beat; undefined outside tuplets. */
  readonly idAt: readonly (number | undefined)[];
  /** The tuplets that are complete. */
  readonly fullIds: ReadonlySet<number>;
}

/** A run of beats under one ratio, as far as it was read. */
interface TupletState {
  readonly id: number;
  readonly numerator: number;
  readonly denominator: number;
  /** Length of the first beat. */
  readonly headTicks: number;
  /** Every beat so far is as long as the first. */
  equalLength: boolean;
  totalTicks: number;
  count: number;
}

/** Whether the run is complete: as many equal notes as its ratio says, or mixed ones of a round length. */
function isFullNow(state: TupletState): boolean {
  if (state.equalLength) return state.count === state.numerator;
  const factor = Math.trunc(state.numerator / state.denominator);
  const total = Math.round(state.totalTicks);
  return COMPLETE_TICKS.some((ticks) => total === factor * ticks);
}

/** How long a tuplet of mixed note values can be, from a half bar's worth down. */
const COMPLETE_TICKS: readonly number[] = [1920, 960, 480, 240, 120, 60, 30, 15];

const NO_TUPLETS: TupletMembership = { idAt: [], fullIds: new Set() };
