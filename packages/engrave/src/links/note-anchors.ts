import type { StemDirection } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";

/** A drawn notehead or fret, where arcs, slides and bends may begin or end. Pixels. */
export interface NoteAnchor {
  /** Its centre. */
  readonly x: number;
  readonly y: number;
  readonly halfWidth: number;
  readonly halfHeight: number;
  readonly stemDirection: StemDirection;
  /** Where the beat's accidentals begin, when it has any. */
  readonly preNotesX: number | undefined;
}

export type NoteAnchorLookup = (
  voiceIndex: number,
  beatIndex: number,
  /** `noteLineOf` the note. */
  string: number,
  /** Undefined for a note of the beat itself. */
  graceIndex?: number,
) => NoteAnchor | undefined;

/** Finds the notes of one staff bar where they were drawn. */
export function noteAnchorLookup(
  _staffBar: StaffBarLayout,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): NoteAnchorLookup {
  return () => undefined;
}
