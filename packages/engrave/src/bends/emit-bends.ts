import type { Primitive } from "@quavrelle/paint";
import type { NoteAnchorLookup } from "../links/note-anchors.ts";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BendEntry, BendHead } from "../types/bends.ts";

/** Pixels from the system's top. */
export interface BendEmitContext {
  readonly graphs: readonly BendEntry[];
  readonly anchorOf: NoteAnchorLookup;
  /** Where a beat's column ends. */
  readonly endXOf: (voiceIndex: number, beatIndex: number, graceIndex?: number) => number | undefined;
  readonly bendHeadsOf: (
    voiceIndex: number,
    beatIndex: number,
    string: number,
    graceIndex?: number,
  ) => readonly BendHead[];
  /** The middle of a beat's notes. */
  readonly middleXOf: (voiceIndex: number, beatIndex: number) => number | undefined;
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The bends of a staff bar with their arrows, values and small heads. */
export function emitBends(_context: BendEmitContext): readonly Primitive[] {
  return [];
}
