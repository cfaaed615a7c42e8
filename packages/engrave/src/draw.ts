import {
  type GlyphName,
  type GlyphPrimitive,
  glyphMetrics,
  type LinePrimitive,
  type Point,
  type PrimitiveRole,
  type TextAnchor,
  type TextPrimitive,
} from "@quavrelle/paint";

/** Short forms of the primitives that the emitters write most. Pixels, role "main" unless said. */
export function glyph(
  name: GlyphName,
  x: number,
  y: number,
  size: number,
  role: PrimitiveRole = "main",
): GlyphPrimitive {
  return { kind: "glyph", role, x, y, glyph: name, size };
}

export function line(
  x: number,
  y: number,
  x2: number,
  y2: number,
  thickness: number,
  role: PrimitiveRole = "main",
): LinePrimitive {
  return { kind: "line", role, x, y, x2, y2, thickness };
}

/** A text whose vertical middle is at y. */
export function text(
  content: string,
  x: number,
  y: number,
  size: number,
  anchor?: TextAnchor,
  role: PrimitiveRole = "main",
): TextPrimitive {
  const primitive = { kind: "text", role, x, y, text: content, size } as const;
  return anchor ? { ...primitive, anchor } : primitive;
}

/** A glyph whose ink is centred on (x, y) vertically, and its advance horizontally. */
export function centeredGlyph(name: GlyphName, x: number, y: number, size: number): GlyphPrimitive {
  const { advance, bbox } = glyphMetrics(name);
  return glyph(name, x - (advance / 2) * size, y - ((bbox.y0 + bbox.y1) / 2) * size, size);
}

/** Height of a glyph's ink in staff spaces. */
export function glyphHeight(name: GlyphName): number {
  const { bbox } = glyphMetrics(name);
  return bbox.y1 - bbox.y0;
}

/** Horizontal dashes from x1 to x2, the last one cut there. None when there is no room. */
export function dashedRun(
  x1: number,
  x2: number,
  y: number,
  { dash, gap, thickness }: { readonly dash: number; readonly gap: number; readonly thickness: number },
): LinePrimitive[] {
  const dashes: LinePrimitive[] = [];
  if (!(dash + gap > 0)) return dashes;
  for (let x = x1; x < x2; x += dash + gap) dashes.push(line(x, y, Math.min(x + dash, x2), y, thickness));
  return dashes;
}

export const point = (x: number, y: number): Point => ({ x, y });
