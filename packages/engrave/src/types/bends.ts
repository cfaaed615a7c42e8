import type { GlyphName } from "@quavrelle/paint";

export type BendEntry = BendGraph | WhammyGraph;

/** One bent string note. */
export interface BendGraph {
  readonly kind: "bend";
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** Undefined for a note of the beat itself. */
  readonly graceIndex: number | undefined;
  readonly string: number;
  readonly points: readonly RenderPoint[];
  /** Drawn with a rise from the fret number to the first point. */
  readonly rise: boolean;
  /** The highest string struck with it, which a release returns to. */
  readonly topString: number;
}

export interface WhammyGraph {
  readonly kind: "whammy";
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly points: readonly RenderPoint[];
  /** The value at which the beat is entered. */
  readonly enter: number;
  /** What the voice's next beat in the bar holds; undefined after its last beat. */
  readonly next: "whammy" | "plain" | undefined;
  /** The beat has grace notes. */
  readonly afterGrace: boolean;
}

/** A point of a bend or whammy as drawn: offset 0 to 60 across the beat, value in quarter tones. */
export interface RenderPoint {
  readonly offset: number;
  readonly value: number;
}

export interface VoiceBendCarry {
  /** The last bend value of each string or pitch that a tie may hold, by `noteIdentityKey`. */
  readonly notes: ReadonlyMap<string, number>;
  /** The last whammy value of the beat before. */
  readonly whammy: number;
}

/** What bends and whammies run from one beat into the next. Never changed: each step gives a new one. */
export interface BendCarry {
  readonly voices: readonly VoiceBendCarry[];
}

/** What runs into one note. */
export interface CarriedBend {
  readonly note: number | undefined;
  readonly whammy: number;
}

/** Heights of a bend's levels, in staff spaces below the top line. */
export interface BendFrame {
  readonly levelBase: number;
  readonly zeroStart: number;
  readonly riseStart: number;
  readonly zeroEnd: number;
}

/** A solved bend: one y for each point. */
export interface BendPath {
  readonly ys: readonly number[];
  readonly riseFrom: number | undefined;
}

/** Bends of one beat that share a shape and are drawn as one. */
export interface BendGroup {
  readonly members: readonly BendGraph[];
  readonly leader: BendGraph;
}

/** A stack of values written where the leader reaches a point. */
export interface BendLabelSlot {
  readonly toIndex: number;
  readonly baseY: number;
  readonly values: readonly number[];
}

export interface BendGroupLayout {
  readonly paths: ReadonlyMap<BendGraph, BendPath>;
  /** The leader's path. */
  readonly shared: BendPath;
  readonly slots: readonly BendLabelSlot[];
}

/** A small notehead that shows a bent pitch on a staff with noteheads. */
export interface BendHead {
  readonly string: number | undefined;
  readonly at: "pre" | "point";
  /** 0 to 60 across the beat; 0 for "pre". */
  readonly offset: number;
  readonly steps: number;
  readonly accidental: GlyphName | null;
  /** Comes from a whammy. */
  readonly whammy: boolean;
}

export interface WhammyHead {
  readonly string: number | undefined;
  readonly at: "middle" | "end";
  readonly steps: number;
  readonly accidental: GlyphName | null;
}
