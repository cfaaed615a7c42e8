export const peak = (samples: Float32Array): number =>
  samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);

/** The effective level between two times, in dB. */
export function level(samples: Float32Array, rate: number, from: number, to: number): number {
  const part = samples.subarray(from * rate, to * rate);
  return 10 * Math.log10(part.reduce((sum, sample) => sum + sample * sample, 1e-30) / part.length);
}

/** How far the samples lie off zero on the whole. They fade in and out, so that no wave counts in part. */
export const offset = (samples: Float32Array): number =>
  Math.abs(
    samples.reduce((sum, sample, i) => sum + sample * (1 - Math.cos((2 * Math.PI * i) / samples.length)), 0),
  ) / samples.length;

function phaseAt(samples: Float32Array, rate: number, hz: number, from: number, seconds: number): number {
  const start = Math.round(from * rate);
  const length = Math.round(seconds * rate);
  let real = 0;
  let imaginary = 0;
  for (let i = 0; i < length; i++) {
    const angle = (2 * Math.PI * hz * (start + i)) / rate;
    const x = samples[start + i]! * (1 - Math.cos((2 * Math.PI * i) / length));
    real += x * Math.cos(angle);
    imaginary -= x * Math.sin(angle);
  }
  return Math.atan2(imaginary, real);
}

/**
 * How many cents the partial near `hz` is sharp of it, between two times: by how far its phase moves from the
 * first half to the second. The halves must be short enough for less than half a turn.
 */
export function centsOff(samples: Float32Array, rate: number, hz: number, from: number, to: number): number {
  const half = (to - from) / 2;
  const turn = phaseAt(samples, rate, hz, from + half, half) - phaseAt(samples, rate, hz, from, half);
  const wrapped = turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI));
  return 1200 * Math.log2(1 + wrapped / (2 * Math.PI * half * hz));
}

/** The largest step from one sample to the next. */
export function steepest(samples: Float32Array): number {
  let highest = 0;
  for (let i = 1; i < samples.length; i++)
    highest = Math.max(highest, Math.abs(samples[i]! - samples[i - 1]!));
  return highest;
}
