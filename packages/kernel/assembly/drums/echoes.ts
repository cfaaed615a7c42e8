import { remaining, smoothingFor } from "../damping";
import { Pair, both, firstOf, minus, pair, plus, readPair, secondOf, times, writePair } from "../pair";

/** Samples of one line: 30 ms at the highest rates. A power of two. */
const LINE_LENGTH: i32 = 8192;
const MASK: i32 = LINE_LENGTH - 1;

/** Two delay lines whose sound loses strength, and height, with every pass. */
class Lines {
  private readonly samples: usize = heap.alloc(<usize>LINE_LENGTH * 2 * sizeof<f32>());
  private firstDelay: i32 = 0;
  private secondDelay: i32 = 0;
  private gain: Pair = both(0);
  private smoothing: Pair = both(0);
  private smoothed: Pair = both(0);

  start(first: f64, second: f64, t60: f64, highT60: f64, sampleRate: f64): void {
    const gain = pair(remaining(first, t60), remaining(second, t60));
    const cosine = Math.cos(min((2 * Math.PI * 10000) / sampleRate, 0.9 * Math.PI));
    this.smoothing = pair(
      smoothingFor(remaining(first, highT60) / firstOf(gain), 1, cosine),
      smoothingFor(remaining(second, highT60) / secondOf(gain), 1, cosine),
    );
    this.gain = times(gain, minus(both(1), this.smoothing));
    this.smoothed = both(0);
    this.firstDelay = min(<i32>(first * sampleRate), LINE_LENGTH);
    this.secondDelay = min(<i32>(second * sampleRate), LINE_LENGTH);
    memory.fill(this.samples, 0, <usize>LINE_LENGTH * 2 * sizeof<f32>());
  }

  /** What comes out at this moment. */
  @inline
  out(now: i32): Pair {
    const old = readPair(this.samples, now - this.firstDelay, now - this.secondDelay, MASK);
    this.smoothed = plus(times(this.gain, old), times(this.smoothing, this.smoothed));
    return this.smoothed;
  }

  /** What goes in instead. */
  @inline
  put(now: i32, x: Pair): void {
    writePair(this.samples, now, MASK, x);
  }
}

/**
 * Eight delay lines that feed each other. Short ones ring as densely and inharmonically as sheet metal; longer
 * ones are the walls of a small room.
 */
export class Echoes {
  private readonly a: Lines = new Lines();
  private readonly b: Lines = new Lines();
  private readonly c: Lines = new Lines();
  private readonly d: Lines = new Lines();
  private now: i32 = 0;

  /** Part of its caller's loop: a call for every sample would take half as long again. */
  @inline
  next(x: f64): f64 {
    const now = this.now;
    this.now = (now + 1) & MASK;
    const a = this.a.out(now);
    const b = this.b.out(now);
    const c = this.c.out(now);
    const d = this.d.out(now);
    const upper = plus(a, b);
    const lower = plus(c, d);
    const shared = both(0.25 * total(plus(upper, lower)));
    const fresh = both(x);
    this.a.put(now, plus(minus(a, shared), fresh));
    this.b.put(now, minus(minus(b, shared), fresh));
    this.c.put(now, plus(minus(c, shared), fresh));
    this.d.put(now, minus(minus(d, shared), fresh));
    return 0.35 * total(minus(upper, lower));
  }

  /** The delays spread evenly in pitch. Times in seconds; `highT60` is that of 10 kHz. */
  start(shortest: f64, longest: f64, t60: f64, highT60: f64, sampleRate: f64): void {
    // A little off the even spread, so that no two lines share their echoes.
    const step = Math.pow(longest / shortest, 1 / 7.0);
    this.a.start(shortest, shortest * Math.pow(step, 4.13), t60, highT60, sampleRate);
    this.b.start(shortest * Math.pow(step, 1.2), shortest * Math.pow(step, 4.9), t60, highT60, sampleRate);
    this.c.start(shortest * Math.pow(step, 1.8), shortest * Math.pow(step, 6.05), t60, highT60, sampleRate);
    this.d.start(shortest * Math.pow(step, 3.1), longest, t60, highT60, sampleRate);
  }
}

function total(a: Pair): f64 {
  return firstOf(a) + secondOf(a);
}
