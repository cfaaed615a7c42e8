import { DEFAULT_ENGRAVE_METRICS, type TextAdvanceRatios } from "@quavrelle/engrave";

/** The width of a text at a fixed font size, in pixels; not a number when it cannot be measured. */
type MeasureText = (text: string) => number;

const SAMPLES = {
  latin: "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz",
  digit: "0123456789",
} as const;

/** How wide the font's characters are on average, so that printed texts take the room they get. */
export const advanceRatiosFrom = (measure: MeasureText, size: number): TextAdvanceRatios => ({
  ...DEFAULT_ENGRAVE_METRICS.textAdvanceRatios,
  latin: ratioOf("latin", measure, size),
  digit: ratioOf("digit", measure, size),
});

function ratioOf(kind: keyof typeof SAMPLES, measure: MeasureText, size: number): number {
  const width = measure(SAMPLES[kind]);
  if (Number.isFinite(width) && width > 0) return width / (SAMPLES[kind].length * size);
  const fallback = DEFAULT_ENGRAVE_METRICS.textAdvanceRatios[kind];
  console.warn(`[pdf] could not measure "${kind}" advance; using default ${fallback}`);
  return fallback;
}

/** Measures with the font as the page would draw it. */
export function canvasAdvance(family: string, size: number): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return () => Number.NaN;
  context.font = `${size}px ${family}`;
  return (text) => context.measureText(text).width;
}
