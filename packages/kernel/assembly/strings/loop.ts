import { remaining, smoothedImaginary, smoothedReal } from "../damping";

/** Samples of one delay line: a power of two. The longest period that fits leaves room for the ripple. */
export const LINE_LENGTH: i32 = 16384;
const LONGEST_PERIOD: f64 = 12000;

const LONGEST_MEAN_T60: f64 = 14;
const HIGH_HZ: f64 = 4000;
/** Below this many samples a period has no room for stiffness and ripple. */
const SHORTEST_RICH_PERIOD: f64 = 16;
/** How much older than the wave its faint echo is, in periods, and how strong beside what the string loses. */
const RIPPLE_AGE: f64 = 0.3;
const RIPPLE: f64 = 0.33;
const HIGH_RIPPLE: f64 = 0.5;

/** The frequency, or the nearest octave of it that a loop can hold at this sample rate. */
export function playable(frequency: f64, sampleRate: f64): f64 {
  const lowest = sampleRate / LONGEST_PERIOD;
  if (!isFinite(frequency) || frequency < lowest) return lowest;
  let result = frequency;
  while (result > sampleRate / 6) result *= 0.5;
  return result;
}

/**
 * What a wave meets on its way round the string, once a period: it loses what the string loses, its higher
 * partials hurry ahead as they do in stiff steel, and a faint echo lets neighbouring partials die away
 * differently.
 */
export class Loop {
  sampleRate: f64 = 0;

  /** The loss: what passes as it is, and what passes through a one-pole low-pass. */
  direct: f64 = 0;
  soft: f64 = 0;
  softening: f64 = 0;

  /** The pole of two all-passes. */
  stretch: f64 = 0;

  /** The echo: its strength at the lowest partials, and what is added towards the highest. */
  ripple: f64 = 0;
  highRipple: f64 = 0;
  rippleDelay: i32 = 0;

  /**
   * Sets how long the fundamental and the partials at 4 kHz take to fall by 60 dB. Losses begin to grow well
   * below `cornerHz` and stay the same above it.
   */
  damp(frequency: f64, t60: f64, highT60: f64, cornerHz: f64): void {
    const period = this.sampleRate / frequency;
    const gain = remaining(1 / frequency, t60);
    const hasRipple = period >= SHORTEST_RICH_PERIOD;
    this.ripple = hasRipple ? RIPPLE * (1 - gain) : 0;
    this.rippleDelay = <i32>(RIPPLE_AGE * period);

    const corner = max(cornerHz, 3 * frequency);
    this.softening = 1 - Math.exp((-2 * Math.PI * min(corner / this.sampleRate, 0.45)));
    const high = min(max(HIGH_HZ, 2 * frequency), 0.45 * this.sampleRate);
    const share = this.softShareFor(min(remaining(1 / frequency, highT60) / gain, 1.0), high);
    this.highRipple = hasRipple ? HIGH_RIPPLE * Math.sqrt(share * (1 - gain)) : 0;
    this.direct = 1 - share;
    this.soft = share;
    // Where the fundamental needs help, the wave's mean value must not outlive it by much.
    const highest = remaining(1 / frequency, min(2 * t60, LONGEST_MEAN_T60)) / (1 + this.ripple);
    const level = min(gain / this.gainAt(frequency), highest);
    this.direct *= level;
    this.soft *= level;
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

  /** How many samples of delay line make this pitch. */
  delayFor(frequency: f64): f64 {
    return max(this.sampleRate / frequency - this.lagAt(frequency), 2.0);
  }

  /** How much must pass through the low-pass, so that just `ratio` of this frequency remains. */
  private softShareFor(ratio: f64, frequency: f64): f64 {
    const angle = this.angleOf(frequency);
    const real = 1 - smoothedReal(1 - this.softening, angle);
    const imaginary = smoothedImaginary(1 - this.softening, angle);
    const square = real * real + imaginary * imaginary;
    return (real - Math.sqrt(max(real * real - square * (1 - ratio * ratio), 0.0))) / square;
  }

  private gainAt(frequency: f64): f64 {
    const angle = this.angleOf(frequency);
    return (
      Math.hypot(this.lossReal(angle), this.lossImaginary(angle)) *
      Math.hypot(this.rippleReal(angle), this.rippleImaginary(angle))
    );
  }

  /** How many samples the wave spends outside the delay line at this frequency. */
  private lagAt(frequency: f64): f64 {
    const angle = this.angleOf(frequency);
    const sine = Math.sin(angle);
    const cosine = Math.cos(angle);
    const stretching =
      Math.atan2(sine, this.stretch + cosine) - Math.atan2(this.stretch * sine, 1 + this.stretch * cosine);
    const loss = Math.atan2(this.lossImaginary(angle), this.lossReal(angle));
    const rippling = Math.atan2(this.rippleImaginary(angle), this.rippleReal(angle));
    return (2 * stretching - loss - rippling) / angle;
  }

  // What loss and ripple make of an angle: the two parts of a complex number each.

  private lossReal(angle: f64): f64 {
    return this.direct + this.soft * smoothedReal(1 - this.softening, angle);
  }

  private lossImaginary(angle: f64): f64 {
    return this.soft * smoothedImaginary(1 - this.softening, angle);
  }

  private rippleReal(angle: f64): f64 {
    const echo = angle * <f64>this.rippleDelay;
    return 1 + this.echoReal(angle) * Math.cos(echo) + this.echoImaginary(angle) * Math.sin(echo);
  }

  private rippleImaginary(angle: f64): f64 {
    const echo = angle * <f64>this.rippleDelay;
    return this.echoImaginary(angle) * Math.cos(echo) - this.echoReal(angle) * Math.sin(echo);
  }

  private echoReal(angle: f64): f64 {
    return this.ripple + this.highRipple * (1 - smoothedReal(1 - this.softening, angle));
  }

  private echoImaginary(angle: f64): f64 {
    return -this.highRipple * smoothedImaginary(1 - this.softening, angle);
  }

  private angleOf(frequency: f64): f64 {
    return (2 * Math.PI * frequency) / this.sampleRate;
  }
}
