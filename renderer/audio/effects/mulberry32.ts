/**
 * The Mulberry32 generator: numbers from 0 up to 1, the same ones for the same seed on every machine.
 * All impulse responses draw their noise from it, so that a pedal sounds the same every time.
 */
export function createMulberry32(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let x = state;
    x = Math.imul(x ^ (x >>> 15), x | 1);
    x ^= x + Math.imul(x ^ (x >>> 7), x | 61);
    return ((x ^ (x >>> 14)) >>> 0) / 2 ** 32;
  };
}
