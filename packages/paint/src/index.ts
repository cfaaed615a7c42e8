export { type CanvasContext, CanvasPainter } from "./canvas-painter.ts";
export {
  type EngravedPage,
  type EngravedSystem,
  type PaintableDocument,
  type StaffLines,
  visibleSystemRange,
} from "./document.ts";
export { type GlyphName, glyphAdvance, glyphMetrics, glyphOutline, isGlyphName } from "./glyphs.ts";
export { movePrimitive } from "./move-primitive.ts";
export { renderContinuousSvg, renderDocumentSvg } from "./page-drawings.ts";
export type { PaintTarget } from "./paint-document.ts";
export { paintPrimitive, type Rect } from "./painter.ts";
export type {
  CurvePrimitive,
  CurveSegment,
  GlyphPrimitive,
  LinePrimitive,
  Point,
  Primitive,
  PrimitiveRole,
  TextAnchor,
  TextPrimitive,
} from "./primitives.ts";
export { inPlace, type PrimitiveSegment, placedPrimitives } from "./segments.ts";
export { DEFAULT_PAINT_THEME, type PaintTheme, themeKey } from "./theme.ts";
