import { within } from "../within";

/** Seconds. */
const GLIDE: f64 = 0.02;
const RELAX: f64 = 0.07;
/** Semitones that the hardest pluck starts sharp, because it stretches the string. */
const STRETCH: f64 = 0.05;
const WIDEST_BEND: f64 = 36;
/** A difference that nobody hears. */
const SETTLED: f64 = 0.0001;

/** How far a string stands from the pitch it was plucked at. It moves on in steps of equal length. */
export class Pitch {
  /** Semitones. */
  offset: f64 = 0;

  private bent: f64 = 0;
  private wanted: f64 = 0;
  private stretch: f64 = 0;
  private glideShare: f64 = 0;
  private relaxing: f64 = 0;

  start(force: f64, stepSeconds: f64): void {
    this.bent = 0;
    this.wanted = 0;
    this.stretch = STRETCH * force * force;
    this.offset = this.stretch;
    this.glideShare = 1 - Math.exp(-stepSeconds / GLIDE);
    this.relaxing = Math.exp(-stepSeconds / RELAX);
  }

  /** The pitch glides there, unless nothing was heard yet. */
  bend(semitones: f64, isHeard: bool): void {
    if (!isFinite(semitones)) return;
    this.wanted = within(semitones, -WIDEST_BEND, WIDEST_BEND);
    if (isHeard) return;
    this.bent = this.wanted;
    this.offset = this.bent + this.stretch;
  }

  /** Moves on by one step, and gives whether the pitch did too. */
  advance(): bool {
    const before = this.offset;
    this.bent += this.glideShare * (this.wanted - this.bent);
    if (Math.abs(this.wanted - this.bent) < SETTLED) this.bent = this.wanted;
    this.stretch = this.stretch < SETTLED ? 0 : this.stretch * this.relaxing;
    this.offset = this.bent + this.stretch;
    return this.offset != before;
  }
}
