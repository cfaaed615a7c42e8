import { clamp } from "@quavrelle/model";

/** How a knob's turn maps to its value: evenly, or by equal ratios as frequencies are heard. */
export type KnobCurve = "linear" | "log";

export const clamp01 = (x: number): number => clamp(x, 0, 1);

/** Where on its way from 0 to 1 a knob stands. */
export function positionOf(value: number, min: number, max: number, curve: KnobCurve): number {
  if (max <= min) return 0;
  return curve === "log" && min > 0 && value > 0
    ? clamp01(Math.log(value / min) / Math.log(max / min))
    : clamp01((value - min) / (max - min));
}

/** The value at a position from 0 to 1. */
// biome-ignore lint/suspicious/noShadowRestrictedNames: the counterpart of positionOf
export function valueOf(position: number, min: number, max: number, curve: KnobCurve): number {
  const p = clamp01(position);
  return curve === "log" && min > 0 ? min * (max / min) ** p : min + (max - min) * p;
}
