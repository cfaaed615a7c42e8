import { NoiseBurst } from "../noise-burst";
import { bipolar, scramble } from "../random";
import { rowCount, rowOf } from "../table";
import { LOWEST_RATE, TAKE_CAPACITY, fadeOut, sampleOf, setSample, take } from "../take";
import { within } from "../within";
import { DampedTone } from "./damped-tone";
import { Echoes } from "./echoes";
import { Drum, Key, METALS, Metal, NOISES, Noise, TONES, Tone, drumOf, keyOf } from "./kit";

const tone = new DampedTone();
const burst = new NoiseBurst();
const metal = new Echoes();
const room = new Echoes();

/** How much pitch and balance differ from hit to hit. */
const PITCH_VARIETY: f64 = 0.006;
const LEVEL_VARIETY: f64 = 0.15;
/** How long a part can be heard, in T60. */
const AUDIBLE: f64 = 1.6;
/** By how many seconds a hit is measured. */
const BEGINNING: f64 = 0.05;
const SILENT: f64 = 0.000001;
const T60_TO_TIME_CONSTANT: f64 = 1 / 6.91;

/** One hit of a General MIDI percussion key, in a small room. A softer one is darker, not only quieter. */
export function drum_hit(sampleRate: f64, drum: i32, velocity: f64, seed: u32): i32 {
  if (!(sampleRate >= LOWEST_RATE)) return -1;
  const key = keyOf(drum);
  const shared = drumOf(key);
  const force = isFinite(velocity) ? within(velocity, 0, 1) : 1;
  const count = min(<i32>(shared.seconds * sampleRate), TAKE_CAPACITY);
  memory.fill(take, 0, <usize>count * sizeof<f32>());
  addTones(key, shared, sampleRate, count, seed);
  addNoises(key, sampleRate, count, force, seed);
  addMetals(key, sampleRate, count, seed);
  finish(shared, sampleRate, count, force);
  return count;
}

export function drum_ptr(): usize {
  return take;
}

export function drum_capacity(): i32 {
  return TAKE_CAPACITY;
}

function add(index: i32, x: f64): void {
  setSample(index, sampleOf(index) + x);
}

function gainOf(decibels: f64): f64 {
  return Math.pow(10, decibels / 20);
}

function addTones(key: Key, drum: Drum, sampleRate: f64, count: i32, seed: u32): void {
  const pitch = key.tuning * (1 + PITCH_VARIETY * bipolar(scramble(seed)));
  for (let index = 0; index < rowCount<Tone>(TONES); index++) {
    const part = rowOf<Tone>(TONES, index);
    if (part.drum != key.drum) continue;
    const variety = 1 + LEVEL_VARIETY * bipolar(scramble(seed * 31 + index));
    const level = index == 0 ? gainOf(part.decibels) : variety * gainOf(part.decibels);
    let hz = part.hz * pitch;
    while (hz > 0.45 * sampleRate) hz *= 0.5;
    tone.start(hz, level, part.t60, drum.sweep, drum.sweepSeconds, sampleRate);
    const length = min(<i32>(AUDIBLE * part.t60 * sampleRate), count);
    for (let i = 0; i < length; i++) add(i, tone.next());
  }
}

function addNoises(key: Key, sampleRate: f64, count: i32, force: f64, seed: u32): void {
  for (let index = 0; index < rowCount<Noise>(NOISES); index++) {
    const part = rowOf<Noise>(NOISES, index);
    if (part.drum != key.drum) continue;
    const level = gainOf(part.decibels) * Math.pow(force, part.softness);
    burst.start(level, part.t60 * T60_TO_TIME_CONSTANT, part.lowHz, part.highHz, sampleRate, seed * 17 + index);
    const start = <i32>(part.start * sampleRate);
    const length = min(<i32>(AUDIBLE * part.t60 * sampleRate), count - start);
    for (let i = 0; i < length; i++) add(start + i, burst.next());
  }
}

function addMetals(key: Key, sampleRate: f64, count: i32, seed: u32): void {
  for (let index = 0; index < rowCount<Metal>(METALS); index++) {
    const part = rowOf<Metal>(METALS, index);
    if (part.drum != key.drum) continue;
    metal.start(part.shortest, part.longest, part.t60, part.highT60, sampleRate);
    burst.start(gainOf(part.decibels), part.burst, part.lowHz, part.highHz, sampleRate, seed * 13 + index);
    for (let i = 0; i < count; i++) {
      const stick = burst.next();
      add(i, stick + metal.next(stick));
    }
  }
}

/** Brings the hit to its level and sets it in the room. */
function finish(drum: Drum, sampleRate: f64, count: i32, force: f64): void {
  const loudness = beginningOf(min(<i32>(BEGINNING * sampleRate), count));
  const hasRoom = drum.room > 0;
  if (hasRoom) room.start(0.005, 0.023, 0.3, 0.2, sampleRate);
  for (let i = 0; i < count; i++) {
    const x = sampleOf(i) / loudness;
    const dry = drum.drive > 0 ? Math.tanh(drum.drive * x) / drum.drive : x;
    setSample(i, drum.level * force * (hasRoom ? dry + drum.room * room.next(dry) : dry));
  }
  fadeOut(count, 0.25 * <f64>count);
}

/** The effective value of so many samples. No two hits have the same peaks, and none must be louder for them. */
function beginningOf(count: i32): f64 {
  let sum: f64 = 0;
  for (let i = 0; i < count; i++) sum += sampleOf(i) * sampleOf(i);
  return max(Math.sqrt(sum / <f64>count), SILENT);
}
