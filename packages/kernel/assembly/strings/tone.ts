import { LowPass } from "../low-pass";
import { within } from "../within";

/** 1/Q. */
const DAMPING: f64 = 1.41;
/** Here the filter is no longer heard: it comes and goes at this cutoff. */
const OPEN_HZ: f64 = 20000;
/** Seconds. */
const GLIDE: f64 = 0.02;

/** The tone knob. It moves on in steps of equal length. */
export class Tone {
  /** 0 while there is no filter. */
  private hz: f64 = 0;
  private wantedHz: f64 = 0;
  private glideShare: f64 = 0;
  private sampleRate: f64 = 0;
  private readonly filter: LowPass = new LowPass();

  start(sampleRate: f64, stepSeconds: f64): void {
    this.hz = 0;
    this.wantedHz = 0;
    this.sampleRate = sampleRate;
    this.glideShare = 1 - Math.exp(-stepSeconds / GLIDE);
    this.filter.reset();
  }

  /** The cutoff glides there, unless nothing was heard yet. Any cutoff that is no number takes the filter out. */
  set(cutoffHz: f64, isHeard: bool): void {
    this.wantedHz = isFinite(cutoffHz) ? within(cutoffHz, 20, OPEN_HZ) : 0;
    if (!isHeard) this.hz = this.wantedHz;
    else if (this.hz == 0 && this.wantedHz > 0) this.hz = OPEN_HZ;
    this.tune();
  }

  advance(): void {
    if (this.hz == this.wantedHz) return;
    const goal = this.wantedHz > 0 ? this.wantedHz : OPEN_HZ;
    this.hz += this.glideShare * (goal - this.hz);
    if (Math.abs(this.hz - goal) < 0.001 * goal) this.hz = this.wantedHz;
    this.tune();
  }

  pass(samples: StaticArray<f64>, count: i32): void {
    if (this.hz == 0) return;
    for (let i = 0; i < count; i++) unchecked((samples[i] = this.filter.next(samples[i])));
  }

  private tune(): void {
    if (this.hz > 0) this.filter.tune(this.hz, this.sampleRate, DAMPING);
    else this.filter.reset();
  }
}
