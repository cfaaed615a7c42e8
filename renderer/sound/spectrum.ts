/** The lower half of the spectrum of a frame that is faded in and out; `size` is a power of two. */
export function hannMagnitudeSpectrum(frame: Samples, size: number): Float64Array<ArrayBuffer> {
  const real = new Float64Array(size);
  const imaginary = new Float64Array(size);
  const count = Math.min(frame.length, size);
  for (let i = 0; i < count; i += 1) {
    real[i] = frame[i]! * 0.5 * (1 - Math.cos((2 * Math.PI * i) / Math.max(1, count - 1)));
  }
  fftRadix2(real, imaginary);
  return real.slice(0, size / 2).map((value, i) => Math.sqrt(value ** 2 + imaginary[i]! ** 2));
}

/** The strongest frequency of a signal of any length. */
export function spectralPeakMagnitude(signal: Float32Array): number {
  const real = new Float64Array(nextPowerOfTwo(signal.length));
  real.set(signal);
  const imaginary = new Float64Array(real.length);
  fftRadix2(real, imaginary);
  let peak = 0;
  for (let i = 0; i < real.length; i += 1) peak = Math.max(peak, real[i]! ** 2 + imaginary[i]! ** 2);
  return Math.sqrt(peak);
}

/** The smallest power of two that is not below `n`. */
const nextPowerOfTwo = (n: number): number => (n <= 1 ? 1 : 2 ** (32 - Math.clz32(n - 1)));

type Samples = Float32Array | Float64Array;

/** The Fourier transform of `size` (a power of two) complex numbers, in place and not scaled. */
export function fftRadix2(real: Samples, imaginary: Samples): void {
  const size = real.length;
  reorder(real, imaginary);
  for (let block = 2; block <= size; block *= 2) {
    const half = block / 2;
    const stepReal = Math.cos((-2 * Math.PI) / block);
    const stepImaginary = Math.sin((-2 * Math.PI) / block);
    for (let start = 0; start < size; start += block) {
      let wReal = 1;
      let wImaginary = 0;
      for (let a = start; a < start + half; a += 1) {
        const b = a + half;
        const bReal = real[b]! * wReal - imaginary[b]! * wImaginary;
        const bImaginary = real[b]! * wImaginary + imaginary[b]! * wReal;
        real[b] = real[a]! - bReal;
        imaginary[b] = imaginary[a]! - bImaginary;
        real[a]! += bReal;
        imaginary[a]! += bImaginary;
        const turned = wReal * stepReal - wImaginary * stepImaginary;
        wImaginary = wReal * stepImaginary + wImaginary * stepReal;
        wReal = turned;
      }
    }
  }
}

/** Puts every entry where its index leads when its bits are read backwards. */
function reorder(real: Samples, imaginary: Samples): void {
  const size = real.length;
  for (let i = 1, j = 0; i < size; i += 1) {
    let bit = size >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) {
      [real[i], real[j]] = [real[j]!, real[i]!];
      [imaginary[i], imaginary[j]] = [imaginary[j]!, imaginary[i]!];
    }
  }
}
