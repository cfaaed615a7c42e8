import { LONGEST_PERIOD, Loop } from "./loop";
import { LowPass } from "../low-pass";
import { NoiseBurst } from "../noise-burst";
import { Pluck } from "./pluck";
import { Soundboard } from "./soundboard";
import { Timbre } from "./timbre";

/** Pitch, tone and release are looked after once in this many samples. */
const BLOCK: i32 = 16;
/** What the strings' player adds, and what is heard, within one block. All strings share them. */
const added = new StaticArray<f64>(BLOCK);
const heard = new StaticArray<f64>(BLOCK);
const silence = new StaticArray<f64>(BLOCK);

const GLIDE_SECONDS: f64 = 0.02;
/** A hard pluck stretches the string: it starts sharp. */
const SHARPNESS_SECONDS: f64 = 0.07;
const SETTLED: f64 = 0.0001;

/** Semitones: between the two lies the pitch. */
const FIRST_DETUNE: f64 = -0.0015;
const SECOND_DETUNE: f64 = 0.0045;
const SECOND_HIGH_T60: f64 = 1.3;

/** How flesh on the string damps it. */
const FLESH_HIGH_T60: f64 = 0.05;
const FLESH_CORNER_HZ: f64 = 1500;
const RELEASE_NOISE: f64 = 0.03;

/** Output that stays below this for a whole period has ended. */
const SILENCE: f64 = 0.000003;
/** 1/Q of the tone filter. */
const TONE_DAMPING: f64 = 1.41;
const OPEN_TONE_HZ: f64 = 20000;

/** One string, from its pluck until it is silent. It vibrates in two directions, which beat against each other. */
export class PluckedString {
  readonly heard: StaticArray<f64> = heard;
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
  private readonly soundboard: Soundboard = new Soundboard();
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
  private easedAt: i32 = 0;
  private kept: f64 = 1;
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
    this.kept = 1;
    this.samples = 0;
    this.quietSamples = 0;
    this.isSounding = true;
    this.isReleasing = false;

    const period = sampleRate / this.frequency;
    this.pickupAge = timbre.pickupPosition * period;
    this.soundboard.start(sampleRate);
    this.releaseNoise.stop();
    this.first.reset(sampleRate);
    this.second.reset(sampleRate);
    this.damp(timbre.highT60, timbre.cornerHz);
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
    this.damp(min(this.timbre.highT60, FLESH_HIGH_T60), min(this.timbre.cornerHz, FLESH_CORNER_HZ));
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
    this.easedAt = this.samples;
    this.pluck.start(period, 0.8 * intensity, this.timbre, NaN, this.sampleRate, seed);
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

  /**
   * Moves the string on, by up to `count` samples, and gives how many: they lie in `heard` until any string
   * moves on.
   */
  advance(count: i32): i32 {
    const inBlock = this.samples % BLOCK;
    if (inBlock == 0) this.control();
    const length = min(count, BLOCK - inBlock);
    this.samples += length;

    let push = silence;
    if (!this.pluck.isOver()) {
      push = added;
      for (let i = 0; i < length; i++) {
        unchecked((added[i] = this.pluck.next()));
        unchecked((heard[i] = this.pluck.contact));
      }
    } else {
      memory.fill(changetype<usize>(heard), 0, BLOCK * sizeof<f64>());
    }
    this.first.run(push, this.kept, heard, 1, this.pickupAge, length);
    if (this.timbre.secondLevel > 0)
      this.second.run(push, this.kept, heard, this.timbre.secondLevel, this.pickupAge, length);

    let loudest: f64 = 0;
    if (this.pickupAge == 0) this.soundboard.pass(heard, length);
    for (let i = 0; i < length; i++) {
      this.fade *= this.fadeStep;
      const x = this.gain * this.fade * unchecked(heard[i]);
      loudest = max(loudest, Math.abs(x));
      unchecked((heard[i] = x + this.releaseNoise.next()));
    }
    if (this.toneHz > 0) for (let i = 0; i < length; i++) unchecked((heard[i] = this.tone.next(heard[i])));
    this.listen(loudest, length);
    return length;
  }

  /** Ends the string once nothing was heard of it for a whole period. */
  private listen(loudest: f64, length: i32): void {
    this.loudness = max(loudest, this.loudness * 0.98);
    this.quietSamples = loudest > SILENCE ? 0 : this.quietSamples + length;
    if (<f64>this.quietSamples > (1.5 * this.sampleRate) / this.frequency + BLOCK) this.stop();
  }

  /** Where a finger lands on the sounding string it takes some of the wave, for one period. */
  private ease(): void {
    const angle = (Math.PI * <f64>(this.samples - this.easedAt) * this.frequency) / this.sampleRate;
    this.kept = angle < Math.PI ? 1 - this.easing * Math.sin(angle) : 1;
    if (angle >= Math.PI) this.easing = 0;
  }

  private control(): void {
    if (this.easing > 0) this.ease();
    const share = 1 - Math.exp(-BLOCK / (GLIDE_SECONDS * this.sampleRate));
    this.semitones += share * (this.wantedSemitones - this.semitones);
    if (Math.abs(this.wantedSemitones - this.semitones) < SETTLED) this.semitones = this.wantedSemitones;
    this.sharpness *= Math.exp(-BLOCK / (SHARPNESS_SECONDS * this.sampleRate));
    if (this.sharpness < SETTLED) this.sharpness = 0;
    this.tune(BLOCK);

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
    this.first.tune(this.playable(this.frequency * Math.pow(2, (offset + FIRST_DETUNE) / 12)), samples);
    this.second.tune(this.playable(this.frequency * Math.pow(2, (offset + SECOND_DETUNE) / 12)), samples);
  }

  private damp(highT60: f64, cornerHz: f64): void {
    const t60 = this.timbre.t60;
    this.first.damp(this.frequency, t60, highT60, cornerHz);
    this.second.damp(this.frequency, t60 * this.timbre.secondT60, highT60 * SECOND_HIGH_T60, cornerHz);
  }

  /** The nearest octave, or the lowest pitch, that a loop can hold at this sample rate. */
  private playable(frequency: f64): f64 {
    let result = max(frequency, this.sampleRate / LONGEST_PERIOD);
    while (result > this.sampleRate / 6) result *= 0.5;
    return result;
  }
}
