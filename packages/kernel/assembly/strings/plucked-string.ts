import { NoiseBurst } from "../noise-burst";
import { within } from "../within";
import { Pitch } from "./pitch";
import { Pluck } from "./pluck";
import { Soundboard } from "./soundboard";
import { Timbre } from "./timbre";
import { Tone } from "./tone";
import { Vibration } from "./vibration";

/** Pitch, losses and tone move on once in this many samples. */
const BLOCK: i32 = 16;
/** A pitch that glides is brought to the string once in this many blocks: that costs as much as the string itself. */
const STRIDE: i32 = 8;

/** What the player adds to the string, and what is heard of it, within one block. All strings share them. */
const added = new StaticArray<f64>(BLOCK);
const heard = new StaticArray<f64>(BLOCK);
const nothing = new StaticArray<f64>(BLOCK);

/** How flesh on the string damps it, and what is heard of the finger. */
const FLESH_HIGH_T60: f64 = 0.05;
const FLESH_CORNER_HZ: f64 = 1500;
const FLESH_NOISE: f64 = 0.03;

const MEMORY_SECONDS: f64 = 0.06;
/** Output that stays below this for more than a period has ended. */
const SILENCE: f64 = 0.000003;

/** One string, from its pluck until it is silent. */
export class PluckedString {
  /** What `advance` leaves. */
  readonly heard: StaticArray<f64> = heard;
  readonly timbre: Timbre = new Timbre();
  isSounding: bool = false;
  isReleasing: bool = false;
  /** The highest level of late. */
  loudness: f64 = 0;

  private readonly vibration: Vibration = new Vibration();
  private readonly pitch: Pitch = new Pitch();
  private readonly pluck: Pluck = new Pluck();
  private readonly soundboard: Soundboard = new Soundboard();
  private readonly releaseNoise: NoiseBurst = new NoiseBurst();
  private readonly tone: Tone = new Tone();

  private sampleRate: f64 = 48000;
  private frequency: f64 = 440;
  private gain: f64 = 0;
  private fade: f64 = 1;
  private fadeStep: f64 = 1;
  private forgetting: f64 = 0;
  private samples: i32 = 0;
  private blockLeft: i32 = 0;
  private hasChanged: bool = false;
  /** How many blocks the string is still on its way to the last pitch. */
  private blocksToGo: i32 = 0;
  private quietSamples: i32 = 0;
  /** How much of the wave a second pluck takes, and since when. */
  private taken: f64 = 0;
  private takenAt: i32 = 0;

  /**
   * Plucks the string as `timbre` says, at a frequency that is playable. `toneHz` darkens the pluck; NaN leaves
   * it as it is.
   */
  start(frequency: f64, force: f64, gain: f64, toneHz: f64, sampleRate: f64, seed: u32): void {
    const timbre = this.timbre;
    const step = BLOCK / sampleRate;
    this.sampleRate = sampleRate;
    this.frequency = frequency;
    this.gain = gain * timbre.level;
    this.fade = 1;
    this.fadeStep = 1;
    this.loudness = 0;
    this.forgetting = Math.exp(-step / MEMORY_SECONDS);
    this.samples = 0;
    this.blockLeft = 0;
    this.hasChanged = false;
    this.blocksToGo = 0;
    this.quietSamples = 0;
    this.taken = 0;
    this.isSounding = true;
    this.isReleasing = false;

    this.vibration.start(frequency, timbre, sampleRate);
    this.pitch.start(force, step);
    this.move(0);

    this.pluck.start(sampleRate / this.frequency, 1, timbre, toneHz, sampleRate, seed);
    this.soundboard.start(sampleRate);
    this.releaseNoise.stop();
    this.tone.start(sampleRate, step);
  }

  /** Fades the string with a time constant in seconds. */
  release(timeConstant: f64): void {
    const seconds = isFinite(timeConstant) ? max(timeConstant, 0.001) : 0.04;
    this.fadeStep = Math.exp(-1 / (seconds * this.sampleRate));
    if (this.isReleasing || !this.isSounding) return;
    this.isReleasing = true;
    this.pluck.stop();
    const timbre = this.timbre;
    this.vibration.damp(timbre, min(timbre.highT60, FLESH_HIGH_T60), min(timbre.cornerHz, FLESH_CORNER_HZ));
    this.startAfresh();
    this.releaseNoise.start(FLESH_NOISE * this.loudness, 0.012, 400, 1500, this.sampleRate, this.samples);
  }

