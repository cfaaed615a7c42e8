import type { PrimitiveSegment } from "./segments.ts";

/** One line of music. All lengths are document pixels. */
export interface EngravedSystem {
  /** Top of the span that the system occupies; the first system's includes the score header. */
  readonly y: number;
  readonly height: number;
  /** Document y of the system's own origin: its primitives are drawn shifted down by this. */
  readonly originY: number;
  /** First and last bar (inclusive). */
  readonly firstBar: number;
  readonly lastBar: number;
  /** From the system's own origin. The lists of primitives that are moved to the top of a staff stand on it. */
  readonly staves: readonly StaffLines[];
  /** What it is drawn with, in painting order. An engraver may draw it only when this is asked for. */
  readonly segments: readonly PrimitiveSegment[];
}

/** Where the lines of a staff stand. `top` is the middle of the uppermost. */
export interface StaffLines {
  readonly top: number;
  readonly lineGap: number;
  readonly lineCount: number;
  readonly lineThickness: number;
}

/** One printed page. Its own segments (header and footer) count from the page's top. */
export interface EngravedPage {
  readonly index: number;
  readonly y: number;
  readonly height: number;
  readonly firstSystem: number;
  /** How many systems touch the page. */
  readonly systemCount: number;
  readonly segments: readonly PrimitiveSegment[];
}

/** What painters need of an engraved document. */
export interface PaintableDocument {
  readonly documentSize: { readonly width: number; readonly height: number };
  /** From top to bottom, without overlap. */
  readonly systems: readonly EngravedSystem[];
  /** Empty unless the score was laid out for printing. */
  readonly pages: readonly EngravedPage[];
  /** Track colours, which palette styles point into. */
  readonly palette: readonly string[];
}

/** The systems that overlap [top, bottom), as a range of indexes without `end`. */
export function visibleSystemRange(
  systems: readonly EngravedSystem[],
  top: number,
  bottom: number,
): { begin: number; end: number } {
  const begin = lowerBound(systems, (system) => system.y + system.height > top);
  const end = lowerBound(systems, (system) => system.y >= bottom, begin);
  return { begin, end };
}

/**
 * The first index from `from` on whose element passes `test`, or the list's length.
 * Along the list the test must fail first and then hold.
 */
function lowerBound<T>(list: readonly T[], test: (element: T) => boolean, from = 0): number {
  let low = from;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (test(list[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
