import { LONGEST_PERIOD, Loop } from "./loop";
import { LowPass } from "../low-pass";
import { NoiseBurst } from "../noise-burst";
import { Pluck } from "./pluck";
import { Timbre } from "./timbre";

/** Pitch, tone and release are looked after once in this many samples. */
const CONTROL_INTERVAL: i32 = 16;
const GLIDE_SECONDS: f64 = 0.02;
/** A hard pluck stretches the string: it starts sharp. */
const SHARPNESS_SECONDS: f64 = 0.07;
const SETTLED: f64 = 0.0001;

const SECOND_DETUNE: f64 = 0.006;
const SECOND_HIGH_T60: f64 = 1.3;

/** How fast flesh on the string takes the partials near 4 kHz. */
const RELEASED_HIGH_T60: f64 = 0.05;
const RELEASE_NOISE: f64 = 0.03;

/** Output that stays below this for a whole period has ended. */
const SILENCE: f64 = 0.000003;
/** 1/Q of the tone filter. */
const TONE_DAMPING: f64 = 1.41;
const OPEN_TONE_HZ: f64 = 20000;

/** One string, from its pluck until it is silent. It vibrates in two directions, which beat against each other. */
export class PluckedString {
  readonly timbre: Timbre = new Timbre();
  isSounding: bool = false;
  isReleasing: bool = false;

  private sampleRate: f64 = 48000;
  private frequency: f64 = 0;
  private semitones: f64 = 0;
  private wantedSemitones: f64 = 0;
  private sharpness: f64 = 0;
  private tunedTo: f64 = 0;

  private readonly first: Loop = new Loop();
  private readonly second: Loop = new Loop();
  private readonly pluck: Pluck = new Pluck();
  private readonly releaseNoise: NoiseBurst = new NoiseBurst();
  private readonly tone: LowPass = new LowPass();

  private gain: f64 = 0;
  private fade: f64 = 1;
  private fadeStep: f64 = 1;
  private loudness: f64 = 0;
  private pickupAge: f64 = 0;
  private toneHz: f64 = 0;
  private wantedToneHz: f64 = 0;
  private easing: f64 = 0;
  private easingTime: f64 = 0;
  private samples: i32 = 0;
  private quietSamples: i32 = 0;

  /** Plucks the string as `timbre` says, which must have been chosen for this frequency. */
  start(frequency: f64, velocity: f64, gain: f64, pluckToneHz: f64, sampleRate: f64, seed: u32): void {
    const timbre = this.timbre;
    this.sampleRate = sampleRate;
    this.frequency = this.playable(frequency);
    this.semitones = 0;
    this.wantedSemitones = 0;
    this.sharpness = 0.05 * velocity * velocity;
    this.gain = gain * timbre.level;
    this.fade = 1;
    this.fadeStep = 1;
    this.loudness = 0;
    this.toneHz = 0;
    this.wantedToneHz = 0;
    this.easing = 0;
    this.samples = 0;
    this.quietSamples = 0;
    this.isSounding = true;
    this.isReleasing = false;

    const period = sampleRate / this.frequency;
    this.pickupAge = timbre.pickupPosition * period;
    this.releaseNoise.stop();
    this.first.reset(sampleRate);
    this.second.reset(sampleRate);
    this.damp(timbre.highT60);
    const fitHz = this.frequency < 80 ? 800.0 : 1800.0;
    const spread = 0.0001 * (this.frequency / 82) * (this.frequency / 82);
    this.first.stiffen(this.frequency, timbre.inharmonicity, fitHz);
    this.second.stiffen(this.frequency, timbre.inharmonicity + min(spread, 0.001), fitHz);
    this.tune(0);
    this.pluck.start(period, 1, timbre, pluckToneHz, sampleRate, seed);
  }

  /** Fades the string with a time constant in seconds. */
  release(timeConstant: f64): void {
    this.fadeStep = Math.exp(-1 / (max(timeConstant, 0.001) * this.sampleRate));
    if (this.isReleasing) return;
    this.isReleasing = true;
    this.pluck.stop();
    this.damp(min(this.timbre.highT60, RELEASED_HIGH_T60));
    this.tune(0);
    this.releaseNoise.start(RELEASE_NOISE * this.loudness, 0.012, 400, 1500, this.sampleRate, <u32>this.samples);
  }

  /** Sets how far the string stands from its pitch. It glides there, unless nothing was heard yet. */
  bend(semitones: f64): void {
    this.wantedSemitones = min(max(semitones, -36.0), 36.0);
    if (this.samples == 0) {
      this.semitones = this.wantedSemitones;
      this.tune(0);
    }
  }

