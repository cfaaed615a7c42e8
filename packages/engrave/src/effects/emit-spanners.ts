import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { SystemSpan } from "../types/effects.ts";

type SystemBeatX = (barIndex: number, voiceIndex: number, beatIndex: number) => number | undefined;

/** Pixels from the system's top. */
export interface SpannerEmitContext {
  readonly spans: readonly SystemSpan[];
  /** Where a beat's body begins, where its column ends, and where its notes end. */
  readonly xOf: SystemBeatX;
  readonly endXOf: SystemBeatX;
  readonly postNotesXOf: SystemBeatX;
  readonly staff: AlignedStaff;
  /** The bottom line. */
  readonly staffBottom: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The held techniques of one staff of a system. */
export function emitSpanners(_context: SpannerEmitContext): readonly Primitive[] {
  return [];
}
