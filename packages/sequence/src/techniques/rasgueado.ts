import type { Rasgueado } from "@quavrelle/model";

interface Stroke {
  /** Its length in proportion to the others. */
  readonly ratio: number;
  /** Absent: all strings together. */
  readonly direction?: "down" | "up";
}

/** "480↓ 480↑": lengths and directions. */
const strokes = (text: string): readonly Stroke[] =>
  text.split(" ").map((stroke) => ({
    ratio: Number.parseInt(stroke, 10),
    ...(stroke.endsWith("↓") && { direction: "down" }),
    ...(stroke.endsWith("↑") && { direction: "up" }),
  }));

/** The strokes that share the time of a beat. */
export const RASGUEADO_PATTERNS: Readonly<Record<Rasgueado, readonly Stroke[]>> = {
  ii: strokes("480↓ 480↑"),
  mi: strokes("480↓ 480↓"),
  miiTriplet: strokes("160↓ 160↓ 160↑"),
  miiAnapaest: strokes("240↓ 240↓ 480↑"),
  pmpTriplet: strokes("160↑ 160↓ 160↓"),
  pmpAnapaest: strokes("80↑ 80↓ 160↓"),
  peiTriplet: strokes("160↑ 160↓ 160↓"),
  peiAnapaest: strokes("240↑ 240↓ 480↓"),
  paiTriplet: strokes("160↑ 160↓ 160↓"),
  paiAnapaest: strokes("240↑ 240↓ 480↓"),
  amiTriplet: strokes("160↓ 160↓ 160↓"),
  amiAnapaest: strokes("80↓ 80↓ 160↓"),
  ppp: strokes("80 80↓ 160↑"),
  amii: strokes("80↓ 80↓ 80↓ 480↑"),
  amip: strokes("80↓ 80↓ 80↓ 480↑"),
  eami: strokes("240↓ 240↓ 240↓ 240↓"),
  eamii: strokes("48↓ 48↓ 48↓ 48↓ 48↑"),
  peami: strokes("48↓ 48↓ 48↓ 48↓ 48↑"),
};
