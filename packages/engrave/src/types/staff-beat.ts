import type { StemDirection } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import type { BendHead, WhammyHead } from "./bends.ts";

export interface NoteHead {
  /** Half line gaps down from the top line. */
  readonly steps: number;
  readonly glyph: GlyphName;
  /** Stands on the other side of the stem. */
  readonly displaced: boolean;
  /** `noteLineOf` its note: by it ties, slides and bends find the head. */
  readonly string: number | undefined;
}

/** An accidental or fingering. */
export interface PrefixGlyph {
  readonly glyph: GlyphName;
  readonly steps: number;
  /** Staff spaces from its left edge to where the heads begin. */
  readonly offset: number;
}

export type ArticulationName = "staccato" | "accent" | "marcato" | "tenuto";

export interface TechniqueGlyph {
  readonly glyph: GlyphName;
  /** "above", "below" or "inside"; anything else means the side away from the stem. */
  readonly placement: string;
  readonly steps: number;
}

/** What a staff with noteheads shows of one beat, or of one step of its grace notes. Widths in staff spaces. */
export interface StaffBeat {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly isGrace: boolean;
  /** 0 for the beat itself. */
  readonly graceIndex: number;
  readonly direction: StemDirection;
  readonly heads: readonly NoteHead[];
  readonly accidentals: readonly PrefixGlyph[];
  readonly accidentalWidth: number;
  readonly headWidth: number;
  readonly fingerings: readonly PrefixGlyph[];
  readonly ghostSteps: readonly number[];
  /** Room before the accidentals: fingerings, ghost parenthesis and pre-bent heads. */
  readonly prefixWidth: number;
  /** Room after the heads. */
  readonly suffixWidth: number;
  readonly articulations: readonly ArticulationName[];
  readonly bendHeads: readonly BendHead[];
  readonly whammyHeads: readonly WhammyHead[];
  readonly techniques: readonly TechniqueGlyph[];
}
