import { type GlyphPrimitive, glyphMetrics, type Primitive } from "@quavrelle/paint";
import { glyph, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { NoteAnchor } from "./note-anchors.ts";

interface SlideShape {
  readonly side: "before" | "after";
  readonly rises: boolean;
  readonly isWavy?: true;
}

const SHAPES: ReadonlyMap<string, SlideShape> = new Map<string, SlideShape>([
  ["fromBelow", { side: "before", rises: true }],
  ["fromAbove", { side: "before", rises: false }],
  ["outUp", { side: "after", rises: true }],
  ["outDown", { side: "after", rises: false }],
  ["pickSlideUp", { side: "after", rises: true, isWavy: true }],
  ["pickSlideDown", { side: "after", rises: false, isWavy: true }],
]);

/** A wavy line that climbs or falls by `rise` over a width, in whole waves. */
function emitWave(x: number, y: number, width: number, rise: number, px: number): readonly GlyphPrimitive[] {
  const { advance, bbox } = glyphMetrics("guitarVibratoStroke");
  const step = advance * px;
  const count = Math.max(1, Math.floor(width / step));
  const middle = ((bbox.y0 + bbox.y1) / 2) * px;
  return Array.from({ length: count }, (_, wave) =>
    glyph("guitarVibratoStroke", x + wave * step, y - (rise * wave) / count - middle, px),
  );
}

/** The length of a slide into or out of one note, in staff spaces; 0 for a kind that is not known. */
export function slideMarkWidth(variant: string, metrics: EngraveMetrics): number {
  const shape = SHAPES.get(variant);
  if (!shape) return 0;
  return shape.isWavy ? 2 * metrics.slideWidth : metrics.slideWidth;
}

/** A slide into or out of one note; nothing for a kind that is not known. */
export function emitSlideMark(
  variant: string,
  note: NoteAnchor,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const shape = SHAPES.get(variant);
  if (!shape) return [];
  const width = slideMarkWidth(variant, metrics) * px;
  const rise = metrics.slideRise * px * (shape.rises ? 1 : -1);
  const gap = metrics.onNoteGap * px;
  const x =
    shape.side === "after"
      ? note.x + note.halfWidth + gap
      : (note.preNotesX ?? note.x - note.halfWidth) - gap - width;
  if (shape.isWavy) return emitWave(x, note.y, width, 3 * rise, px);
  return [line(x, note.y + rise, x + width, note.y - rise, metrics.spannerLineThickness * px)];
}
