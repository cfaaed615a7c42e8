/** What is left of a vibration after so many seconds, when it takes `t60` to fall by 60 dB. */
export function remaining(seconds: f64, t60: f64): f64 {
  return Math.pow(10, (-3 * seconds) / t60);
}

/** The pole of a one-pole low-pass whose gain changes by `ratio` (up to 1) from one angle to a higher one. */
export function smoothingFor(ratio: f64, cosine: f64, highCosine: f64): f64 {
  const square = ratio * ratio;
  if (square > 0.9999999) return 0;
  const b = cosine - square * highCosine;
  const c = 1 - square;
  return (b - Math.sqrt(max(b * b - c * c, 0.0))) / c;
}
