import type { StrumDirection } from "@quavrelle/model";
import type { CurveSegment, Primitive } from "@quavrelle/paint";
import { line, point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";

/**
 * The arrow of a strum beside the notes it sweeps over, wavy for an arpeggio. A downward strum begins at the low
 * strings, which stand at the bottom, so its arrow points up.
 */
export function emitStrum(
  x: number,
  direction: StrumDirection,
  notes: VerticalSpan,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const size = metrics.strumArrowSize * px;
  // A single note has no height, but the arrow needs some to be one.
  const missing = Math.max(0, 2 * size - (notes.bottom - notes.top)) / 2;
  const top = notes.top - missing;
  const bottom = notes.bottom + missing;

  const pointsUp = direction === "down" || direction === "arpeggioDown";
  const isWavy = direction === "arpeggioUp" || direction === "arpeggioDown";
  const tip = pointsUp ? top : bottom;
  const base = pointsUp ? top + size : bottom - size;
  const shaft = pointsUp ? { top: base, bottom } : { top, bottom: base };
  return [
    ...(isWavy
      ? arpeggioWave(x, shaft, metrics, px)
      : [line(x, shaft.top, x, shaft.bottom, metrics.strumThickness * px)]),
    {
      kind: "path",
      role: "main",
      points: [point(x, tip), point(x - size / 2, base), point(x + size / 2, base)],
      mode: "fill",
      thickness: 0,
    },
  ];
}

/** From y to y. Pixels. */
interface VerticalSpan {
  readonly top: number;
  readonly bottom: number;
}

/** A wavy line downwards; nothing without height. */
function arpeggioWave(
  x: number,
  { top, bottom }: VerticalSpan,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const height = bottom - top;
  if (height <= 0) return [];
  const count = Math.max(1, Math.round(height / (metrics.arpeggioWavePeriod * px)));
  const step = height / count;
  const amplitude = metrics.arpeggioWaveAmplitude * px;
  const segments = Array.from({ length: count }, (_, index): CurveSegment => {
    const start = top + index * step;
    const side = index % 2 === 0 ? x + amplitude : x - amplitude;
    return {
      control1: point(side, start + step / 3),
      control2: point(side, start + (step * 2) / 3),
      to: point(x, start + step),
    };
  });
  const thickness = metrics.strumThickness * px;
  return [{ kind: "curve", role: "main", start: point(x, top), segments, mode: "stroke", thickness }];
}
