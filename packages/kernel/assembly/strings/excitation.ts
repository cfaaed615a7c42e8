import { Pluck } from "./pluck";
import { bipolar, nextRandom, scramble } from "../random";
import { Timbre } from "./timbre";

const CAPACITY: i32 = 16384;
const buffer: usize = memory.data(16384 * 4, 16);
const pluck = new Pluck();
const timbre = new Timbre();

export function excitation_capacity(): i32 {
  return CAPACITY;
}

export function excitation_ptr(): usize {
  return buffer;
}

export function default_pluck_noise_mix(): f64 {
  return 0.05;
}

export function excitation(
  length: i32,
  brightness: f64,
  pluckPosition: f64,
  pickupPosition: f64,
  seed: u32,
  shape: i32,
  pluckNoise: f64,
): i32 {
  const count = min(max(length, 0), CAPACITY);
  timbre.choose(110, 0, 0, 0);
  timbre.adjust(NaN, brightness, pluckPosition, pickupPosition, shape, pluckNoise);
  pluck.start(count, 1, timbre, NaN, 48000, seed);
  for (let i = 0; i < count; i++) store<f32>(buffer + ((<usize>i) << 2), <f32>pluck.next());
  return count;
}

export function rng_fill_u32(count: i32, seed: u32): i32 {
  const written = min(max(count, 0), CAPACITY);
  let random = scramble(seed);
  for (let i = 0; i < written; i++) {
    random = nextRandom(random);
    store<u32>(buffer + ((<usize>i) << 2), scramble(random));
  }
  return written;
}
