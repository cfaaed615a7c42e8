import type { BarModel, Clef, Ottava } from "@quavrelle/model";
import type { BendCarry } from "../types/bends.ts";
import type { StaffPitch } from "../types/staff.ts";
import type { StaffBeat } from "../types/staff-beat.ts";

/** Names a beat, or a grace step of it, within a staff bar: "0:3", "0:3:g1". */
export function staffBeatKey(voiceIndex: number, beatIndex: number, isGrace = false, graceIndex = 0): string {
  return isGrace ? `${voiceIndex}:${beatIndex}:g${graceIndex}` : `${voiceIndex}:${beatIndex}`;
}

/** A beat without heads. */
export function emptyStaffBeat(
  voiceIndex: number,
  beatIndex: number,
  isGrace: boolean,
  graceIndex = 0,
): StaffBeat {
  return {
    voiceIndex,
    beatIndex,
    isGrace,
    graceIndex,
    direction: "down",
    heads: [],
    accidentals: [],
    accidentalWidth: 0,
    headWidth: 0,
    fingerings: [],
    ghostSteps: [],
    prefixWidth: 0,
    suffixWidth: 0,
    articulations: [],
    bendHeads: [],
    whammyHeads: [],
    techniques: [],
  };
}

export interface StaffBeatOptions {
  readonly clef: Clef;
  readonly clefOttava: Ottava | undefined;
  /** Of the key signature in force. */
  readonly accidentals: number;
  readonly pitch: StaffPitch;
  readonly graceScale: number;
  readonly bendCarry: BendCarry | undefined;
}

/**
 * The heads of every beat of a bar of standard notation, voice by voice, each beat's grace steps before it.
 * Stem directions and displaced heads follow in `applyDisplacements`.
 */
export function buildStaffBeats(_bar: BarModel, _options: StaffBeatOptions): readonly StaffBeat[] {
  return [];
}
