import { type BarModel, beatDurationTicks, beatStarts, type VoiceModel } from "@quavrelle/model";
import type { StemSource, TupletGroup } from "../types/rhythm.ts";
import { groupStemAuto, resolveStemDirection } from "./stems.ts";

/** The ratios that everybody reads from their first number. */
const SHORT_LABELS: ReadonlySet<string> = new Set([
  "2:3",
  "3:2",
  "4:6",
  "5:4",
  "6:4",
  "7:4",
  "9:8",
  "10:8",
  "11:8",
  "12:8",
  "13:8",
]);

export function tupletLabel(numerator: number, denominator: number): string {
  const ratio = `${numerator}:${denominator}`;
  return SHORT_LABELS.has(ratio) ? String(numerator) : ratio;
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

/** How long a tuplet of mixed note values can be, from a half bar's worth down. */
const COMPLETE_TICKS: readonly number[] = [1920, 960, 480, 240, 120, 60, 30, 15];

/** Whether the run is complete: as many equal notes as its ratio says, or mixed ones of a round length. */
function isFullNow(state: TupletState): boolean {
  if (state.equalLength) return state.count === state.numerator;
  const factor = Math.trunc(state.numerator / state.denominator);
  const total = Math.round(state.totalTicks);
  return COMPLETE_TICKS.some((ticks) => total === factor * ticks);
}

/** Which tuplet each beat of a voice belongs to. */
export interface TupletMembership {
  /** By beat; undefined outside tuplets. */
  readonly idAt: readonly (number | undefined)[];
  /** The tuplets that are complete. */
  readonly fullIds: ReadonlySet<number>;
}

const NO_TUPLETS: TupletMembership = { idAt: [], fullIds: new Set() };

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

function tupletsOfVoice(
  bar: BarModel,
  voiceIndex: number,
  source: StemSource | undefined,
  bracketHooks: boolean,
): TupletGroup[] {
  const voice = bar.voices[voiceIndex]!;
  const { idAt, fullIds } = groupVoiceTuplets(voice);
  if (idAt.length === 0) return [];
  const starts = beatStarts(voice);
  const members: number[][] = [];
  idAt.forEach((id, beatIndex) => {
    if (id === undefined) return;
    members[id] ??= [];
    members[id].push(beatIndex);
  });
  return members.map((beatIndexes, id) => {
    const beats = beatIndexes.map((index) => voice.beats[index]!);
    const { numerator, denominator } = beats[0]!.tuplet!;
    const isFull = fullIds.has(id);
    return {
      voiceIndex,
      numerator,
      denominator,
      beats: beatIndexes.map((beatIndex) => ({ beatIndex, tick: starts[beatIndex]! })),
      isFull,
      direction: resolveStemDirection(
        beats,
        voiceIndex,
        bar.voices.length,
        groupStemAuto(source, voiceIndex, beatIndexes),
      ),
      label: tupletLabel(numerator, denominator),
      hasBracket: isFull && beats.length > 1,
      bracketHooks,
    };
  });
}

/** The tuplets of a bar, voice by voice. Without `bracketHooks` only their numbers are drawn. */
export function buildTupletGroups(
  bar: BarModel,
  source: StemSource | undefined,
  bracketHooks = true,
): readonly TupletGroup[] {
  return bar.voices.flatMap((_, voiceIndex) => tupletsOfVoice(bar, voiceIndex, source, bracketHooks));
}
