import type { BarModel, BeamingRule, NoteValue, TimeSignature } from "@quavrelle/model";
import type { BeamGroup, StemSource } from "../types/rhythm.ts";

/** How many beams or flags a note value has. */
export const BEAM_COUNTS: Readonly<Record<NoteValue, number>> = {
  whole: 0,
  half: 0,
  quarter: 0,
  eighth: 1,
  sixteenth: 2,
  thirtySecond: 3,
  sixtyFourth: 4,
};

export const beamCount = (duration: NoteValue): number => BEAM_COUNTS[duration];
export const hasStem = (duration: NoteValue): boolean => duration !== "whole";

/** The rule when the beams can follow it: only groups of eighths do. */
export function usableBeamingRule(rule: BeamingRule | undefined): BeamingRule | undefined {
  return rule?.duration === "eighth" && rule.groups.length > 0 ? rule : undefined;
}

/** The beats of a bar that hang on one stem or beam, voice by voice. */
export function buildBeamGroups(
  _bar: BarModel,
  _timeSignature: TimeSignature,
  _beamingRule: BeamingRule | undefined,
  _source: StemSource | undefined,
): readonly BeamGroup[] {
  return [];
}
