import type { Primitive } from "@quavrelle/paint";
import type { AlignedStaff, PlacedPrefix } from "../types/aligned.ts";
import type { StandardContext } from "../types/context.ts";
import type { KeySignatureLayout, StandardPrefixLayout } from "../types/furniture.ts";

/** Clef and key signature of a bar of standard notation. */
export function measureStandardPrefix(
  _context: StandardContext,
  _lineCount: number,
): StandardPrefixLayout | null {
  return null;
}

/** What clef and key signature take on top at the head of a system. */
export const standardPrefixLeadWidth = (prefix: StandardPrefixLayout): number =>
  Math.max(0, prefix.widthAtSystemHead - prefix.width);

/** The next bar's key signature; null when it stays the same. */
export function measureCourtesyKeySignature(_context: StandardContext): KeySignatureLayout | null {
  return null;
}

/** What of a prefix shows where the bar stands. */
export function placePrefix(
  layout: StandardPrefixLayout | null,
  atSystemHead: boolean,
  pxPerSpace: number,
): PlacedPrefix | null {
  return (
    layout && {
      layout,
      showClef: atSystemHead || layout.clefInSystem,
      showKeySignature: atSystemHead || layout.keySignatureInSystem,
      width: (atSystemHead ? layout.widthAtSystemHead : layout.width) * pxPerSpace,
    }
  );
}

/** Clef and key signature from x on. */
export function emitStandardPrefix(
  _prefix: PlacedPrefix | null,
  _x: number,
  _staff: AlignedStaff,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}

/** The next bar's key signature, ending at `rightX`. */
export function emitCourtesyKeySignature(
  _courtesy: KeySignatureLayout | null,
  _rightX: number,
  _staff: AlignedStaff,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
