import { playable } from "./loop";
import { PluckedString } from "./plucked-string";
import { within } from "./timbre";
import { LOWEST_RATE, TAKE_CAPACITY, take } from "../take";

/** Seconds. Low notes would ring on, but whoever keeps the samples has only so much room. */
const LONGEST: f64 = 4;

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
  if (!(sampleRate >= LOWEST_RATE)) return -1;
  const hz = playable(frequency, sampleRate);
  string.timbre.choose(hz, sound, instrument, variant);
  string.timbre.vary(seed);
  string.timbre.adjust(t60, brightness, pluckPosition, pickupPosition, shape, pluckNoise);
  string.start(hz, 1, 1, NaN, sampleRate, seed);
  const seconds = within(LONGEST * Math.pow(110 / hz, 0.4), 1, LONGEST);
  const count = min(<i32>(seconds * sampleRate), TAKE_CAPACITY);
  const fade = <f64>count * 0.4;
  memory.fill(take, 0, <usize>count * sizeof<f32>());
  let done = 0;
  while (done < count && string.isSounding) {
    const length = string.advance(count - done);
    for (let i = 0; i < length; i++, done++) {
      const left = min(<f64>(count - done) / fade, 1.0);
      store<f32>(take + ((<usize>done) << 2), <f32>(unchecked(string.heard[i]) * left * left));
    }
  }
  return count;
}

export function pluck_ptr(): usize {
  return take;
}

export function pluck_capacity(): i32 {
  return TAKE_CAPACITY;
}
