import { remaining, smoothingFor } from "../damping";

/** Samples of one delay line: a power of two. The longest period that fits leaves room for the ripple tap. */
export const LINE_LENGTH: i32 = 16384;
export const LONGEST_PERIOD: f64 = 12000;

const MASK: i32 = LINE_LENGTH - 1;
/** How much older than the wave itself its faint echo is, in periods. */
const RIPPLE_AGE: f64 = 0.3;
/** Below this many samples a period has no room for stiffness and ripple. */
const SHORTEST_RICH_PERIOD: f64 = 16;

/**
 * One direction in which a string vibrates: a wave that runs round a delay line once a period. On its way it
 * loses what the string loses, its higher partials hurry ahead as they do in stiff steel, and a faint echo
 * lets neighbouring partials die away differently.
 */
export class Loop {
  private readonly line: usize = heap.alloc(<usize>LINE_LENGTH * sizeof<f32>());
  private head: i32;
  private delay: f64;
  private delayStep: f64;
  private sampleRate: f64;

  private feedback: f64;
  private smoothing: f64;
  private smoothed: f64;

  private stretch: f64;
  private stretched1: f64;
  private stretched2: f64;

  private ripple: f64;
  private rippleDelay: i32;

  reset(sampleRate: f64): void {
    memory.fill(this.line, 0, <usize>LINE_LENGTH * sizeof<f32>());
    this.head = 0;
    this.sampleRate = sampleRate;
    this.delayStep = 0;
    this.smoothed = 0;
    this.stretched1 = 0;
    this.stretched2 = 0;
  }

  /** Sets how long the fundamental and the partials near 4 kHz take to fall by 60 dB. */
  damp(frequency: f64, t60: f64, highT60: f64): void {
    const period = this.sampleRate / frequency;
    this.ripple = period < SHORTEST_RICH_PERIOD ? 0 : (0.33 * 6.91) / (frequency * t60);
    this.rippleDelay = <i32>(RIPPLE_AGE * period);
    const angle = (2 * Math.PI) / period;
    const highAngle = min((2 * Math.PI * max(4000.0, 1.5 * frequency)) / this.sampleRate, 0.9 * Math.PI);
    const gain = remaining(1 / frequency, t60);
    const highGain = min(remaining(1 / frequency, highT60), gain);
    this.smoothing = min(smoothingFor(highGain / gain, Math.cos(angle), Math.cos(highAngle)), 0.85);
    this.feedback = gain / this.smoothingGain(angle) / this.rippleGain(angle);
    // What sustains a high note may let the wave's mean value grow.
    const highest = 0.9999 - 2 * this.ripple;
    if (this.feedback > highest) {
      this.feedback = highest;
      this.smoothing = smoothingFor(gain / highest, 1, Math.cos(angle));
    }
  }

  /** Moves the partials where a string of this stiffness has them; exactly so near `fitHz`. */
  stiffen(frequency: f64, inharmonicity: f64, fitHz: f64): void {
    this.stretch = 0;
    const period = this.sampleRate / frequency;
    if (period < SHORTEST_RICH_PERIOD || inharmonicity <= 0) return;
    const partial = max(2.0, Math.round(fitHz / frequency));
    const partialHz =
      partial * frequency * Math.sqrt((1 + inharmonicity * partial * partial) / (1 + inharmonicity));
    if (partialHz > 0.4 * this.sampleRate) return;
    const wanted = period - (partial * this.sampleRate) / partialHz;
    let low = -0.98;
    let high = 0.0;
    for (let i = 0; i < 24; i++) {
      this.stretch = 0.5 * (low + high);
      if (this.lagAt(frequency) - this.lagAt(partialHz) > wanted) low = this.stretch;
      else high = this.stretch;
    }
  }

  /** Sets the pitch. With `samples` the wave gets there in that time, without a step. */
  tune(frequency: f64, samples: f64): void {
    const delay = max(this.sampleRate / frequency - this.lagAt(frequency), 2.0);
    if (samples > 0) {
      this.delayStep = (delay - this.delay) / samples;
    } else {
      this.delay = delay;
      this.delayStep = 0;
    }
  }

  /** Ends a glide where it has got to. */
  hold(): void {
    this.delayStep = 0;
  }

  /** Moves the wave on by one sample: the share of it that is kept, and what the player adds. */
  next(added: f64, kept: f64): f64 {
    const whole = <i32>this.delay;
    const part = this.delay - <f64>whole;
    const at = this.head - whole;
    let x = interpolate(this.sample(at + 1), this.sample(at), this.sample(at - 1), this.sample(at - 2), part);
    const echo = this.sample(at - this.rippleDelay);
    x += this.ripple * (echo + part * (this.sample(at - this.rippleDelay - 1) - echo));

    const once = this.stretch * x + this.stretched1;
    this.stretched1 = x - this.stretch * once;
    const twice = this.stretch * once + this.stretched2;
    this.stretched2 = once - this.stretch * twice;

    this.smoothed = this.feedback * (1 - this.smoothing) * twice + this.smoothing * this.smoothed;
    const wave = kept * this.smoothed + added;
    store<f32>(this.line + ((<usize>(this.head & MASK)) << 2), <f32>wave);
    this.head = (this.head + 1) & MASK;
    this.delay += this.delayStep;
    return wave;
  }

  /** What the wave was `age` samples before the last one. */
  past(age: f64): f64 {
    const whole = <i32>age;
    const at = this.head - 1 - whole;
    const newer = this.sample(at);
    return newer + (age - <f64>whole) * (this.sample(at - 1) - newer);
  }

  private sample(index: i32): f64 {
    return <f64>load<f32>(this.line + ((<usize>(index & MASK)) << 2));
  }

  /** How many samples the wave spends outside the delay line at this frequency. */
  private lagAt(frequency: f64): f64 {
    const angle = (2 * Math.PI * frequency) / this.sampleRate;
    const sine = Math.sin(angle);
    const cosine = Math.cos(angle);
    const stretching =
      Math.atan2(sine, this.stretch + cosine) - Math.atan2(this.stretch * sine, 1 + this.stretch * cosine);
    const smoothing = Math.atan2(this.smoothing * sine, 1 - this.smoothing * cosine);
    const rippleAngle = angle * <f64>this.rippleDelay;
    const rippling = Math.atan2(this.ripple * Math.sin(rippleAngle), 1 + this.ripple * Math.cos(rippleAngle));
    return (2 * stretching + smoothing + rippling) / angle;
  }

  private smoothingGain(angle: f64): f64 {
    const p = this.smoothing;
    return (1 - p) / Math.sqrt(1 - 2 * p * Math.cos(angle) + p * p);
  }

  private rippleGain(angle: f64): f64 {
    const r = this.ripple;
    return Math.sqrt(1 + 2 * r * Math.cos(angle * <f64>this.rippleDelay) + r * r);
  }
}

/** Four-point Lagrange interpolation between `b` and `c`. */
function interpolate(a: f64, b: f64, c: f64, d: f64, part: f64): f64 {
  const c1 = c - a / 3 - b / 2 - d / 6;
  const c2 = (a + c) / 2 - b;
  const c3 = (d - a) / 6 + (b - c) / 2;
  return ((c3 * part + c2) * part + c1) * part + b;
}
