/**
 * Writes src/glyph-table.ts, the outlines and sizes of every music glyph that the score uses, so that neither
 * builds nor the program need the font. Run it when glyph-codepoints.json gets a new name:
 *
 *   mkdir /tmp/font && cd /tmp/font && npm init -y && npm install @vexflow-fonts/bravura@1.0.2 opentype.js@2.0.2
 *   node packages/paint/tools/make-glyph-table.mjs /tmp/font
 */
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { resolve } from "node:path";

const installed = createRequire(resolve(process.argv[2] ?? ".", "package.json"));
const opentype = installed("opentype.js");
const fontFile = installed.resolve("@vexflow-fonts/bravura/bravura.otf");
const metadata = JSON.parse(readFileSync(installed.resolve("@vexflow-fonts/bravura/metadata.json"), "utf8"));
const codePoints = JSON.parse(readFileSync(new URL("glyph-codepoints.json", import.meta.url), "utf8"));

const fontBytes = readFileSync(fontFile);
const font = opentype.parse(
  fontBytes.buffer.slice(fontBytes.byteOffset, fontBytes.byteOffset + fontBytes.length),
);

const spacesPerEm = 4;
const down = (y) => (y === 0 ? 0 : -y);

const rows = Object.entries(codePoints).map(([name, hex]) => {
  const {
    bBoxSW: [left, bottom],
    bBoxNE: [right, top],
  } = metadata.glyphBBoxes[name];
  const box = [left, down(top), right, down(bottom)].join(", ");
  const outline = font
    .charToGlyph(String.fromCodePoint(Number.parseInt(hex, 16)))
    .getPath(0, 0, spacesPerEm)
    // Its optimizer drops short last corners.
    .toPathData({ decimalPlaces: 3, flipY: false, optimize: false })
    .replace(/\d+\.\d+/g, (number) => String(Number(number)));
  if (!outline) throw new Error(`No outline for ${name}`);
  return `  ${name}: g(${metadata.glyphAdvanceWidths[name]}, ${box}, "${outline}"),`;
});

writeFileSync(
  new URL("../src/glyph-table.ts", import.meta.url),
  `// biome-ignore-all format: written by tools/make-glyph-table.mjs, never by hand
// Outline data under the SIL Open Font License 1.1, see ../glyphs-license.txt.

/** Lengths are staff spaces from the glyph's origin, y grows downwards. */
interface GlyphShape {
  readonly advance: number;
  /** Box of the ink: y0 is its top edge. */
  readonly bbox: { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number };
  /** The outline as SVG path data. */
  readonly d: string;
}

const g = (advance: number, x0: number, y0: number, x1: number, y1: number, d: string): GlyphShape => ({
  advance,
  bbox: { x0, y0, x1, y1 },
  d,
});

const GLYPH_TABLE = {
${rows.join("\n")}
} satisfies Record<string, GlyphShape>;
`,
);
