import type { Chord } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";

/** The box of a chord's name and diagram, in staff spaces. */
export function chordDiagramSize(
  _chord: Chord,
  _metrics: EngraveMetrics,
): { readonly width: number; readonly height: number } {
  return { width: 0, height: 0 };
}

export interface ChordDiagramRequest {
  readonly chord: Chord;
  /** The box's top left corner, in px. */
  readonly x: number;
  readonly y: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

export function emitChordDiagram(_request: ChordDiagramRequest): readonly Primitive[] {
  return [];
}
