import { Pair, both, firstOf, minus, pair, plus, readPair, secondOf, times, writePair } from "../pair";
import { LINE_LENGTH, Loop, playable } from "./loop";
import { Timbre } from "./timbre";

const MASK: i32 = LINE_LENGTH - 1;
const SIXTH: f64 = 1.0 / 6;

/** Semitones: the pitch lies between the two. */
const FIRST_DETUNE: f64 = -0.0015;
const SECOND_DETUNE: f64 = 0.0045;
const SECOND_HIGH_T60: f64 = 1.3;
/** A pickup hears a stretch of the string: no partial quite escapes it. */
const PICKUP_DEPTH: f64 = 0.85;

/**
 * The two directions in which a string vibrates. Each is a wave that runs round a delay line once a period; both
 * go the same way side by side, and beat against each other.
 */
export class Vibration {
  private readonly first: Loop = new Loop();
  private readonly second: Loop = new Loop();
  private readonly lines: usize = heap.alloc(<usize>LINE_LENGTH * 2 * sizeof<f32>());
  private head: i32 = 0;
  private frequency: f64 = 0;
  private sampleRate: f64 = 0;
  /** How loud each direction is heard. */
  private level: Pair = both(0);
  /** How many samples a wave takes from the pickup to the bridge and back; 0 without a pickup. */
  private pickupAge: f64 = 0;

  /** Where pitch and losses have got to, and how far they move with every sample. */
  private delay: Pair = both(0);
  private direct: Pair = both(0);
  private soft: Pair = both(0);
  private delayStep: Pair = both(0);
  private directStep: Pair = both(0);
  private softStep: Pair = both(0);

  private softened: Pair = both(0);
  private softenedEcho: Pair = both(0);
  private stretched1: Pair = both(0);
  private stretched2: Pair = both(0);

  /** Brings the string to rest, ready to sound as `timbre` says. */
  start(frequency: f64, timbre: Timbre, sampleRate: f64): void {
    this.frequency = frequency;
    this.sampleRate = sampleRate;
    this.level = pair(1, timbre.secondLevel);
    this.pickupAge = (timbre.pickupPosition * sampleRate) / frequency;
    this.head = 0;
    this.softened = both(0);
    this.softenedEcho = both(0);
    this.stretched1 = both(0);
    this.stretched2 = both(0);
    memory.fill(this.lines, 0, <usize>LINE_LENGTH * 2 * sizeof<f32>());

    this.first.sampleRate = sampleRate;
    this.second.sampleRate = sampleRate;
    this.damp(timbre, timbre.highT60, timbre.cornerHz);
    const fitHz = frequency < 80 ? 800.0 : 1800.0;
    const spread = 0.0001 * (frequency / 82) * (frequency / 82);
    this.first.stiffen(frequency, timbre.inharmonicity, fitHz);
    this.second.stiffen(frequency, timbre.inharmonicity + min(spread, 0.001), fitHz);
  }

  /** Sets what the string loses. It gets there with the next move. */
  damp(timbre: Timbre, highT60: f64, cornerHz: f64): void {
    const t60 = timbre.t60;
    this.first.damp(this.frequency, t60, highT60, cornerHz);
    this.second.damp(this.frequency, t60 * timbre.secondT60, highT60 * SECOND_HIGH_T60, cornerHz);
  }

  /**
   * Sets how many semitones the string stands from its pitch, and the share of the wave that the player leaves.
   * The wave gets there, and to new losses, in so many samples.
   */
  move(offset: f64, kept: f64, samples: f64): void {
    const delay = pair(
      this.first.delayFor(this.bent(offset + FIRST_DETUNE)),
      this.second.delayFor(this.bent(offset + SECOND_DETUNE)),
    );
    const direct = times(both(kept), pair(this.first.direct, this.second.direct));
    const soft = times(both(kept), pair(this.first.soft, this.second.soft));
    if (samples > 0) {
      this.delayStep = f64x2.div(minus(delay, this.delay), both(samples));
      this.directStep = f64x2.div(minus(direct, this.direct), both(samples));
      this.softStep = f64x2.div(minus(soft, this.soft), both(samples));
    } else {
      this.delay = delay;
      this.direct = direct;
      this.soft = soft;
      this.hold();
    }
  }

  /** Ends a move where it has got to. */
  hold(): void {
    this.delayStep = both(0);
    this.directStep = both(0);
    this.softStep = both(0);
  }

