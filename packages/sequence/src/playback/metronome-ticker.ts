import type { BeatGridEntry } from "../document/sequence-document.ts";
import type { EngineMessageBatch } from "./engine-messages.ts";
import { Upcoming } from "./upcoming.ts";

/** The metronome's counterpart of the scheduler: turns the beats of a performance into ticks as they come due. */
export class MetronomeTicker {
  readonly #upcoming: Upcoming<BeatGridEntry>;

  constructor(beats: readonly BeatGridEntry[], lookaheadSeconds?: number) {
    this.#upcoming = new Upcoming(beats, lookaheadSeconds);
  }

  /** As the scheduler's `advance`. */
  advance(
    position: number,
    engineTime: number,
    speed: number,
    ceiling?: number,
  ): readonly EngineMessageBatch[] {
    return this.#upcoming.take(position, engineTime, speed, ceiling).map(({ atTime, entries }) => ({
      atTime,
      messages: entries.map(({ isDownbeat }) => ({ kind: "metronomeTick", isDownbeat })),
    }));
  }

  reset(position: number, floor?: number): void {
    this.#upcoming.reset(position, floor);
  }
}
