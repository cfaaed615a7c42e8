import type { MessageEngine } from "../engine/pedalboard-engine.ts";

/**
 * Where the song stands, and how fast it moves. It has no clock: every call says what time it is, in seconds, so
 * that a step of the playback reckons with one time only.
 */
export class SequenceTransport {
  /** Seconds of the song at the anchor, from which on it moves. */
  #position = 0;
  #anchor = 0;
  #speed = 1;
  #isPlaying = false;

  get isPlaying(): boolean {
    return this.#isPlaying;
  }

  get speed(): number {
    return this.#speed;
  }

  /** Starts moving, or waits so many seconds before it does. */
  play(now: number, holdSeconds = 0): void {
    if (this.#isPlaying) return;
    this.#isPlaying = true;
    this.#anchor = now + holdSeconds;
  }

  pause(now: number): void {
    this.#position = this.positionAt(now);
    this.#isPlaying = false;
  }

  /** Goes to another place, and on from there when it moves, after a wait if need be. A longer one goes on. */
  seek(now: number, position: number, holdSeconds = 0): void {
    this.#position = Math.max(0, position);
    this.#anchor = Math.max(now + holdSeconds, this.#anchor);
  }

  /** The place stays. Speeds of 0 and less are ignored. */
  setSpeed(now: number, speed: number): void {
    if (!(speed > 0)) return;
    this.seek(now, this.positionAt(now));
    this.#speed = speed;
  }

  positionAt(now: number): number {
    return this.#isPlaying ? Math.max(this.#position, this.approachAt(now)) : this.#position;
  }

  /** As `positionAt`; but during a wait it lies before the start by the time that is left. */
  approachAt(now: number): number {
    return this.#position + (now - this.#anchor) * this.#speed;
  }
}

/** One moment on both clocks, in seconds. */
interface Moment {
  readonly now: number;
  /** The same moment as the engine counts it. */
  readonly engineTime: number;
}

/**
 * The engine's clock, or the page's while there is no engine. It goes on evenly when one takes over from the other, and
 * stands still while an engine is on its way: what is played then is to be heard from its first note.
 */
export class PlaybackClock {
  #source: MessageEngine | null | undefined;
  #offset = 0;
  #last = 0;

  /** Reads the clock, once. */
  read(engine: MessageEngine | null, isEngineExpected: boolean): Moment {
    if (!engine && isEngineExpected) {
      this.#source = undefined;
      return { now: this.#last, engineTime: 0 };
    }
    const engineTime = engine ? engine.currentTime() : performance.now() / 1000;
    if (engine !== this.#source) {
      this.#source = engine;
      this.#offset = this.#last - engineTime;
    }
    this.#last = engineTime + this.#offset;
    return { now: this.#last, engineTime };
  }
}

const STEP_MS = 25;

/**
 * Calls back often enough for sound that is handed over ahead of time, and for lights that come with it. It asks for no
 * frames: each would have the whole window looked through, and a hidden one gets none.
 */
export class StepLoop {
  readonly #step: () => void;
  #timer = 0;

  constructor(step: () => void) {
    this.#step = step;
  }

  start(): void {
    this.stop();
    this.#timer = window.setInterval(this.#step, STEP_MS);
  }

  stop(): void {
    clearInterval(this.#timer);
  }
}
