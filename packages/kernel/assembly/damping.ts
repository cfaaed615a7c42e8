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

/** What a one-pole low-pass with this pole makes of an angle: the two parts of a complex number. */
export function smoothedReal(pole: f64, angle: f64): f64 {
  const cosine = Math.cos(angle);
  return ((1 - pole) * (1 - pole * cosine)) / (1 - 2 * pole * cosine + pole * pole);
}

export function smoothedImaginary(pole: f64, angle: f64): f64 {
  return (-(1 - pole) * pole * Math.sin(angle)) / (1 - 2 * pole * Math.cos(angle) + pole * pole);
}
