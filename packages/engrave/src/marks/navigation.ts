import { DIRECTION_TEXTS, type Direction } from "@quavrelle/model";
import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { glyphHeight, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import { AboveBand, type MeasureMark, type TextBlock } from "../types/marks.ts";
import { bandGlyph, bandLine, bandTextY } from "./bands.ts";
import { barLinesWidth, headX, PHRASE_GAP } from "./texts.ts";

const PLACE = { side: "above", band: AboveBand.direction } as const;

/** Segno, coda and the instructions to jump there, which never leave their bar. */
export const navigation: MeasureMark = (_, { masterBar }, metrics) => {
  const layout = measureNavigation(masterBar.context.directions, metrics);
  const { width, height } = layout;
  if (height === 0) return null;
  return {
    bands: [{ ...PLACE, height }],
    texts: (scene) => navigationBlocks(layout, scene),
    room: (bar) => barLinesWidth(bar) + width,
  };
};

/** Places to jump to, each a row of glyphs, and the instructions to jump. */
interface NavigationLayout {
  readonly targets: readonly (readonly GlyphName[])[];
  readonly jumps: readonly string[];
  readonly height: number;
  /** Of all that stands beside each other. */
  readonly width: number;
}

const NO_NAVIGATION: NavigationLayout = { targets: [], jumps: [], height: 0, width: 0 };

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

const targetHeight = (glyphs: readonly GlyphName[], size: number): number =>
  Math.max(0, ...glyphs.map(glyphHeight)) * size;

const targetWidth = (glyphs: readonly GlyphName[], size: number): number =>
  glyphs.reduce((sum, name) => sum + glyphAdvance(name), 0) * size;

const jumpWidth = (jump: string, metrics: EngraveMetrics): number =>
  textWidth(jump, metrics.directionTextSize, metrics.textAdvanceRatios);

export function measureNavigation(
  directions: readonly Direction[] | undefined,
  metrics: EngraveMetrics,
): NavigationLayout {
  if (!directions) return NO_NAVIGATION;
  const targets = TARGETS.filter(([target]) => directions.includes(target)).map(([, glyphs]) => glyphs);
  const jumps = JUMPS.filter((jump) => directions.includes(jump)).map((jump) => TEXTS[jump]);
  if (targets.length === 0 && jumps.length === 0) return NO_NAVIGATION;
  const padding = metrics.effectBandPadding;
  const targetsHeight = targets.reduce(
    (sum, glyphs) => sum + targetHeight(glyphs, metrics.directionGlyphScale) + padding,
    0,
  );
  const jumpsHeight = jumps.length * (metrics.directionTextSize + padding);
  const targetWidths = targets.map((glyphs) => targetWidth(glyphs, metrics.directionGlyphScale) + PHRASE_GAP);
  const jumpWidths = jumps.map((jump) => jumpWidth(jump, metrics));
  return {
    targets,
    jumps,
    height: Math.max(targetsHeight, jumpsHeight),
    width: Math.max(0, ...targetWidths) + Math.max(0, ...jumpWidths),
  };
}

/** The places to jump to stand where the bar begins, the instructions to jump where it ends. */
function navigationBlocks(
  { targets, jumps }: NavigationLayout,
  { bar, staff, metrics, pxPerSpace: px }: StaffBarScene,
): readonly TextBlock[] {
  const gap = metrics.effectBandPadding * px;
  const firstLine = bandLine(staff, PLACE, gap);
  const blocks: TextBlock[] = [];

  const glyphSize = metrics.directionGlyphScale * px;
  const leftX = headX(bar, px);
  let bottom = firstLine;
  for (const glyphs of targets.toReversed()) {
    const lineY = bottom;
    const width = targetWidth(glyphs, glyphSize);
    const draw = (x: number) =>
      glyphs.map((name, index) => bandGlyph(name, x + (index * width) / glyphs.length, lineY, glyphSize));
    const top = bottom - targetHeight(glyphs, glyphSize);
    blocks.push({ x: leftX, leastX: leftX, width, top, bottom, draw });
    bottom = top - gap;
  }

  const textSize = metrics.directionTextSize * px;
  const rightX = bar.x + bar.width - bar.ornaments.right.width * px;
  bottom = firstLine;
  for (const jump of jumps.toReversed()) {
    const textY = bandTextY(bottom, textSize);
    const width = jumpWidth(jump, metrics) * px;
    const draw = (x: number) => [text(jump, x + width, textY, textSize, "end")];
    blocks.push({
      x: rightX - width,
      leastX: bar.x,
      width,
      top: bottom - textSize,
      bottom,
      isPhrase: true,
      draw,
    });
    bottom -= textSize + gap;
  }
  return blocks;
}
