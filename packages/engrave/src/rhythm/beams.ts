import {
  type BarModel,
  type BeamingRule,
  type BeatModel,
  beatStarts,
  type NoteValue,
  type TimeSignature,
  type VoiceModel,
} from "@quavrelle/model";
import { staffBeatKey } from "../pitch/staff-beats.ts";
import type { BeamGroup, StemEntry, StemSource } from "../types/rhythm.ts";
import { defaultGroups, type GroupLookup, groupIndexLookup, usableBeamingRule } from "./beat-groups.ts";
import { groupStemAuto, resolveStemDirection } from "./stems.ts";
import { groupVoiceTuplets, type TupletMembership } from "./tuplets.ts";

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

export const beamCount = (duration: NoteValue): number => BEAM_COUNTS[duration];
const hasStem = (duration: NoteValue): boolean => duration !== "whole";

interface PositionedBeat {
  readonly beat: BeatModel;
  readonly beatIndex: number;
  readonly tick: number;
}

function positionBeats(voice: VoiceModel): PositionedBeat[] {
  const starts = beatStarts(voice);
  return voice.beats.map((beat, beatIndex) => ({ beat, beatIndex, tick: starts[beatIndex]! }));
}

function joinsAutomatically(
  a: PositionedBeat,
  b: PositionedBeat,
  groupAt: GroupLookup,
  { idAt, fullIds }: TupletMembership,
): boolean {
  if (beamCount(a.beat.duration) === 0 || beamCount(b.beat.duration) === 0) return false;
  const id = idAt[a.beatIndex];
  if (id !== idAt[b.beatIndex]) return false;
  return (id !== undefined && fullIds.has(id)) || groupAt(a.tick) === groupAt(b.tick);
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

/** Cuts a voice into runs of beats that share a beam. A rest inside a run does not end it. */
function partition(voice: VoiceModel, groupAt: GroupLookup): PositionedBeat[][] {
  const tuplets = groupVoiceTuplets(voice);
  const runs: PositionedBeat[][] = [];
  let previous: PositionedBeat | undefined;
  for (const beat of positionBeats(voice)) {
    if (previous && joins(previous, beat, groupAt, tuplets)) runs.at(-1)!.push(beat);
    else runs.push([beat]);
    previous = beat;
  }
  return runs;
}

function stemsOf(run: readonly PositionedBeat[], voiceIndex: number): StemEntry[] {
  const stems: StemEntry[] = [];
  for (const { beat, beatIndex, tick } of run) {
    if (beat.isRest || !hasStem(beat.duration)) continue;
    stems.push({ voiceIndex, beatIndex, tick, beamCount: beamCount(beat.duration) });
  }
  return stems;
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

/** The beats of a bar that hang on one stem or beam, voice by voice. */
export function buildBeamGroups(
  bar: BarModel,
  timeSignature: TimeSignature,
  beamingRule: BeamingRule | undefined,
  source: StemSource | undefined,
): readonly BeamGroup[] {
  const groupAt = groupIndexLookup(usableBeamingRule(beamingRule)?.groups ?? defaultGroups(timeSignature));
  const groups: BeamGroup[] = [];
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    for (const run of partition(voice, groupAt)) {
      const beats = stemsOf(run, voiceIndex);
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

const NO_BEATS: ReadonlySet<string> = new Set();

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
