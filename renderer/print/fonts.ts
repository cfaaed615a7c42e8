import { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics, type TextAdvanceRatios } from "@quavrelle/engrave";

/** What all words on paper are set in. */
export const TEXT_FAMILY = "Arial, Helvetica, sans-serif";

/** The engraver's metrics with the widths of the font that is printed. The page's fonts must be loaded. */
export const printMetrics = (): EngraveMetrics => ({
  ...DEFAULT_ENGRAVE_METRICS,
  textAdvanceRatios: advanceRatiosFrom(canvasAdvance(TEXT_FAMILY, MEASURED_SIZE), MEASURED_SIZE),
});

const MEASURED_SIZE = 100;

/** Measures with the font as the page would draw it. */
function canvasAdvance(family: string, size: number): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return () => Number.NaN;
  context.font = `${size}px ${family}`;
  return (text) => context.measureText(text).width;
}

/** The width of a text at a fixed font size, in pixels; not a number when it cannot be measured. */
type MeasureText = (text: string) => number;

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

const SAMPLES = {
  latin: "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz",
  digit: "0123456789",
} as const;
