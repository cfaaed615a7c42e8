import type { StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { TupletGroup } from "../types/rhythm.ts";

type BeatX = (voiceIndex: number, beatIndex: number) => number | undefined;

/** Pixels from the system's top. */
export interface TupletContext {
  readonly tuplets: readonly TupletGroup[];
  readonly stemXOf: BeatX;
  /** Where a beat's notes begin and end. */
  readonly onNotesOf: BeatX;
  readonly postNotesOf: BeatX;
  /** Tablature: brackets stand around the stems. */
  readonly centerOnStems: boolean;
  /** How far a beat's stem reaches in a direction; undefined without a stem plan. */
  readonly stemReachOf:
    | ((voiceIndex: number, beatIndex: number, direction: StemDirection) => number | undefined)
    | undefined;
  readonly staffTop: number;
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The numbers and brackets of a staff bar's tuplets. */
export function emitTuplets(_context: TupletContext): readonly Primitive[] {
  return [];
}
