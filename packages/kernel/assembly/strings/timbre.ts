import { bipolar, nextRandom, scramble } from "../random";
import { within } from "../within";
import { reachOn, stringFor } from "./open-strings";
import { soundOf } from "./sounds";
import { variantOf } from "./variants";

/** Nobody plucks nearer to the middle of the string. */
const MIDDLE: f64 = 0.45;

/** How one note is to sound: the sound's values as the way of playing and the caller's wishes change them. */
export class Timbre {
  t60: f64;
  highT60: f64;
  cornerHz: f64;
  inharmonicity: f64;
  /** Shares of the sounding length. No pickup, 0, means that the string is heard through wood. */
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
    const open = stringFor(sound.strings, frequency);
    const fretted = frequency / open.frequency;

    const ringing = min(sound.t60 * Math.pow(110 / frequency, sound.t60Slope), sound.longestT60);
    // A damped string still swings a few times.
    this.t60 = min(ringing * variant.t60, max(variant.longestT60, 6 / frequency));
    const highRinging = open.highT60 * Math.pow(fretted, -0.3) * sound.highT60;
    this.highT60 = min(highRinging * variant.highT60, variant.longestHighT60);
    this.cornerHz = open.cornerHz;
    this.inharmonicity = min(open.inharmonicity * fretted * fretted, 0.01);

    this.edge = max(sound.edge * variant.edge, variant.shortestEdge);
    this.noise = sound.noise * variant.noise;
    this.noiseHz = sound.noiseHz;
    this.secondLevel = sound.secondLevel * variant.secondLevel;
    this.secondT60 = sound.secondT60;
    this.level = sound.level * variant.level;
    this.pluckPosition = variant.pluckPosition > 0 ? variant.pluckPosition : sound.pluckPosition;
    this.pickupPosition = sound.pickupPosition;
    this.fret(fretted, reachOn(sound.strings));
    this.strike = variant.strike;
    this.fretNoise = variant.fretNoise;
    this.isNoise = false;
  }

  /**
   * Hand and pickup stay where they are when a fret shortens the string, until the hand follows. Players make up for
   * what that changes: no fret is louder than another.
   */
  private fret(fretted: f64, reach: f64): void {
    const open = this.power();
    this.pluckPosition = min(this.pluckPosition * fretted, MIDDLE);
    this.pickupPosition = min(this.pickupPosition * fretted, MIDDLE);
    const shortened = this.power();
    this.pluckPosition = min(this.pluckPosition, reach);
    this.pickupPosition = min(this.pickupPosition, reach);
    // A pickup hears more of a shorter string.
    const wanted = this.pickupPosition > 0 ? min(open, this.power()) : shortened;
    this.level *= Math.sqrt(wanted / this.power());
  }

  /** No two plucks are alike: seven seeds in a row pluck at seven places, in no order. They are equally loud. */
  vary(seed: u32): void {
    const random = scramble(seed);
    const place = <f64>((3 * seed) % 7) / 3 - 1;
    const power = this.power();
    this.pluckPosition = min(this.pluckPosition * (1 + 0.1 * place + 0.03 * bipolar(random)), 0.48);
    this.level *= Math.sqrt(power / this.power());
    this.edge *= 1 + 0.2 * bipolar(nextRandom(random));
    this.secondLevel *= 1 + 0.1 * bipolar(scramble(random));
  }

  /** What is heard of a pluck at this place. A pickup hears the shorter of the two parts it cuts off. */
  private power(): f64 {
    if (this.pickupPosition > 0) return min(this.pluckPosition, this.pickupPosition);
    return this.pluckPosition * (1 - this.pluckPosition);
  }

  /** What a finger does that lands on a string which sounds already. */
  soften(): void {
    this.pluckPosition = 0.3;
    this.edge = 0.002;
    this.noise = 0;
    this.strike = 0;
    this.fretNoise = 0;
    this.isNoise = false;
  }

  /** Takes the caller's own values; NaN and -1 leave the sound's. */
  adjust(t60: f64, brightness: f64, pluckPosition: f64, pickupPosition: f64, shape: i32, noise: f64): void {
    if (isFinite(t60)) this.t60 = within(t60, 0.02, 30);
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
