const POINTS = 4096;

/** The largest level that the curve bends; it comes in divided by this. */
export const SOFT_CLIP_SPAN = 8;

/** Levels up to here pass unchanged. */
const KNEE = 0.7;

/** The curve of a wave shaper that bends loud peaks smoothly towards 1 instead of cutting them off. */
export const softClipCurve = (): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: POINTS }, (_, point) => {
    const level = ((point / (POINTS - 1)) * 2 - 1) * SOFT_CLIP_SPAN;
    const height = Math.abs(level);
    const bent = height <= KNEE ? height : KNEE + (1 - KNEE) * Math.tanh((height - KNEE) / (1 - KNEE));
    return Math.sign(level) * bent;
  });
