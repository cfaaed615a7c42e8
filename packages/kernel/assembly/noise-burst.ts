import { bipolar, nextRandom, scramble } from "./random";

/** The effective value of white noise between -1 and 1. */
const WHITE: f64 = 0.5773502691896258;
const SILENT: f64 = 1e-7;

/** A band of noise that dies away. */
export class NoiseBurst {
  private random: u32 = 0;
  private level: f64 = 0;
  private fade: f64 = 0;
  private high: f64 = 0;
  private low: f64 = 0;
  private s1: f64 = 0;
  private s2: f64 = 0;
  private s3: f64 = 0;

  /** `level` is the effective value at the start, whatever the band and the sample rate. */
  start(level: f64, timeConstant: f64, lowHz: f64, highHz: f64, sampleRate: f64, seed: u32): void {
    const top = min(highHz, 0.45 * sampleRate);
    const share = max((top - lowHz) / (0.5 * sampleRate), 0.001);
    this.random = scramble(seed);
    this.level = level / (WHITE * Math.sqrt(share));
    this.fade = Math.exp(-1 / (timeConstant * sampleRate));
    this.high = 1 - Math.exp((-2 * Math.PI * top) / sampleRate);
    this.low = 1 - Math.exp((-2 * Math.PI * lowHz) / sampleRate);
    this.s1 = 0;
    this.s2 = 0;
    this.s3 = 0;
  }

  stop(): void {
    this.level = 0;
  }

  @inline
  next(): f64 {
    return this.level < SILENT ? 0 : this.nextHeard();
  }

  private nextHeard(): f64 {
    this.random = nextRandom(this.random);
    this.s1 += this.high * (this.level * bipolar(this.random) - this.s1);
    this.s2 += this.high * (this.s1 - this.s2);
    this.s3 += this.low * (this.s2 - this.s3);
    this.level *= this.fade;
    return this.s2 - this.s3;
  }
}
