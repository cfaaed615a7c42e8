import type { StemDirection } from "@quavrelle/model";

/** The steps of the highest and lowest head. */
export interface StepRange {
  readonly min: number;
  readonly max: number;
}

/** From what the stem rule decides on a whole staff bar. Only staves with noteheads have one. */
export interface StemSource {
  /** Step of the middle line. */
  readonly middleSteps: number;
  readonly rangeOf: (voiceIndex: number, beatIndex: number) => StepRange | undefined;
  readonly forcedDirection: StemDirection | undefined;
}

/** The same for one group of beats. */
export interface StemAuto {
  readonly middleSteps: number;
  readonly range: StepRange | undefined;
  readonly forcedDirection: StemDirection | undefined;
}

/** A beat with a stem. */
export interface StemEntry {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly tick: number;
  readonly beamCount: number;
}

/** Beats under one beam, or one beat with its flag. */
export interface BeamGroup {
  readonly voiceIndex: number;
  readonly direction: StemDirection;
  readonly beats: readonly StemEntry[];
  /** Beat indexes after which the inner beams break. */
  readonly secondaryBreaks: readonly number[];
}

export interface TupletGroup {
  readonly voiceIndex: number;
  readonly numerator: number;
  readonly denominator: number;
  readonly beats: readonly { readonly beatIndex: number; readonly tick: number }[];
  readonly isFull: boolean;
  readonly direction: StemDirection;
  readonly label: string;
  readonly hasBracket: boolean;
  readonly bracketHooks: boolean;
}

/** Where stems begin and end: staff spaces below the top line, by index of the beam group. */
export interface StemPlan {
  readonly tips: readonly number[];
  /** The tips with the room that a sloping beam may take. */
  readonly extents: readonly number[];
  /** Each beat's own tip; undefined for a beat without heads. */
  readonly candidates: readonly (readonly (number | undefined)[])[];
  /** Where each stem meets its head, by `staffBeatKey`. */
  readonly feet: ReadonlyMap<string, number>;
}

/** The inner edge of a beam over a rest. Staff spaces below the top line. */
export interface BeamEdge {
  readonly direction: StemDirection;
  readonly y: number;
}
