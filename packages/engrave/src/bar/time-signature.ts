import type { Primitive } from "@quavrelle/paint";
import type { AlignedStaff } from "../types/aligned.ts";
import type { StaffBarContext } from "../types/context.ts";
import type { TimeSignatureLayout } from "../types/furniture.ts";

/** The time signature of a bar; null where it does not change. */
export function measureTimeSignature(
  _context: Pick<StaffBarContext, "timeSignature" | "lineCount" | "masterBar">,
): TimeSignatureLayout | null {
  return null;
}

/** A time signature that ends at `rightX`. */
export function emitTimeSignature(
  _layout: TimeSignatureLayout | null,
  _rightX: number,
  _staff: AlignedStaff,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
