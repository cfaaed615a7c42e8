import type { Chord, PageTextAlign, SongModel } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "./options.ts";

export interface PageLine {
  readonly text: string;
  readonly align: PageTextAlign;
  readonly size: number;
}

/** What stands above the first system. Staff spaces. */
export interface HeaderLayout {
  readonly lines: readonly PageLine[];
  /** The chords whose diagrams are shown. */
  readonly chords: readonly Chord[];
  readonly tuning: string | undefined;
  readonly height: number;
}

const NO_HEADER: HeaderLayout = { lines: [], chords: [], tuning: undefined, height: 0 };

/** The song's page texts, the tuning and the chords of the shown tracks. */
export function measureScoreHeader(
  _song: SongModel,
  _metrics: EngraveMetrics,
  _maxWidth: number,
  _includeText: boolean,
  _trackIndexes: readonly number[],
): HeaderLayout {
  return NO_HEADER;
}

export interface HeaderRequest {
  readonly layout: HeaderLayout;
  /** Pixels; `top` counts from the first system's top. */
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

export function emitScoreHeader(_request: HeaderRequest): readonly Primitive[] {
  return [];
}