  /**
   * Moves the waves on by `count` samples. `added` is what the player adds; `heard` collects what is heard at the
   * bridge, or where a pickup stands: the waves pass it twice.
   */
  run(added: StaticArray<f64>, heard: StaticArray<f64>, count: i32): void {
    const lines = this.lines;
    const stretch = pair(this.first.stretch, this.second.stretch);
    const softening = pair(this.first.softening, this.second.softening);
    const highRipple = pair(this.first.highRipple, this.second.highRipple);
    const ripple = plus(pair(this.first.ripple, this.second.ripple), highRipple);
    const rippleDelay = this.first.rippleDelay;
    const delayStep = this.delayStep;
    const directStep = this.directStep;
    const softStep = this.softStep;
    const isGliding = firstOf(delayStep) != 0 || secondOf(delayStep) != 0;
    const level = this.level;
    const pickupAge = <i32>this.pickupAge;
    const pickupPart = both(this.pickupAge - <f64>pickupAge);
    const pickupDepth = both(pickupAge > 0 ? PICKUP_DEPTH : 0);
    let head = this.head;
    let delay = this.delay;
    let direct = this.direct;
    let soft = this.soft;
    let softened = this.softened;
    let softenedEcho = this.softenedEcho;
    let stretched1 = this.stretched1;
    let stretched2 = this.stretched2;

    // The waves come back from between the second and the third of four samples, each with Lagrange's weight.
    let first: i32 = 0;
    let second: i32 = 0;
    let part = both(0);
    let newest = both(0);
    let newer = both(0);
    let older = both(0);
    let oldest = both(0);

    for (let i = 0; i < count; i++) {
      if (i == 0 || isGliding) {
        first = head - <i32>firstOf(delay);
        second = head - <i32>secondOf(delay);
        part = minus(delay, f64x2.floor(delay));
        const above = plus(part, both(1));
        const below = minus(part, both(1));
        const outer = times(times(part, below), both(SIXTH));
        const inner = times(times(above, minus(part, both(2))), both(0.5));
        newest = times(outer, minus(both(2), part));
        newer = times(inner, below);
        older = times(inner, f64x2.neg(part));
        oldest = times(outer, above);
      }
      const echo = waveBetween(lines, first - rippleDelay, second - rippleDelay, part);
      softenedEcho = between(softenedEcho, echo, softening);
      let x = times(newest, waveAt(lines, first + 1, second + 1));
      x = plus(x, times(newer, waveAt(lines, first, second)));
      x = plus(x, times(older, waveAt(lines, first - 1, second - 1)));
      x = plus(x, times(oldest, waveAt(lines, first - 2, second - 2)));
      x = plus(x, times(ripple, echo));
      x = minus(x, times(highRipple, softenedEcho));

      const once = plus(times(stretch, x), stretched1);
      stretched1 = minus(x, times(stretch, once));
      const twice = plus(times(stretch, once), stretched2);
      stretched2 = minus(once, times(stretch, twice));

      softened = between(softened, twice, softening);
      const lasting = plus(times(direct, twice), times(soft, softened));
      const wave = plus(lasting, both(unchecked(added[i])));
      writePair(lines, head, MASK, wave);

      const passed = waveBetween(lines, head - pickupAge, head - pickupAge, pickupPart);
      const sound = times(level, minus(wave, times(pickupDepth, passed)));
      unchecked((heard[i] = heard[i] + firstOf(sound) + secondOf(sound)));

      head++;
      first++;
      second++;
      delay = plus(delay, delayStep);
      direct = plus(direct, directStep);
      soft = plus(soft, softStep);
    }

    this.head = head & MASK;
    this.delay = delay;
    this.direct = direct;
    this.soft = soft;
    this.softened = softened;
    this.softenedEcho = softenedEcho;
    this.stretched1 = stretched1;
    this.stretched2 = stretched2;
  }

  private bent(semitones: f64): f64 {
    return playable(this.frequency * Math.pow(2, semitones / 12), this.sampleRate);
  }
}

@inline
function waveAt(lines: usize, first: i32, second: i32): Pair {
  return readPair(lines, first, second, MASK);
}

/** Each wave a part of the way to the sample before. */
@inline
function waveBetween(lines: usize, first: i32, second: i32, part: Pair): Pair {
  return between(waveAt(lines, first, second), waveAt(lines, first - 1, second - 1), part);
}

@inline
function between(a: Pair, b: Pair, part: Pair): Pair {
  return plus(a, times(part, minus(b, a)));
}
