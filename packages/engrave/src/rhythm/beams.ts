import {
  type BarModel,
  type BeamingRule,
  type BeatModel,
  barCapacityTicks,
  beatStartingAt,
  beatStarts,
  DEFAULT_TIME_SIGNATURE,
  durationTicks,
  groupVoiceTuplets,
  type NoteValue,
  type TimeSignature,
  type Tuplet,
  type TupletMembership,
  type VoiceModel,
} from "@quavrelle/model";
import type { StaffBarContext } from "../types/context.ts";
import { type BeamGroup, type StemEntry, type StemSource, staffBeatKey } from "../types/measured.ts";
import { groupStemAuto, resolveStemDirection } from "./stems.ts";

/** What says where beams part. */
export type Metre = Pick<StaffBarContext, "timeSignature" | "beamingRule" | "pickupTicks">;

/** The beats of a bar that hang on one stem or beam, voice by voice. */
export function buildBeamGroups(
  bar: BarModel,
  metre: Metre,
  source: StemSource | undefined,
): readonly BeamGroup[] {
  const groupAt = groupIndexLookup(metre);
  const groups: BeamGroup[] = [];
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    for (const run of partition(bar, voice, groupAt)) {
      const beats = stemsOf(run, voiceIndex, source === undefined);
      if (beats.length === 0) continue;
      const beatIndexes = run.map(({ beatIndex }) => beatIndex);
      const direction = resolveStemDirection(
        run.map(({ beat }) => beat),
        voiceIndex,
        bar.voices.length,
        groupStemAuto(source, voiceIndex, beatIndexes),
      );
      groups.push({ voiceIndex, direction, beats, secondaryBreaks: secondaryBreaksOf(run) });
    }
  }
  return groups;
}

/** The last beat of a run has nothing to break from. */
function secondaryBreaksOf(run: readonly PositionedBeat[]): number[] {
  const breaks: number[] = [];
  for (const { beat, beatIndex } of run) {
    if (beat.beamingMode === "forceSplitOnSecondaryToNext" && beatIndex !== run.at(-1)!.beatIndex) {
      breaks.push(beatIndex);
    }
  }
  return breaks;
}

const writtenTicks = (ticks: number, { numerator, denominator }: Tuplet): number =>
  Math.round((ticks * numerator) / denominator);

/** On tablature also dead slaps have stems, which files write as rests. */
function stemsOf(run: readonly PositionedBeat[], voiceIndex: number, isTab: boolean): StemEntry[] {
  const stems: StemEntry[] = [];
  for (const { beat, beatIndex, tick } of run) {
    const isStruck = !beat.isRest || (isTab && beat.deadSlapped);
    if (!isStruck || !hasStem(beat.duration)) continue;
    const isShort = isTab && beat.duration === "half";
    const written = beat.tuplet && { writtenTick: writtenTicks(tick - run[0]!.tick, beat.tuplet) };
    const stem = { voiceIndex, beatIndex, tick, ...written, beamCount: beamCount(beat.duration) };
    stems.push(isShort ? { ...stem, isShort } : stem);
  }
  return stems;
}

/** Cuts a voice into runs of beats that share a beam. A rest inside a run does not end it. */
function partition(bar: BarModel, voice: VoiceModel, groupAt: GroupLookup): PositionedBeat[][] {
  const tuplets = groupVoiceTuplets(voice);
  const runs: PositionedBeat[][] = [];
  let previous: PositionedBeat | undefined;
  for (const beat of positionBeats(bar, voice)) {
    if (previous && joins(previous, beat, groupAt, tuplets)) runs.at(-1)!.push(beat);
    else runs.push([beat]);
    previous = beat;
  }
  return runs;
}

/** Whether two neighbouring beats share a beam. The first one's own beaming mode goes before any rule. */
function joins(
  a: PositionedBeat,
  b: PositionedBeat,
  groupAt: GroupLookup,
  tuplets: TupletMembership,
): boolean {
  switch (a.beat.beamingMode) {
    case "forceSplitToNext":
      return false;
    case "forceMergeWithNext":
      return true;
    default:
      return joinsAutomatically(a, b, groupAt, tuplets);
  }
}

function joinsAutomatically(
  a: PositionedBeat,
  b: PositionedBeat,
  groupAt: GroupLookup,
  { idAt, fullIds }: TupletMembership,
): boolean {
  if (beamCount(a.beat.duration) === 0 || beamCount(b.beat.duration) === 0 || b.isCaught) return false;
  const id = idAt[a.beatIndex];
  if (id !== idAt[b.beatIndex]) return false;
  return (id !== undefined && fullIds.has(id)) || groupAt(a.tick) === groupAt(b.tick);
}

