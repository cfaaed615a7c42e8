import type { EngravedAddress, EngravedDocument } from "@quavrelle/engrave";
import { lowerBound } from "@quavrelle/paint";
import { addressBars, addressGeometry } from "./address-geometry.ts";

export interface ScrollPosition {
  readonly top: number;
  readonly left: number;
}

/** A beat, and where it stood from the viewport's top left corner. */
interface ScrollAnchor {
  readonly address: EngravedAddress;
  readonly offset: number;
  readonly offsetX: number;
}

/** The first bar of the topmost system in view; of the bars in view when scrolled sideways. */
export function topVisibleBarOf(
  { systems, hitIndex }: EngravedDocument,
  { top, left }: ScrollPosition,
): number {
  const system = systems[lowerBound(systems, ({ y, height }) => y + height > top)] ?? systems[0];
  const firstBar = system?.firstBar ?? 0;
  if (left <= 0) return firstBar;
  return hitIndex.systems[0]?.bars.find((bar) => bar.end > left)?.barIndex ?? firstBar;
}

/**
 * What to hold on to while the layout changes. Null when nothing is drawn in the topmost bar, and at the
 * document's very start: who reads there sees the title, which must not slip away as it grows.
 */
export function takeScrollAnchor(document: EngravedDocument, scroll: ScrollPosition): ScrollAnchor | null {
  if (scroll.top <= 0 && scroll.left <= 0) return null;
  const barIndex = topVisibleBarOf(document, scroll);
  for (const trackIndex of document.addressIndex.tracks.keys()) {
    const voices = addressBars(document.addressIndex, trackIndex)?.[barIndex]?.voices ?? [];
    const voiceIndex = voices.findIndex((voice) => voice.beats.length > 0);
    if (voiceIndex < 0) continue;
    const address = { trackIndex, barIndex, voiceIndex, beatIndex: 0 };
    const rect = addressGeometry(document.addressIndex, address);
    return rect && { address, offset: rect.y - scroll.top, offsetX: rect.x - scroll.left };
  }
  return null;
}

/** Where to scroll so that the anchor stands where it stood; null when it is no longer drawn. */
export function scrollPositionFor(document: EngravedDocument, anchor: ScrollAnchor): ScrollPosition | null {
  const rect = addressGeometry(document.addressIndex, anchor.address);
  return rect && { top: Math.max(0, rect.y - anchor.offset), left: Math.max(0, rect.x - anchor.offsetX) };
}
