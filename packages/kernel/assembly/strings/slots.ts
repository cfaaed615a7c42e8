import { within } from "../within";
import { playable } from "./loop";
import { PluckedString } from "./plucked-string";

const SLOTS: i32 = 32;
const OUTPUTS: i32 = 16;
/** Frames that one channel of the scratch area holds. */
const QUANTUM: i32 = 512;

const scratch: usize = memory.data(OUTPUTS * 2 * QUANTUM * 4, 16);
const strings = new StaticArray<PluckedString>(SLOTS);
for (let slot = 0; slot < SLOTS; slot++) strings[slot] = new PluckedString();

let sampleRate: f64 = 48000;

/** A slot out of range means the last one: it must never touch other memory. */
function stringIn(slot: i32): PluckedString {
  return unchecked(strings[min(<u32>slot, <u32>(SLOTS - 1))]);
}

export function rt_slots(): i32 {
  return SLOTS;
}

export function rt_max_outputs(): i32 {
  return OUTPUTS;
}

export function rt_max_quantum(): i32 {
  return QUANTUM;
}

export function rt_scratch_ptr(): usize {
  return scratch;
}

export function rt_init(rate: f64): void {
  sampleRate = rate;
  for (let slot = 0; slot < SLOTS; slot++) stringIn(slot).stop();
}

export function rt_pluck(
  slot: i32,
  frequency: f64,
  velocity: f64,
  seed: u32,
  toneCutoffHz: f64,
  outputGain: f64,
  instrument: i32,
  sound: i32,
  variant: i32,
  t60: f64,
  brightness: f64,
  pluckPosition: f64,
  pickupPosition: f64,
  shape: i32,
  pluckNoise: f64,
): void {
  const string = stringIn(slot);
  const force = isFinite(velocity) ? within(velocity, 0, 1) : 0;
  const gain = isFinite(outputGain) ? force * outputGain : force;
  const hz = playable(frequency, sampleRate);
  string.timbre.choose(hz, sound, instrument, variant);
  string.timbre.edge *= Math.pow(2, 1.5 * (0.75 - force));
  string.timbre.vary(seed);
  string.timbre.adjust(t60, brightness, pluckPosition, pickupPosition, shape, pluckNoise);
  string.start(hz, force, gain, toneCutoffHz, sampleRate, seed);
}

export function rt_release(slot: i32, timeConstant: f64): void {
  stringIn(slot).release(timeConstant);
}

export function rt_bend(slot: i32, semitones: f64): void {
  stringIn(slot).bend(semitones);
}

export function rt_reexcite(slot: i32, intensity: f64): void {
  stringIn(slot).touch(intensity);
}

export function rt_set_tone(slot: i32, cutoffHz: f64): void {
  stringIn(slot).setTone(cutoffHz);
}

export function rt_force_stop(slot: i32): void {
  stringIn(slot).stop();
}

export function rt_active_mask(): u32 {
  let mask: u32 = 0;
  for (let slot = 0; slot < SLOTS; slot++) if (stringIn(slot).isSounding) mask |= 1 << slot;
  return mask;
}

export function rt_releasing_mask(): u32 {
  let mask: u32 = 0;
  for (let slot = 0; slot < SLOTS; slot++) if (stringIn(slot).isReleasing) mask |= 1 << slot;
  return mask;
}

export function rt_clear_scratch(outputs: i32): void {
  memory.fill(scratch, 0, <usize>min(max(outputs, 0), OUTPUTS) * 2 * QUANTUM * sizeof<f32>());
}

export function rt_render(slot: i32, output: i32, first: i32, end: i32, left: f64, right: f64): void {
  const string = stringIn(slot);
  const last = min(end, QUANTUM);
  const channel = <usize>QUANTUM * sizeof<f32>();
  let frame = max(first, 0);
  let at = scratch + <usize>min(<u32>output, <u32>(OUTPUTS - 1)) * 2 * channel + ((<usize>frame) << 2);
  while (frame < last && string.isSounding) {
    const count = string.advance(last - frame);
    for (let i = 0; i < count; i++) {
      const x = unchecked(string.heard[i]);
      store<f32>(at, load<f32>(at) + <f32>(x * left));
      store<f32>(at + channel, load<f32>(at + channel) + <f32>(x * right));
      at += sizeof<f32>();
    }
    frame += count;
  }
}
