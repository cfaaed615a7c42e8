import { PluckedString } from "./plucked-string";
import { TAKE_CAPACITY, take } from "../take";

const string = new PluckedString();

/** The hardest pluck; whoever plays the samples adds the force. Its edge is that of a usual one. */
export function offline_pluck(
  sampleRate: f64,
  frequency: f64,
  instrument: i32,
  sound: i32,
  variant: i32,
  seed: u32,
  t60: f64,
  brightness: f64,
  pluckPosition: f64,
  pickupPosition: f64,
  shape: i32,
  pluckNoise: f64,
): i32 {
  if (!(sampleRate >= 1000) || !(frequency > 0)) return -1;
  string.timbre.choose(frequency, sound, instrument, variant);
  string.timbre.adjust(t60, brightness, pluckPosition, pickupPosition, shape, pluckNoise);
  string.start(frequency, 1, 1, NaN, sampleRate, seed);
  const seconds = min(4.0 * Math.pow(110 / frequency, 0.6), 4.0);
  const count = min(<i32>(seconds * sampleRate), TAKE_CAPACITY);
  const fade = <f64>count * 0.4;
  for (let i = 0; i < count; i++) {
    const left = min(<f64>(count - i) / fade, 1.0);
    store<f32>(take + ((<usize>i) << 2), <f32>(string.isSounding ? string.next() * left * left : 0));
  }
  return count;
}

export function pluck_ptr(): usize {
  return take;
}

export function pluck_capacity(): i32 {
  return TAKE_CAPACITY;
}
