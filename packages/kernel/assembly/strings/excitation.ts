import { nextRandom, scramble } from "../random";
import { within } from "../within";
import { Pluck } from "./pluck";
import { Timbre } from "./timbre";

const CAPACITY: i32 = 16384;
const buffer: usize = memory.data(16384 * 4, 16);
const pluck = new Pluck();
const timbre = new Timbre();

function addressOf(index: i32): usize {
  return buffer + ((<usize>index) << 2);
}

export function excitation_capacity(): i32 {
  return CAPACITY;
}

export function excitation_ptr(): usize {
  return buffer;
}

export function default_pluck_noise_mix(): f64 {
  return 0.05;
}

/** One period of the wave that a pluck sends into a string, as a pickup hears it. */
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
  pluck.start(max(count, 1), 1, timbre, NaN, 48000, seed);
  for (let i = 0; i < count; i++) store<f32>(addressOf(i), <f32>pluck.next());
  const age = isFinite(pickupPosition) ? <i32>(within(pickupPosition, 0, 0.5) * <f64>count) : 0;
  if (age > 0)
    for (let i = count - 1; i >= age; i--)
      store<f32>(addressOf(i), load<f32>(addressOf(i)) - load<f32>(addressOf(i - age)));
  return count;
}

export function rng_fill_u32(count: i32, seed: u32): i32 {
  const written = min(max(count, 0), CAPACITY);
  let random = scramble(seed);
  for (let i = 0; i < written; i++) {
    random = nextRandom(random);
    store<u32>(addressOf(i), scramble(random));
  }
  return written;
}
