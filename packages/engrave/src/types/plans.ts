import type { TrackNameOrientation } from "@quavrelle/model";
import type { EngraveStaff } from "./staff.ts";
import type { UnsupportedItem } from "./unsupported.ts";

/** First and last bar, both included. */
export interface BarRange {
  readonly firstBar: number;
  readonly lastBar: number;
}

/** The bars of one system. */
export type SystemPlan = BarRange;

export interface MultiRestGroup {
  readonly startBar: number;
  readonly lastBar: number;
}

/** The bars that collapse into multi-bar rests. */
export interface MultiRestPlan {
  readonly groups: readonly MultiRestGroup[];
  /** By bar index, the group that holds the bar. */
  readonly groupOf: readonly (MultiRestGroup | undefined)[];
}

/** The staves of one instrument. */
export interface StaffGroup {
  readonly trackIndexes: readonly number[];
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly standardStaffCount: number;
  readonly midiProgram: number;
  readonly isPercussion: boolean;
}

export interface BracketSpec {
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly isBrace: boolean;
}

/** Heights of a staff's lines and of the bands around them, in staff spaces. */
export interface StaffSpan {
  readonly height: number;
  readonly above: number;
  readonly below: number;
}

export interface TrackNameSlot {
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly text: string;
  readonly orientation: TrackNameOrientation;
}

export interface TrackNameLayout {
  readonly firstSystem: readonly TrackNameSlot[];
  readonly otherSystems: readonly TrackNameSlot[];
  readonly firstSystemWidth: number;
  readonly otherSystemsWidth: number;
}

/** The piece of a gradual tempo change that lies in one bar; `from` and `to` are fractions of the bar. */
export interface TempoRamp {
  readonly from: number;
  readonly to: number;
  readonly continues: boolean;
  /** On the first piece only. */
  readonly word: "accel." | "rit." | undefined;
  /** The tempo change it starts at, when that stands in this bar. */
  readonly markIndex: number | undefined;
}

/** A song reduced to what will be drawn. */
export interface NormalizedScore {
  readonly staves: readonly EngraveStaff[];
  readonly brackets: readonly BracketSpec[];
  readonly trackNames: TrackNameLayout;
  readonly multiRest: MultiRestPlan;
  readonly unsupported: readonly UnsupportedItem[];
}

/** What the division into systems needs to know of a bar. Staff spaces. */
export interface BarWidth {
  readonly body: number;
  /** On top when the bar opens a system. */
  readonly lead: number;
  /** On top when the bar closes a system. */
  readonly courtesy: number;
  readonly canStartSystem: boolean;
  /** Inside a multi-bar rest, after its first bar. */
  readonly hidden: boolean;
}

/** Stored bar counts: one for each of the first systems, then `fallback`. */
export interface SystemsLayout {
  readonly counts: readonly number[];
  readonly fallback: number;
}
