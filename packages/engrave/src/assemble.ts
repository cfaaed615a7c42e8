/*
 * Lays the primitives of header, systems and pages end to end and records which stretch belongs to
 * which system or page. One running count gives all the ranges, so the systems have to be appended
 * before the pages and in their own order. The aligned systems also go into the address index.
 */
import {
  type EngravedPage,
  type EngravedSystem,
  inPlace,
  type Primitive,
  type PrimitiveSegment,
} from "@quavrelle/paint";
import { buildAddressIndex } from "./address-index.ts";
import { drawingHash } from "./drawing-hash.ts";
import type { EmittedPage } from "./pages.ts";
import type { AlignedSystem } from "./types/aligned.ts";
import type { AddressIndex, EmittedSystem } from "./types/document.ts";

export interface PlacedHeader {
  /** They count from the first system's top. */
  readonly primitives: readonly Primitive[];
  /** Pixels in the document. */
  readonly y: number;
  readonly height: number;
}

interface AssembledScore {
  readonly segments: readonly PrimitiveSegment[];
  readonly systems: readonly EngravedSystem[];
  readonly pages: readonly EngravedPage[];
  readonly addressIndex: AddressIndex;
}

/** Joins header, systems and pages into one display list. The first system owns the header. */
export function assemble(
  systems: readonly { readonly aligned: AlignedSystem; readonly emitted: EmittedSystem }[],
  trackCount: number,
  barCount: number,
  header: PlacedHeader | undefined,
  pages: readonly EmittedPage[],
  pxPerSpace: number,
): AssembledScore {
  const segments: PrimitiveSegment[] = [];
  let count = 0;
  const append = (segment: PrimitiveSegment) => {
    segments.push(segment);
    count += segment.primitives.length;
  };

  const engravedSystems = systems.map(({ aligned, emitted }, index): EngravedSystem => {
    // A range includes `begin` and leaves out `end`. With a header of 3 primitives and systems of
    // 10 and 5, the ranges are 0 to 13 and 13 to 18.
    const begin = count;
    // The header's digest also goes into this system's content key, which would otherwise stay the
    // same when only the header changes.
    const ownHeader = index === 0 ? header : undefined;
    if (ownHeader) append(inPlace(ownHeader.primitives));
    for (const segment of emitted.segments) append(segment);
    // With the header at 20 and a system at 120 that is 200 high, the record starts at 20 and is
    // 300 high, while `originY` stays 120.
    const y = ownHeader?.y ?? aligned.y;
    return {
      y,
      height: aligned.y + aligned.height - y,
      originY: aligned.y,
      firstBar: aligned.firstBar,
      lastBar: aligned.lastBar,
      begin,
      end: count,
      contentKey: ownHeader
        ? `${drawingHash(ownHeader.primitives).digest()}|${emitted.contentKey}`
        : emitted.contentKey,
    };
  });

  const engravedPages = pages.map(({ primitives, ...page }): EngravedPage => {
    const begin = count;
    append(inPlace(primitives));
    return { ...page, begin, end: count };
  });

  return {
    segments,
    systems: engravedSystems,
    pages: engravedPages,
    addressIndex: buildAddressIndex(
      systems.map(({ aligned }) => aligned),
      trackCount,
      barCount,
      pxPerSpace,
    ),
  };
}
