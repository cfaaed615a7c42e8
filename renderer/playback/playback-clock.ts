import type { MessageEngine } from "../contracts/index.ts";

/** One moment on both clocks, in seconds. */
export interface Moment {
  readonly now: number;
  /** The same moment as the engine counts it. */
  readonly engineTime: number;
}

/** The engine's clock, or the page's while there is no engine. It goes on evenly when one takes over from the other. */
export class PlaybackClock {
  #source: MessageEngine | null | undefined;
  #offset = 0;
  #last = 0;

  /** Reads the clock, once. */
  read(engine: MessageEngine | null): Moment {
    const engineTime = engine ? engine.currentTime() : performance.now() / 1000;
    if (engine !== this.#source) {
      this.#source = engine;
      this.#offset = this.#last - engineTime;
    }
    this.#last = engineTime + this.#offset;
    return { now: this.#last, engineTime };
  }
}
