import { type BeamingRule, durationTicks, type TimeSignature } from "@quavrelle/model";
import { timeSignatureTicks } from "./ticks.ts";

/*
 * Beat groups cut a bar into the stretches within which short notes share a beam. They are counted in eighths
 * and laid end to end from the start of the bar.
 */

const EIGHTH_TICKS = durationTicks("eighth");

/** Ends the list of a monstrous time signature. The groups repeat, so no bar lacks any. */
const MOST_GROUPS = 64;

/** The rule when the beams can follow it: only groups of eighths do. */
export function usableBeamingRule(rule: BeamingRule | undefined): BeamingRule | undefined {
  return rule?.duration === "eighth" && rule.groups.length > 0 ? rule : undefined;
}

/** The groups of a bar without a rule: threes in compound time, else pairs. They may reach past its end. */
export function defaultGroups(timeSignature: TimeSignature): readonly number[] {
  const { numerator, denominator } = timeSignature;
  const eighths = Math.max(1, Math.round(timeSignatureTicks(timeSignature) / EIGHTH_TICKS));
  const size = denominator === 8 && numerator % 3 === 0 ? 3 : 2;
  return Array.from({ length: Math.min(MOST_GROUPS, Math.ceil(eighths / size)) }, () => size);
}

/** Tells the beat group into which a tick of the bar falls. */
export type GroupLookup = (tick: number) => number;

/** The groups start over past the end of the last one, as in a bar that is too full. */
export function groupIndexLookup(groups: readonly number[]): GroupLookup {
  const ends: number[] = [];
  let length = 0;
  for (const size of groups) {
    length += size * EIGHTH_TICKS;
    ends.push(length);
  }
  return (tick) => {
    const round = Math.floor(tick / length);
    return round * groups.length + ends.findIndex((end) => tick - round * length < end);
  };
}
