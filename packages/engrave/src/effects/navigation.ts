/*
 * Turns the directions of a bar into two stacks of marks, glyphs for the places to jump to and
 * texts for the jumps. Measuring filters and orders them and gives their height in staff spaces;
 * emitting draws the same lists in pixels, from the row nearest the staff upwards. Both add one
 * padding per row, so the two sums must change together.
 */
import { DIRECTION_TEXTS, type Direction } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyphHeight, text } from "../draw.ts";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand } from "../types/bands.ts";
import type { NavigationLayout } from "../types/effects.ts";
import { bandGlyph, bandLine, bandTextY } from "./band-line.ts";

export const NO_NAVIGATION: NavigationLayout = { targets: [], jumps: [], height: 0 };

/** Both lists in the order in which their marks are stacked, the last one nearest to the staff. */
const TARGETS: readonly (readonly [Direction, readonly GlyphName[]])[] = [
  ["segnoSegno", ["segno", "segno"]],
  ["segno", ["segno"]],
  ["doubleCoda", ["coda", "coda"]],
  ["coda", ["coda"]],
];
const JUMPS: readonly Direction[] = [
  "fine",
  "daDoubleCoda",
  "daCoda",
  "dalSegnoSegno",
  "dalSegnoSegnoAlCoda",
  "dalSegnoSegnoAlDoubleCoda",
  "dalSegnoSegnoAlFine",
  "dalSegno",
  "dalSegnoAlCoda",
  "dalSegnoAlDoubleCoda",
  "dalSegnoAlFine",
  "daCapo",
  "daCapoAlCoda",
  "daCapoAlDoubleCoda",
  "daCapoAlFine",
];

/** As players read them in a score. */
const TEXTS: Readonly<Record<Direction, string>> = {
  ...DIRECTION_TEXTS,
  daCoda: "To Coda",
  daDoubleCoda: "To Double Coda",
};

/**
 * The size sets the unit of the result: the bare scale gives staff spaces, the scale in pixels
 * gives pixels. An empty list has height 0.
 */
const targetHeight = (glyphs: readonly GlyphName[], size: number): number =>
  Math.max(0, ...glyphs.map(glyphHeight)) * size;

/** Segno, coda and the instructions to jump there. */
export function measureNavigation(
  directions: readonly Direction[] | undefined,
  metrics: EngraveMetrics,
): NavigationLayout {
  if (!directions) return NO_NAVIGATION;
  // Walking the fixed lists instead of the song's keeps the stacking order and drops repeats:
  // dalSegno before fine in the song still puts the fine text above the other.
  const targets = TARGETS.filter(([target]) => directions.includes(target)).map(([, glyphs]) => glyphs);
  const jumps = JUMPS.filter((jump) => directions.includes(jump)).map((jump) => TEXTS[jump]);
  if (targets.length === 0 && jumps.length === 0) return NO_NAVIGATION;
  const padding = metrics.effectBandPadding;
  const targetsHeight = targets.reduce(
    (sum, glyphs) => sum + targetHeight(glyphs, metrics.directionGlyphScale) + padding,
    0,
  );
  const jumpsHeight = jumps.length * (metrics.directionTextSize + padding);
  // The stacks stand side by side in one band, so the taller one decides.
  return { targets, jumps, height: Math.max(targetsHeight, jumpsHeight) };
}

/** The places to jump to stand where the bar begins, the instructions to jump where it ends. */
export function emitNavigation(
  { targets, jumps }: NavigationLayout,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (targets.length === 0 && jumps.length === 0) return [];
  const { left, right } = bar.ornaments;
  const gap = metrics.effectBandPadding * pxPerSpace;
  const firstLine = bandLine(staff, { side: "above", band: AboveBand.direction }, gap);
  const primitives: Primitive[] = [];

  const glyphSize = metrics.directionGlyphScale * pxPerSpace;
  let lineY = firstLine;
  // The last row is placed first, on the line nearest the staff, and each further row moves up
  // because y grows downwards.
  for (const glyphs of targets.toReversed()) {
    let x = bar.x + (left?.width ?? 0) * pxPerSpace;
    for (const name of glyphs) {
      primitives.push(bandGlyph(name, x, lineY, glyphSize));
      x += glyphAdvance(name) * glyphSize;
    }
    lineY -= targetHeight(glyphs, glyphSize) + gap;
  }

  const textSize = metrics.directionTextSize * pxPerSpace;
  // The text ends here and grows to the left, clear of the ornament at the bar's right.
  const rightX = bar.x + bar.width - right.width * pxPerSpace;
  lineY = firstLine;
  for (const jump of jumps.toReversed()) {
    primitives.push(text(jump, rightX, bandTextY(lineY, textSize), textSize, "end"));
    lineY -= textSize + gap;
  }
  return primitives;
}
