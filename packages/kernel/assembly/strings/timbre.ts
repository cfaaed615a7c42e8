import { soundOf, stringFor } from "./sounds";
import { variantOf } from "./variants";

/** How one note is to sound: the sound's values as the way of playing and the caller's wishes change them. */
export class Timbre {
  /** Seconds that the fundamental, and the partials near 4 kHz, take to fall by 60 dB. */
  t60: f64;
  highT60: f64;
  inharmonicity: f64;
  pluckPosition: f64;
  pickupPosition: f64;
  edge: f64;
  noise: f64;
  noiseHz: f64;
  secondLevel: f64;
  secondT60: f64;
  level: f64;
  strike: f64;
  fretNoise: f64;
  /** Whether a burst of noise sets the string in motion, not a plectrum. */
  isNoise: bool;

  choose(frequency: f64, soundCode: i32, instrumentCode: i32, variantCode: i32): void {
    const sound = soundOf(soundCode, instrumentCode);
    const variant = variantOf(variantCode);
    const open = stringFor(sound, frequency);
    const fretted = frequency / open.frequency;

    const ringing = min(sound.t60 * Math.pow(110 / frequency, sound.t60Slope), sound.longestT60);
    // A damped string still swings a few times.
    this.t60 = min(ringing * variant.t60, max(variant.longestT60, 6 / frequency));
    const highRinging = open.highT60 * Math.pow(fretted, -0.3) * sound.highT60;
    this.highT60 = min(highRinging * variant.highT60, variant.longestHighT60);
    this.inharmonicity = min(open.inharmonicity * fretted * fretted, 0.01);

    this.pluckPosition = variant.pluckPosition > 0 ? variant.pluckPosition : sound.pluckPosition;
    this.pickupPosition = sound.pickupPosition;
    this.edge = max(sound.edge * variant.edge, variant.shortestEdge);
    this.noise = sound.noise * variant.noise;
    this.noiseHz = sound.noiseHz;
    this.secondLevel = sound.secondLevel * variant.secondLevel;
    this.secondT60 = sound.secondT60;
    this.level = sound.level * variant.level;
    this.strike = variant.strike;
    this.fretNoise = variant.fretNoise;
    this.isNoise = false;
  }

  /** Takes the caller's own values; NaN and -1 leave the sound's. */
  adjust(t60: f64, brightness: f64, pluckPosition: f64, pickupPosition: f64, shape: i32, noise: f64): void {
    if (isFinite(t60)) this.t60 = min(max(t60, 0.02), 30.0);
    if (isFinite(brightness)) {
      const factor = Math.pow(4, 2 * within(brightness, 0, 1) - 1);
      this.highT60 *= factor;
      this.edge /= factor;
    }
    if (isFinite(pluckPosition)) this.pluckPosition = within(pluckPosition, 0.02, 0.5);
    if (isFinite(pickupPosition)) this.pickupPosition = within(pickupPosition, 0, 0.5);
    if (isFinite(noise)) this.noise = within(noise, 0, 1);
    this.isNoise = shape == 0;
  }
}

/** The value, or the nearest limit. */
export function within(value: f64, lowest: f64, highest: f64): f64 {
  return min(max(value, lowest), highest);
}
