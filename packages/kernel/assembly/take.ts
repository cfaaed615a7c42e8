/** Hz. Nothing can be told from a slower rate. */
export const LOWEST_RATE: f64 = 1000;

/** Samples that a whole pluck or drum hit may have: five seconds at the highest rates. */
export const TAKE_CAPACITY: i32 = 960000;

/** Whole plucks and drum hits are written here as 32-bit floats, each over the one before. */
export const take: usize = memory.data(960000 * 4, 16);

export function sampleOf(index: i32): f64 {
  return <f64>load<f32>(take + ((<usize>index) << 2));
}

export function setSample(index: i32, x: f64): void {
  store<f32>(take + ((<usize>index) << 2), <f32>x);
}

/** Lets the last samples fade. */
export function fadeOut(count: i32, length: f64): void {
  for (let i = max(count - <i32>length, 0); i < count; i++) {
    const left = <f64>(count - i) / length;
    setSample(i, sampleOf(i) * left * left);
  }
}
