import type { EngravedAddress, EngravedDocument } from "@quavrelle/engrave";
import { leadingCount, type SongModel } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { addressGeometry, addressVoices } from "./address-geometry.ts";

export interface ScrollPosition {
  readonly top: number;
  readonly left: number;
}

/** A beat, and where it stood from the viewport's top left corner. */
export interface ScrollAnchor {
  readonly address: EngravedAddress;
  readonly offset: number;
  readonly offsetX: number;
}

/** The first bar of the topmost system in view; of the bars in view when scrolled sideways. */
export function topVisibleBarOf(
  { systems, hitIndex }: EngravedDocument,
  { top, left }: ScrollPosition,
): number {
  const system = systems[leadingCount(systems, ({ y, height }) => y + height <= top)] ?? systems[0];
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
  const beat = firstBeatOf(document, topVisibleBarOf(document, scroll), scroll.top);
  return (
    beat && { address: beat.address, offset: beat.rect.y - scroll.top, offsetX: beat.rect.x - scroll.left }
  );
}

/** The anchor with its bar, where that stands after bars have come or gone in front of it. */
export function followBar(anchor: ScrollAnchor, before: SongModel, after: SongModel): ScrollAnchor {
  const { trackIndex, barIndex } = anchor.address;
  const barsBefore = before.tracks[trackIndex]?.bars ?? [];
  const barsAfter = after.tracks[trackIndex]?.bars ?? [];
  const bar = barsBefore[barIndex];
  const moved = barIndex + barsAfter.length - barsBefore.length;
  if (!bar || barsAfter[barIndex] === bar || barsAfter[moved] !== bar) return anchor;
  return { ...anchor, address: { ...anchor.address, barIndex: moved } };
}

/** The bar's first beat on the first track that reaches below `top`; on the last one if none does. */
function firstBeatOf({ addressIndex }: EngravedDocument, barIndex: number, top = 0) {
  let found: { readonly address: EngravedAddress; readonly rect: Rect } | null = null;
  for (const trackIndex of addressIndex.tracks.keys()) {
    const voices = addressVoices(addressIndex, trackIndex, barIndex);
    const voiceIndex = voices.findIndex((voice) => voice.beats.length > 0);
    const address = { trackIndex, barIndex, voiceIndex, beatIndex: 0 };
    const rect = addressGeometry(addressIndex, address);
    if (rect) found = { address, rect };
    if (rect && rect.y + rect.height > top) break;
  }
  return found;
}

/**
 * Where to scroll so that the anchor stands where it stood, or its bar on another track when its own is no longer shown;
 * null when nothing of the bar is drawn.
 */
export function scrollPositionFor(document: EngravedDocument, anchor: ScrollAnchor): ScrollPosition | null {
  const { addressIndex } = document;
  const rect =
    addressGeometry(addressIndex, anchor.address) ?? firstBeatOf(document, anchor.address.barIndex)?.rect;
  if (!rect) return null;
  return { top: Math.max(0, rect.y - anchor.offset), left: Math.max(0, rect.x - anchor.offsetX) };
}
