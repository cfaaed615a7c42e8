import { type PaintableDocument, visibleSystemRange } from "./document.ts";
import { type Painter, type PaintTransform, paintPrimitive, type Rect } from "./painter.ts";
import { placedPrimitives } from "./segments.ts";
import type { PaintTheme } from "./theme.ts";

/** The part of the document to paint, and where it lands on the device. */
export interface PaintTarget {
  readonly clip: Rect;
  readonly transform: PaintTransform;
}

/**
 * Paints the systems that meet the clip, each in a frame of its own; one empty frame when none does.
 * Page footers belong to pages and are not painted here.
 */
export function paintDocument(
  document: PaintableDocument,
  painter: Painter,
  { clip, transform }: PaintTarget,
  theme: PaintTheme,
): void {
  const range = visibleSystemRange(document.systems, clip.y, clip.y + clip.height);
  if (range.begin === range.end) {
    painter.begin(clip, transform);
    painter.end();
    return;
  }
  for (const system of document.systems.slice(range.begin, range.end)) {
    painter.begin({ ...clip, y: clip.y - system.originY }, { ...transform, y: transform.y + system.originY });
    try {
      for (const primitive of placedPrimitives(system.segments)) paintPrimitive(painter, primitive, theme);
    } finally {
      painter.end();
    }
  }
}
