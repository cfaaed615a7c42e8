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

/** What a sign covers. */
export interface Ink {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export function glyphInk({ glyph: name, x, y, size }: GlyphPrimitive): Ink {
  const { x0, x1, y0, y1 } = glyphMetrics(name).bbox;
  return { left: x + x0 * size, right: x + x1 * size, top: y + y0 * size, bottom: y + y1 * size };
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

/** Advance of one character of each class, on average, as a fraction of the text size. */
export interface TextAdvanceRatios {
  readonly latin: number;
  readonly cjk: number;
  readonly digit: number;
}

type CharClass = keyof TextAdvanceRatios;

/** The code points that are as wide as they are high, in ascending ranges with both ends included. */
const WIDE_RANGES: readonly (readonly [number, number])[] = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe10, 0xfe19],
  [0xfe30, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x20000, 0x2fffd],
  [0x30000, 0x3fffd],
];

export function charClassOf(codePoint: number): CharClass {
  if (codePoint >= 0x30 && codePoint <= 0x39) return "digit";
  for (const [first, last] of WIDE_RANGES) {
    if (codePoint < first) return "latin";
    if (codePoint <= last) return "cjk";
  }
  return "latin";
}

/** Characters by their width, in thousandths of the text size: amid those of the common fonts without serifs. */
const LETTER_WIDTHS: readonly (readonly [number, string])[] = [
  [191, "'"],
  [260, "ijl"],
  [278, "I"],
  [300, " !,./:;[\\]|"],
  [350, "()-`ft{}"],
  [389, '*"r'],
  [500, "^Jcksvxyz"],
  [556, "?#$_L"],
  [584, "+<=>abdeghnopqu~"],
  [611, "FTZ"],
  [667, "&ABEKPSVXY"],
  [722, "CDHNRUw"],
  [778, "GOQ"],
  [833, "Mm"],
  [889, "%"],
  [944, "W"],
  [1015, "@"],
];

/** Of the letters A to Z and a to z. */
const AVERAGE_LETTER = 595;

/** The width of a character in average letters; 1 for those that no font is known for. */
const widthInLetters: ReadonlyMap<string, number> = new Map(
  LETTER_WIDTHS.flatMap(([width, characters]) =>
    Array.from(characters, (character) => [character, width / AVERAGE_LETTER] as const),
  ),
);

/** Letters are as wide as without their accents. */
const letterWidth = (character: string): number =>
  widthInLetters.get(character) ?? widthInLetters.get(character.normalize("NFD")[0]!) ?? 1;

/**
 * Width of a text in the unit of `size`. It is measured from a table, so that the same song is laid out alike in
 * every process, without a font.
 */
export function textWidth(text: string, size: number, ratios: TextAdvanceRatios): number {
  let width = 0;
  for (const character of text) {
    const charClass = charClassOf(character.codePointAt(0)!);
    width += ratios[charClass] * (charClass === "latin" ? letterWidth(character) : 1);
  }
  return width * size;
}