  /** Sets how many semitones the string stands from its pitch. */
  bend(semitones: f64): void {
    this.pitch.bend(semitones, this.samples > 0);
    if (this.samples == 0) this.move(0);
  }

  /** Touches the sounding string once more: the finger takes some of the wave where it lands. */
  touch(intensity: f64): void {
    const force = isFinite(intensity) ? within(intensity, 0, 1) : 0;
    this.taken = 0.5 * force;
    this.takenAt = this.samples;
    this.startAfresh();
    this.timbre.soften();
    this.pluck.start(this.sampleRate / this.frequency, 0.8 * force, this.timbre, NaN, this.sampleRate, 1);
  }

  /** Darkens the sound; NaN takes the filter out. */
  setTone(cutoffHz: f64): void {
    this.tone.set(cutoffHz, this.samples > 0);
  }

  stop(): void {
    this.isSounding = false;
    this.isReleasing = false;
  }

  /** Moves on by up to `count` samples, and gives how many: they lie in `heard` until any string moves on. */
  advance(count: i32): i32 {
    if (this.blockLeft == 0) this.startBlock();
    const length = min(count, this.blockLeft);
    this.blockLeft -= length;
    this.samples += length;

    this.vibration.run(this.pluckFor(length), heard, length);
    if (this.timbre.pickupPosition == 0) this.soundboard.pass(heard, length);

    const gain = this.gain;
    const fadeStep = this.fadeStep;
    let fade = this.fade;
    let loudest: f64 = 0;
    for (let i = 0; i < length; i++) {
      fade *= fadeStep;
      const x = gain * fade * unchecked(heard[i]);
      loudest = max(loudest, Math.abs(x));
      unchecked((heard[i] = x));
    }
    this.fade = fade;
    if (this.isReleasing)
      for (let i = 0; i < length; i++) unchecked((heard[i] = heard[i] + this.releaseNoise.next()));
    this.tone.pass(heard, length);
    this.listen(loudest, length);
    return length;
  }

  /** Ends the block: what has changed begins to move now. */
  private startAfresh(): void {
    this.blockLeft = 0;
    this.hasChanged = true;
  }

  private startBlock(): void {
    this.blockLeft = BLOCK;
    this.tone.advance();
    const isGliding = this.pitch.advance();
    if (this.hasChanged) {
      this.hasChanged = this.taken > 0;
      this.blocksToGo = 0;
      this.move(BLOCK);
    } else if (this.blocksToGo > 0) {
      this.blocksToGo--;
    } else if (isGliding) {
      this.blocksToGo = STRIDE - 1;
      this.move(STRIDE * BLOCK);
    } else {
      this.vibration.hold();
    }
  }

  /** What the player adds to the string now; what is heard of the player alone begins the output. */
  private pluckFor(length: i32): StaticArray<f64> {
    if (this.pluck.isOver()) {
      memory.fill(changetype<usize>(heard), 0, BLOCK * sizeof<f64>());
      return nothing;
    }
    for (let i = 0; i < length; i++) {
      unchecked((added[i] = this.pluck.next()));
      unchecked((heard[i] = this.pluck.contact));
    }
    return added;
  }

  /** The finger that touches the string comes and goes within one period. */
  private keptWave(): f64 {
    const angle = (Math.PI * <f64>(this.samples - this.takenAt) * this.frequency) / this.sampleRate;
    if (angle < Math.PI) return 1 - this.taken * Math.sin(angle);
    this.taken = 0;
    return 1;
  }

  private listen(loudest: f64, length: i32): void {
    this.loudness = max(loudest, this.forgetting * this.loudness);
    this.quietSamples = loudest > SILENCE ? 0 : this.quietSamples + length;
    if (<f64>this.quietSamples > (1.5 * this.sampleRate) / this.frequency + BLOCK) this.stop();
  }

  /** Brings the string to the pitch and losses of the moment, within so many samples. */
  private move(samples: f64): void {
    this.vibration.move(this.pitch.offset, this.taken > 0 ? this.keptWave() : 1, samples);
  }
}
