import type { Point, Primitive } from "@quavrelle/paint";
import { Hash } from "./hash.ts";

const KIND_CODES: Readonly<Record<Primitive["kind"], number>> = {
  line: 1,
  text: 2,
  glyph: 3,
  rect: 4,
  path: 5,
  curve: 6,
};

/** Stands before the flags of a text that is anchored or turned. */
const TEXT_FLAGS = 0x7f000000;

function mixPoint(hash: Hash, { x, y }: Point): void {
  hash.number(x);
  hash.number(y);
}

function mixPrimitive(hash: Hash, p: Primitive): void {
  hash.word(KIND_CODES[p.kind]);
  hash.text(p.role);
  switch (p.kind) {
    case "line":
      mixPoint(hash, p);
      hash.number(p.x2);
      hash.number(p.y2);
      hash.number(p.thickness);
      break;
    case "text": {
      mixPoint(hash, p);
      hash.number(p.size);
      hash.text(p.text);
      const anchor = p.anchor === "middle" ? 1 : p.anchor === "end" ? 2 : 0;
      const flags = anchor + (p.orientation === "vertical" ? 4 : 0);
      if (flags !== 0) hash.word(TEXT_FLAGS | flags);
      break;
    }
    case "glyph":
      mixPoint(hash, p);
      hash.number(p.size);
      hash.text(p.glyph);
      break;
    case "rect":
      mixPoint(hash, p);
      hash.number(p.width);
      hash.number(p.height);
      hash.word(p.filled ? 1 : 0);
      hash.number(p.thickness);
      break;
    case "path":
      hash.word(p.points.length);
      for (const point of p.points) mixPoint(hash, point);
      hash.number(p.thickness);
      hash.text(p.mode);
      break;
    case "curve":
      mixPoint(hash, p.start);
      hash.word(p.segments.length);
      for (const segment of p.segments) {
        mixPoint(hash, segment.control1);
        mixPoint(hash, segment.control2);
        mixPoint(hash, segment.to);
      }
      hash.number(p.thickness);
      hash.text(p.mode);
      break;
  }
}

/** Of what is drawn: equal for two lists of primitives exactly when they draw the same. */
export function drawingHash(primitives: readonly Primitive[]): Hash {
  const hash = new Hash();
  for (const primitive of primitives) mixPrimitive(hash, primitive);
  hash.word(primitives.length);
  return hash;
}
