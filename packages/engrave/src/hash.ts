import type { Point, Primitive } from "@quavrelle/paint";

/**
 * A fast 64-bit hash of numbers and texts, kept in two 32-bit words. It tells drawings and drum kits apart; it
 * protects nothing.
 */
export class Hash {
  private h1 = 3735928559 | 0;
  private h2 = 1103547991 | 0;

  /** Mixes a 32-bit word in. */
  word(word: number): void {
    const a = Math.imul(this.h1 ^ word, 2654435761);
    this.h1 = (a << 13) | (a >>> 19);
    const b = Math.imul(this.h2 ^ word, 1597334677);
    this.h2 = (b << 17) | (b >>> 15);
  }

  text(text: string): void {
    this.word(text.length);
    for (let index = 0; index < text.length; index += 1) this.word(text.charCodeAt(index));
  }

  /** Mixes a number in, rounded to 1/10000. */
  number(value: number): void {
    // Adding 0 turns −0 into 0.
    DOUBLE[0] = Math.floor(value * 10000 + 0.5) / 10000 + 0;
    this.word(WORDS[LOW_WORD]!);
    this.word(WORDS[1 - LOW_WORD]!);
  }

  /** Mixes in all that went into another hash. */
  hash(other: Hash): void {
    this.word(other.h1);
    this.word(other.h2);
  }

  /** The two words as they stand. */
  state(): string[] {
    return [this.h1, this.h2].map((word) => (word >>> 0).toString(36));
  }

  /** The hash of all that was mixed in. */
  digest(): string {
    const { h1, h2 } = this;
    const a = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909);
    const b = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909);
    return (a >>> 0).toString(36) + (b >>> 0).toString(36);
  }
}

const DOUBLE = new Float64Array(1);
const WORDS = new Int32Array(DOUBLE.buffer);
DOUBLE[0] = 1;
/** Which of the two words of a double is the low-order one on this machine. */
const LOW_WORD = WORDS[0] === 0 ? 0 : 1;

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
