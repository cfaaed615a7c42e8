import { remaining, smoothingFor } from "../damping";

/** Samples of one line: 30 ms at the highest rates. */
const LINE_LENGTH: i32 = 8192;

/** One delay line whose sound loses strength, and height, with every pass. */
class Line {
  private readonly samples: usize = heap.alloc(<usize>LINE_LENGTH * sizeof<f32>());
  private length: i32 = 0;
  private index: i32 = 0;
  private gain: f64 = 0;
  private smoothing: f64 = 0;
  private smoothed: f64 = 0;

  start(seconds: f64, t60: f64, highT60: f64, sampleRate: f64): void {
    const gain = remaining(seconds, t60);
    const highAngle = min((2 * Math.PI * 10000) / sampleRate, 0.9 * Math.PI);
    this.length = min(<i32>(seconds * sampleRate), LINE_LENGTH);
    this.smoothing = smoothingFor(remaining(seconds, highT60) / gain, 1, Math.cos(highAngle));
    this.gain = gain * (1 - this.smoothing);
    this.smoothed = 0;
    this.index = 0;
    memory.fill(this.samples, 0, <usize>this.length * sizeof<f32>());
  }

  /** What comes out now. */
  @inline
  out(): f64 {
    const old = <f64>load<f32>(this.samples + ((<usize>this.index) << 2));
    this.smoothed = this.gain * old + this.smoothing * this.smoothed;
    return this.smoothed;
  }

  /** What goes in instead. */
  @inline
  put(x: f64): void {
    store<f32>(this.samples + ((<usize>this.index) << 2), <f32>x);
    this.index = this.index + 1 == this.length ? 0 : this.index + 1;
  }
}

/**
 * Eight delay lines that feed each other. Short ones ring as densely and inharmonically as sheet metal; longer
 * ones are the walls of a small room.
 */
export class Echoes {
  private readonly a: Line = new Line();
  private readonly b: Line = new Line();
  private readonly c: Line = new Line();
  private readonly d: Line = new Line();
  private readonly e: Line = new Line();
  private readonly f: Line = new Line();
  private readonly g: Line = new Line();
  private readonly h: Line = new Line();

  next(x: f64): f64 {
    const a = this.a.out();
    const b = this.b.out();
    const c = this.c.out();
    const d = this.d.out();
    const e = this.e.out();
    const f = this.f.out();
    const g = this.g.out();
    const h = this.h.out();
    const shared = 0.25 * (a + b + (c + d) + (e + f + (g + h)));
    this.a.put(a - shared + x);
    this.b.put(b - shared - x);
    this.c.put(c - shared + x);
    this.d.put(d - shared - x);
    this.e.put(e - shared + x);
    this.f.put(f - shared - x);
    this.g.put(g - shared + x);
    this.h.put(h - shared - x);
    return 0.35 * (a + b - (c + d) + (e + f - (g + h)));
  }

  /** The delays spread evenly in pitch. Times in seconds; `highT60` is that of 10 kHz. */
  start(shortest: f64, longest: f64, t60: f64, highT60: f64, sampleRate: f64): void {
    // A little off the even spread, so that no two lines share their echoes.
    const step = Math.pow(longest / shortest, 1 / 7.0);
    this.a.start(shortest, t60, highT60, sampleRate);
    this.b.start(shortest * Math.pow(step, 1.2), t60, highT60, sampleRate);
    this.c.start(shortest * Math.pow(step, 1.8), t60, highT60, sampleRate);
    this.d.start(shortest * Math.pow(step, 3.1), t60, highT60, sampleRate);
    this.e.start(shortest * Math.pow(step, 4.13), t60, highT60, sampleRate);
    this.f.start(shortest * Math.pow(step, 4.9), t60, highT60, sampleRate);
    this.g.start(shortest * Math.pow(step, 6.05), t60, highT60, sampleRate);
    this.h.start(longest, t60, highT60, sampleRate);
  }
}
