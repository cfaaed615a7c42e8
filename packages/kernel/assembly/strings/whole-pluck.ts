import { LOWEST_RATE, TAKE_CAPACITY, fadeOut, setSample, take } from "../take";
import { within } from "../within";
import { playable } from "./loop";
import { PluckedString } from "./plucked-string";

/** Seconds. Low notes would ring on, but whoever keeps the samples has only so much room. */
const LONGEST: f64 = 4;
/** Beside the loudest moment. */
const INAUDIBLE: f64 = 0.001;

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
  const longest = min(<i32>(seconds * sampleRate), TAKE_CAPACITY);
  let count = 0;
  let peak: f64 = 0;
  while (count < longest && string.isSounding && string.loudness >= INAUDIBLE * peak) {
    const length = string.advance(longest - count);
    for (let i = 0; i < length; i++) setSample(count + i, unchecked(string.heard[i]));
    peak = max(peak, string.loudness);
    count += length;
  }
  fadeOut(count, count == longest ? 0.4 * <f64>count : 0.02 * sampleRate);
  return count;
}

export function pluck_ptr(): usize {
  return take;
}

export function pluck_capacity(): i32 {
  return TAKE_CAPACITY;
}
