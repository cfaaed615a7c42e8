/** A filter of two poles: y = b0·x + b1·x₋₁ + b2·x₋₂ − a1·y₋₁ − a2·y₋₂. */
interface Biquad {
  readonly b0: number;
  readonly b1: number;
  readonly b2: number;
  readonly a1: number;
  readonly a2: number;
}

/** Both together are a Butterworth filter of the fourth order. */
const FOURTH_ORDER_QS = [0.5411961, 1.306563] as const;

/** By the formulas of Robert Bristow-Johnson's Audio EQ Cookbook. */
function biquad(type: "lowpass" | "highpass", sampleRate: number, hz: number, q: number): Biquad {
  const turn = (2 * Math.PI * hz) / sampleRate;
  const alpha = Math.sin(turn) / (2 * q);
  const a0 = 1 + alpha;
  const sign = type === "lowpass" ? 1 : -1;
  const outer = (1 - sign * Math.cos(turn)) / 2 / a0;
  return { b0: outer, b1: sign * 2 * outer, b2: outer, a1: (-2 * Math.cos(turn)) / a0, a2: (1 - alpha) / a0 };
}

/**
 * Writes what of the frame lies around a pitch into `output`: its first partials, without the high ones, which a
 * stiff string sounds too sharp.
 */
export function bandpass(frame: Float32Array, sampleRate: number, hz: number, output: Float32Array): void {
  output.set(frame);
  if (3 * hz < 0.45 * sampleRate)
    for (const q of FOURTH_ORDER_QS) applyInPlace(biquad("lowpass", sampleRate, 3 * hz, q), output);
  applyInPlace(biquad("highpass", sampleRate, 0.7 * hz, Math.SQRT1_2), output);
}

function applyInPlace({ b0, b1, b2, a1, a2 }: Biquad, samples: Float32Array): void {
  let x1 = 0;
  let x2 = 0;
  let y1 = 0;
  let y2 = 0;
  for (let index = 0; index < samples.length; index += 1) {
    const x = samples[index]!;
    const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
    samples[index] = y;
  }
}