function positionBeats({ voices }: BarModel, voice: VoiceModel): PositionedBeat[] {
  const starts = beatStarts(voice);
  return voice.beats.map((beat, beatIndex) => {
    const tick = starts[beatIndex]!;
    const isTall = beat.isRest === true && beamCount(beat.duration) > 2;
    const hasNotes = (other: VoiceModel) => (beatStartingAt(other, tick)?.notes.length ?? 0) > 0;
    const isCaught = isTall && voices.some((other) => other !== voice && hasNotes(other));
    return { beat, beatIndex, tick, isCaught };
  });
}

interface PositionedBeat {
  readonly beat: BeatModel;
  readonly beatIndex: number;
  readonly tick: number;
  /** A rest without room between its beams and a note of another voice. It begins a new beam. */
  readonly isCaught: boolean;
}

/** The beats, by `staffBeatKey`, whose flag stands right of their heads: those with a stem up and no beam. */
export function beatsFlaggedBeside(groups: readonly BeamGroup[]): ReadonlySet<string> {
  const keys: string[] = [];
  for (const { direction, beats } of groups) {
    const [first] = beats;
    if (direction === "up" && first && beats.length === 1 && first.beamCount > 0) {
      keys.push(staffBeatKey(first.voiceIndex, first.beatIndex));
    }
  }
  return keys.length > 0 ? new Set(keys) : NO_BEATS;
}

const NO_BEATS: ReadonlySet<string> = new Set();

export const beamCount = (duration: NoteValue): number => BEAM_COUNTS[duration];
const hasStem = (duration: NoteValue): boolean => duration !== "whole";

/** How many beams or flags a note value has. */
const BEAM_COUNTS: Readonly<Record<NoteValue, number>> = {
  whole: 0,
  half: 0,
  quarter: 0,
  eighth: 1,
  sixteenth: 2,
  thirtySecond: 3,
  sixtyFourth: 4,
};

/** Length of a bar in whole ticks. A signature without a length, such as 4/0, counts as 4/4. */
export function timeSignatureTicks(timeSignature: TimeSignature): number {
  const ticks = Math.round(barCapacityTicks(timeSignature));
  return ticks > 0 && Number.isFinite(ticks) ? ticks : barCapacityTicks(DEFAULT_TIME_SIGNATURE);
}

/*
 * Beat groups cut a bar into the stretches within which short notes share a beam. They are counted in eighths
 * and laid end to end from the start of the bar.
 */

const EIGHTH_TICKS = durationTicks("eighth");

/** Ends the list of a monstrous time signature. The groups repeat, so no bar lacks any. */
const MOST_GROUPS = 64;

/** The bar's own rule, if it holds for the bar: files keep that of another metre. */
function beamGroupsOf(timeSignature: TimeSignature, beamingRule: BeamingRule | undefined): readonly number[] {
  const groups = usableBeamingRule(beamingRule)?.groups;
  const eighths = groups?.reduce((sum, size) => sum + size, 0) ?? 0;
  return groups && eighths * EIGHTH_TICKS === timeSignatureTicks(timeSignature)
    ? groups
    : defaultGroups(timeSignature);
}

/** The rule when the beams can follow it: only groups of eighths do. */
export function usableBeamingRule(rule: BeamingRule | undefined): BeamingRule | undefined {
  return rule?.duration === "eighth" && rule.groups.length > 0 ? rule : undefined;
}

/**
 * The groups of a bar without a rule: threes in compound time, else pairs. They may reach past its end; an eighth that
 * is left over joins the last pair.
 */
export function defaultGroups(timeSignature: TimeSignature): readonly number[] {
  const { numerator, denominator } = timeSignature;
  const eighths = Math.max(1, Math.round(timeSignatureTicks(timeSignature) / EIGHTH_TICKS));
  const size = denominator >= 8 && numerator % 3 === 0 ? 24 / denominator : 2;
  const groups = Array.from({ length: Math.min(MOST_GROUPS, Math.ceil(eighths / size)) }, () => size);
  const isLeftOver = size === 2 && eighths % 2 === 1 && groups.length > 1 && groups.length < MOST_GROUPS;
  return isLeftOver ? [...groups.slice(0, -2), size + 1] : groups;
}

/** Tells the beat group into which a tick of the bar falls. */
type GroupLookup = (tick: number) => number;

/** The groups start over past the end of the last one, as in a bar that is too full. A pickup has the last ones of a bar. */
function groupIndexLookup({ timeSignature, beamingRule, pickupTicks }: Metre): GroupLookup {
  const groups = beamGroupsOf(timeSignature, beamingRule);
  const barTicks = timeSignatureTicks(timeSignature);
  const start = Math.max(0, barTicks - (pickupTicks ?? barTicks));
  const ends: number[] = [];
  let length = 0;
  for (const size of groups) {
    length += size * EIGHTH_TICKS;
    ends.push(length);
  }
  return (tick) => {
    const inBar = start + tick;
    const round = Math.floor(inBar / length);
    return round * groups.length + ends.findIndex((end) => inBar - round * length < end);
  };
}
