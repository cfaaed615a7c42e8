import type { EngravedAddress, EngravedDocument } from "@quavrelle/engrave";
import type { Rect } from "@quavrelle/paint";
import { addressGeometry, beatAtMoment, middleOf, systemIndexAt } from "./address-geometry.ts";
import { systemAt } from "./hit-test.ts";
import type { ScrollPosition } from "./scroll-anchor.ts";

/** The column of a beat, or of what stands beside it where the voice has none. Null where nothing of the track is drawn. */
export function columnOf({ addressIndex }: EngravedDocument, address: EngravedAddress): Rect | null {
  const before = { ...address, beatIndex: address.beatIndex - 1 };
  const start = beatAtMoment(addressIndex, address, 0)?.rect;
  return addressGeometry(addressIndex, address) ?? addressGeometry(addressIndex, before) ?? start ?? null;
}

/**
 * Where to scroll so that the whole beat is in view. Where that takes scrolling up or down, its whole system comes along if it
 * fits, or else the staves of its track; where it takes scrolling back to the first bar, so does all that stands before the
 * notes. Null for what is not drawn.
 */
export function scrollPositionToShow(
  document: EngravedDocument,
  address: EngravedAddress,
  { x, y, width, height }: Rect,
): ScrollPosition | null {
  const rect = columnOf(document, address);
  if (!rect) return null;
  const column = { start: rect.x, end: rect.x + rect.width };
  const frame = address.barIndex === 0 ? { ...column, start: 0 } : column;
  const staves = [
    systemSpanAt(document, middleOf(rect)),
    trackSpanAt(document, middleOf(rect), address.trackIndex),
  ];
  return {
    left: scrolledTo(column, [frame], x, width),
    top: scrolledTo(digitSpanOf(document, rect), staves, y, height),
  };
}

interface Span {
  readonly start: number;
  readonly end: number;
}

/** The height of a column with the digits on its outermost lines, which reach half a gap beyond them. */
function digitSpanOf({ hitIndex }: EngravedDocument, column: Rect): Span {
  const middle = middleOf(column);
  const staff = systemAt(hitIndex, middle)?.staves.find(({ bottom }) => middle < bottom);
  const reach = (staff?.lineGap ?? 0) / 2;
  return { start: column.y - reach, end: column.y + column.height + reach };
}

/** The height of the system that stands there. The first one reaches up to the document's edge. */
function systemSpanAt(document: EngravedDocument, y: number): Span {
  const index = systemIndexAt(document, y);
  const system = document.systems[index];
  return system ? { start: index === 0 ? 0 : system.y, end: system.y + system.height } : { start: y, end: y };
}

/** From the top to the bottom of a track's staves in the system that stands there. */
function trackSpanAt({ hitIndex }: EngravedDocument, y: number, trackIndex: number): Span {
  const staves = systemAt(hitIndex, y)?.staves.filter((staff) => staff.trackIndex === trackIndex) ?? [];
  return { start: staves[0]?.top ?? y, end: staves.at(-1)?.bottom ?? y };
}

/**
 * The scroll offset that shows a span whole, and the first of the frames around it, from the side where it was hidden,
 * that fits with it; the current one when the span is in view.
 */
function scrolledTo(span: Span, frames: readonly Span[], offset: number, viewport: number): number {
  if (span.start < offset) {
    const frame = frames.find(({ start }) => span.end - start <= viewport) ?? span;
    return Math.floor(Math.min(frame.start, span.start));
  }
  if (span.end > offset + viewport) {
    const frame = frames.find(({ end }) => end - span.start <= viewport) ?? span;
    return Math.ceil(Math.max(frame.end, span.end) - viewport);
  }
  return offset;
}
