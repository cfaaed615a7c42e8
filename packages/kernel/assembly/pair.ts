/** Two numbers that go the same way side by side: what is done to both costs no more than done to one. */
export type Pair = v128;

@inline
export function pair(first: f64, second: f64): Pair {
  return f64x2(first, second);
}

/** The same number twice. */
@inline
export function both(x: f64): Pair {
  return f64x2.splat(x);
}

@inline
export function firstOf(a: Pair): f64 {
  return f64x2.extract_lane(a, 0);
}

@inline
export function secondOf(a: Pair): f64 {
  return f64x2.extract_lane(a, 1);
}

@inline
export function plus(a: Pair, b: Pair): Pair {
  return f64x2.add(a, b);
}

@inline
export function minus(a: Pair, b: Pair): Pair {
  return f64x2.sub(a, b);
}

@inline
export function times(a: Pair, b: Pair): Pair {
  return f64x2.mul(a, b);
}

/**
 * Two delay lines of 32-bit floats that are written together and read wherever each is wanted. Their length is a
 * power of two, and `mask` one less.
 */
@inline
export function readPair(lines: usize, first: i32, second: i32, mask: i32): Pair {
  const one = v128.load32_zero(lines + ((<usize>(first & mask)) << 3));
  return f64x2.promote_low_f32x4(v128.load32_lane(lines + ((<usize>(second & mask)) << 3), one, 1, 4));
}

@inline
export function writePair(lines: usize, index: i32, mask: i32, a: Pair): void {
  v128.store64_lane(lines + ((<usize>(index & mask)) << 3), f32x4.demote_f64x2_zero(a), 0);
}