  /** Plucks the sounding string once more, softly: the first wave is held back where the finger lands. */
  excite(intensity: f64, seed: u32): void {
    const period = this.sampleRate / this.frequency;
    this.timbre.pluckPosition = 0.3;
    this.timbre.edge = 0.002;
    this.timbre.strike = 0;
    this.timbre.fretNoise = 0;
    this.easing = 0.5 * min(max(intensity, 0.0), 1.0);
    this.easingTime = 0;
    this.pluck.start(period, 0.6 * intensity, this.timbre, NaN, this.sampleRate, seed);
  }

  /** Darkens the sound; NaN takes the filter out. */
  setTone(cutoffHz: f64): void {
    this.wantedToneHz = isFinite(cutoffHz) ? max(cutoffHz, 20.0) : 0;
    if (this.samples > 0 && this.toneHz == 0 && this.wantedToneHz > 0) this.toneHz = OPEN_TONE_HZ;
    if (this.samples == 0) this.toneHz = this.wantedToneHz;
    this.tone.reset();
    this.tuneTone();
  }

  stop(): void {
    this.isSounding = false;
    this.isReleasing = false;
  }

  next(): f64 {
    if (this.samples % CONTROL_INTERVAL == 0) this.control();
    this.samples++;

    const added = this.pluck.isOver() ? 0 : this.pluck.next();
    const kept = this.easing > 0 ? this.ease() : 1;
    const waves = this.first.next(added, kept) + this.timbre.secondLevel * this.second.next(added, kept);
    let x = waves;
    if (this.pickupAge > 0)
      x -= this.first.past(this.pickupAge) + this.timbre.secondLevel * this.second.past(this.pickupAge);

    this.fade *= this.fadeStep;
    x *= this.gain * this.fade;
    this.loudness += 0.001 * (Math.abs(x) - this.loudness);
    x += this.releaseNoise.next();
    this.listen(waves * this.gain * this.fade);
    return this.toneHz > 0 ? this.tone.next(x) : x;
  }

  private listen(level: f64): void {
    if (Math.abs(level) > SILENCE) this.quietSamples = 0;
    else if (++this.quietSamples > <i32>(1.5 * this.sampleRate / this.frequency) + 64) this.stop();
  }

  private ease(): f64 {
    const angle = (Math.PI * this.easingTime * this.frequency) / this.sampleRate;
    this.easingTime++;
    if (angle < Math.PI) return 1 - this.easing * Math.sin(angle);
    this.easing = 0;
    return 1;
  }

  private control(): void {
    const share = 1 - Math.exp(-CONTROL_INTERVAL / (GLIDE_SECONDS * this.sampleRate));
    this.semitones += share * (this.wantedSemitones - this.semitones);
    if (Math.abs(this.wantedSemitones - this.semitones) < SETTLED) this.semitones = this.wantedSemitones;
    this.sharpness *= Math.exp(-CONTROL_INTERVAL / (SHARPNESS_SECONDS * this.sampleRate));
    if (this.sharpness < SETTLED) this.sharpness = 0;
    this.tune(CONTROL_INTERVAL);

    if (this.toneHz == this.wantedToneHz) return;
    const goal = this.wantedToneHz > 0 ? this.wantedToneHz : OPEN_TONE_HZ;
    this.toneHz += share * (goal - this.toneHz);
    if (Math.abs(this.toneHz - goal) < 1) this.toneHz = this.wantedToneHz;
    this.tuneTone();
  }

  private tuneTone(): void {
    if (this.toneHz > 0) this.tone.tune(this.toneHz, this.sampleRate, TONE_DAMPING);
  }

  /** Brings both loops to the pitch of the moment, within so many samples. */
  private tune(samples: f64): void {
    const offset = this.semitones + this.sharpness;
    if (samples > 0 && offset == this.tunedTo) {
      this.first.hold();
      this.second.hold();
      return;
    }
    this.tunedTo = offset;
    const frequency = this.playable(this.frequency * Math.pow(2, offset / 12));
    this.first.tune(frequency, samples);
    this.second.tune(frequency * Math.pow(2, SECOND_DETUNE / 12), samples);
  }

  private damp(highT60: f64): void {
    this.first.damp(this.frequency, this.timbre.t60, highT60);
    this.second.damp(this.frequency, this.timbre.t60 * this.timbre.secondT60, highT60 * SECOND_HIGH_T60);
  }

  /** The nearest octave, or the lowest pitch, that a loop can hold at this sample rate. */
  private playable(frequency: f64): f64 {
    let result = max(frequency, this.sampleRate / LONGEST_PERIOD);
    while (result > this.sampleRate / 6) result *= 0.5;
    return result;
  }
}
