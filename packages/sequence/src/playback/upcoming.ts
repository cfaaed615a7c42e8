import { leadingCount } from "../leading-count.ts";

/** How far ahead of the position sounds are handed to the engine: seconds of the song at full speed. */
export const LOOKAHEAD_SECONDS = 0.12;

/** Playing from a place also sounds what lies so many seconds before it, so that its first note is not lost. */
const RESET_BACKOFF_SECONDS = 0.1;

interface Timed {
  readonly at: number;
}

/** The entries of one moment. */
interface Due<Entry> {
  /** Seconds on the engine's clock; never in the past. */
  readonly atTime: number;
  readonly entries: readonly Entry[];
}

/** Gives out a list that ascends by time as playback reaches it: every entry once, a little ahead. */
export class Upcoming<Entry extends Timed> {
  readonly #entries: readonly Entry[];
  readonly #lookaheadSeconds: number;
  #index = 0;

  constructor(entries: readonly Entry[], lookaheadSeconds = LOOKAHEAD_SECONDS) {
    this.#entries = entries;
    this.#lookaheadSeconds = lookaheadSeconds;
  }

  /**
   * What has come due since the last call. `position` and `ceiling` are seconds of the song, and what lies
   * at the ceiling or later waits. `engineTime` is the engine's clock at the position; a speed of 0 or less
   * counts as 1.
   */
  take(
    position: number,
    engineTime: number,
    speed: number,
    ceiling = Number.POSITIVE_INFINITY,
  ): readonly Due<Entry>[] {
    const rate = speed > 0 ? speed : 1;
    const horizon = position + this.#lookaheadSeconds * rate;
    const due: { atTime: number; entries: Entry[] }[] = [];
    let last: Entry | undefined;
    for (let next = this.#entries[this.#index]; next && next.at <= horizon && next.at < ceiling; ) {
      if (next.at === last?.at) due.at(-1)!.entries.push(next);
      else due.push({ atTime: engineTime + Math.max(0, (next.at - position) / rate), entries: [next] });
      last = next;
      this.#index += 1;
      next = this.#entries[this.#index];
    }
    return due;
  }

  /** Goes on a little before the position, but not before the floor. */
  reset(position: number, floor = Number.NEGATIVE_INFINITY): void {
    const start = Math.max(position - RESET_BACKOFF_SECONDS, floor);
    this.#index = leadingCount(this.#entries, ({ at }) => at < start);
  }
}
