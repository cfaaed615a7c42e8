import { LowPass } from "../low-pass";
import { NoiseBurst } from "../noise-burst";
import { Timbre } from "./timbre";

/** 1/Q of the filter that the player's force opens. */
const TONE_DAMPING: f64 = 0.92;
const SCRATCH_SECONDS: f64 = 0.0025;
const RATTLE_SECONDS: f64 = 0.0012;
/** No support is quite rigid: without this some partials would be missing altogether. */
const CREEP: f64 = 0.2;
const KNOCK: f64 = 0.6;
const RATTLES: f64 = 3;
const HARD_TONE_HZ: f64 = 9000;
const CROWDED_SECONDS: f64 = 0.003;

/**
 * What sets a string in motion, as a wave that enters it once: a rectangle as wide as the pluck's share of the
 * period, with edges as soft as the plectrum or finger, and its scratch.
 */
export class Pluck {
  /** What is heard of plectrum or finger itself, beside the string. */
  contact: f64 = 0;

  private time: f64 = 0;
  private length: f64 = 0;
  private period: f64 = 0;
  private width: f64 = 0;
  private edge: f64 = 0;
  private height: f64 = 0;
  private strike: f64 = 0;
  private presence: f64 = 0;
  private rattle: f64 = 0;
  private nextRattle: f64 = 0;
  private sampleRate: f64 = 0;
  private seed: u32 = 0;
  private isToned: bool = false;
  private readonly scratch: NoiseBurst = new NoiseBurst();
  private readonly rattling: NoiseBurst = new NoiseBurst();
  private readonly tone: LowPass = new LowPass();

  isOver(): bool {
    return this.time >= this.length;
  }

  stop(): void {
    this.length = 0;
  }

  /** `toneHz` darkens the pluck; NaN leaves it as it is. */
  start(period: f64, height: f64, timbre: Timbre, toneHz: f64, sampleRate: f64, seed: u32): void {
    this.time = 0;
    this.period = period;
    this.width = max(timbre.pluckPosition * period, 1.0);
    this.edge = min(max(timbre.edge * sampleRate, 1.0), 0.5 * period);
    this.strike = timbre.strike * sampleRate;
    // Noise that lasts longer than the period meets itself in the string and would pile up.
    const room = min(period / (CROWDED_SECONDS * sampleRate), 1.0);
    this.rattle = height * timbre.fretNoise * room;
    this.nextRattle = period;
    this.sampleRate = sampleRate;
    this.seed = seed;
    this.length = max((RATTLES + 0.3) * period, 10 * SCRATCH_SECONDS * sampleRate) + 0.002 * sampleRate;

    this.height = timbre.isNoise ? 0 : height;
    const scratch = timbre.isNoise ? 0.5 : timbre.noise;
    const fade = timbre.isNoise ? period / sampleRate : SCRATCH_SECONDS;
    this.scratch.start(height * scratch * Math.sqrt(room), fade, 0.08 * timbre.noiseHz, timbre.noiseHz, sampleRate, seed);
    this.rattling.stop();

    // Thin strings let more of the plectrum be heard, a soft touch less.
    const hardness = isFinite(toneHz) ? min(toneHz / HARD_TONE_HZ, 1.0) : 1;
    this.presence = hardness * min(Math.pow(sampleRate / period / 330, 0.8), 1.0);
    this.isToned = isFinite(toneHz);
    this.tone.reset();
    if (this.isToned) this.tone.tune(toneHz, sampleRate, TONE_DAMPING);
  }

  next(): f64 {
    const time = this.time;
    this.time = time + 1;
    if (this.rattle > 0 && time >= this.nextRattle && time < (RATTLES + 0.5) * this.period) this.startRattle();
    const shape = this.strike > 0 ? this.struck(time) : this.plucked(time);
    const scratch = this.scratch.next();
    const x = this.height * shape + scratch + this.rattling.next();
    this.contact = this.presence * (KNOCK * this.height * push(time / (3 * this.edge)) + 6 * scratch);
    return this.isToned ? this.tone.next(x) : x;
  }

  /** The string hits the frets each time that the wave comes back. */
  private startRattle(): void {
    this.nextRattle += this.period;
    this.seed++;
    this.rattling.start(this.rattle, RATTLE_SECONDS, 500, 9000, this.sampleRate, this.seed);
  }

  /**
   * A rectangle whose last bit creeps back over the rest of the period, without its mean. The mean fades in,
   * and out a period later, so that the wave closes.
   */
  private plucked(time: f64): f64 {
    const rest = this.period - this.width;
    const away = (1 - CREEP) * rise((time - this.width) / this.edge) + CREEP * rise((time - this.width) / rest);
    const fade = 0.2 * this.period;
    const mean = (this.width + 0.5 * CREEP * (rest - this.edge)) / this.period;
    return rise(time / this.edge) - away - mean * (rise(time / fade) - rise((time - this.period) / fade));
  }

  /** A short push, and its reflection from the near end of the string. */
  private struck(time: f64): f64 {
    const height = 1.1 * min(1.2, Math.sqrt(this.period / (8 * this.strike)));
    return height * (push(time / this.strike) - push((time - this.width) / this.strike));
  }
}

/** From 0 to 1, softly. */
function rise(x: f64): f64 {
  return x <= 0 ? 0 : x >= 1 ? 1 : x * x * (3 - 2 * x);
}

/** From 0 to 1 and back. */
function push(x: f64): f64 {
  return x <= 0 || x >= 1 ? 0 : 0.5 - 0.5 * Math.cos(2 * Math.PI * x);
}
