import { remaining } from "../damping";

/** While the pitch falls, the rotation is set anew once in this many samples. */
const INTERVAL: i32 = 16;

/** One mode of a struck thing: a sine that dies away, and may start sharp. */
export class DampedTone {
  private sine: f64 = 0;
  private cosine: f64 = 0;
  private turnSine: f64 = 0;
  private turnCosine: f64 = 0;
  private angle: f64 = 0;
  private fade: f64 = 0;
  private sweep: f64 = 0;
  private sweepFade: f64 = 0;
  private samples: i32 = 0;

  /** `sweep` is how much higher it starts, as a share of its pitch. */
  start(hz: f64, level: f64, t60: f64, sweep: f64, sweepSeconds: f64, sampleRate: f64): void {
    this.sine = 0;
    this.cosine = level;
    this.angle = (2 * Math.PI * hz) / sampleRate;
    this.fade = remaining(1 / sampleRate, t60);
    this.sweep = sweep;
    this.sweepFade = Math.exp(-INTERVAL / (sweepSeconds * sampleRate));
    this.samples = 0;
  }

  next(): f64 {
    if (this.samples == 0 || (this.sweep > 0 && this.samples % INTERVAL == 0)) this.turn();
    this.samples++;
    const sine = this.sine * this.turnCosine + this.cosine * this.turnSine;
    this.cosine = this.cosine * this.turnCosine - this.sine * this.turnSine;
    this.sine = sine;
    return sine;
  }

  private turn(): void {
    const angle = this.angle * (1 + this.sweep);
    this.turnSine = this.fade * Math.sin(angle);
    this.turnCosine = this.fade * Math.cos(angle);
    this.sweep = this.sweep < 0.0001 ? 0 : this.sweep * this.sweepFade;
  }
}
