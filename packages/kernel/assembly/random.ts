/** Spreads a seed over all bits, so that neighbouring seeds give unrelated noise. */
export function scramble(seed: u32): u32 {
  let x = seed + 0x9e3779b9;
  x = (x ^ (x >> 16)) * 0x85ebca6b;
  x = (x ^ (x >> 13)) * 0xc2b2ae35;
  return x ^ (x >> 16);
}

/** The generator's next state. Its upper bits are the random ones. */
export function nextRandom(state: u32): u32 {
  return state * 1664525 + 1013904223;
}

/** A generator's state as a number between -1 and 1. */
export function bipolar(state: u32): f64 {
  return <f64>(<i32>state) * (1.0 / 2147483648.0);
}
