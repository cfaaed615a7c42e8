import type { NoteValue } from "../time/ticks.ts";
import type { StemDirection } from "./beat.ts";
import type { GraceNoteModel } from "./note.ts";

export const GRACE_TYPES = ["beforeBeat", "onBeat"] as const;
/** "beforeBeat" takes its time from the previous beat, "onBeat" from its own. */
export type GraceType = (typeof GRACE_TYPES)[number];

/** A further step of a run of grace notes. */
export interface GraceStepModel {
  readonly notes: readonly GraceNoteModel[];
  readonly computedBeamDirection?: StemDirection;
}

/** The grace notes of a beat: a first step and, in a run, further ones. */
export interface GraceModel {
  readonly type: GraceType;
  /** The first step; at least one note. */
  readonly notes: readonly GraceNoteModel[];
  /** How every step is drawn. In a run it follows the number of steps: `graceDurationFor`. */
  readonly duration: NoteValue;
  /** The first step's stem direction in an imported file. */
  readonly computedBeamDirection?: StemDirection;
  /** The further steps; never empty. */
  readonly run?: readonly GraceStepModel[];
}
