import {
  LOOKAHEAD_SECONDS,
  MetronomeTicker,
  markerIndexAt,
  type SequenceDocument,
  SequenceScheduler,
  trackSoundsAt,
} from "@quavrelle/sequence";
import type { MessageEngine } from "../contracts/index.ts";

/** Seconds of the song. */
export interface PlaybackRange {
  readonly start: number;
  readonly end: number;
}

/** A moment of the playback. */
export interface Playhead {
  /** Null while nothing can sound. */
  readonly engine: MessageEngine | null;
  readonly engineTime: number;
  /** Seconds of the song. */
  readonly position: number;
  readonly speed: number;
  /** Nothing outside it may sound; null for the whole song. */
  readonly range: PlaybackRange | null;
}

/** Places that are nearer than this are the same: times of beats are rounded. */
const SAME_PLACE_SECONDS = 0.0001;

/** So much of the song may come late, after a page stood still. What comes later is left out, not played all at once. */
const LONGEST_DELAY_SECONDS = 0.25;

/** Hands the engine what the song sounds next. */
export class SoundAhead {
  readonly #document: SequenceDocument;
  readonly #scheduler: SequenceScheduler;
  readonly #metronome: MetronomeTicker;
  #engine: MessageEngine | null = null;
  /** What sounds before this has been handed over. */
  #end = 0;

  constructor(document: SequenceDocument) {
    this.#document = document;
    this.#scheduler = new SequenceScheduler(document);
    this.#metronome = new MetronomeTicker(document.beatGrid);
  }

  /** Silences what sounds and goes on from the playhead, with the sounds that the tracks have there. */
  restart({ engine, engineTime, position, range }: Playhead): void {
    const { markers } = this.#document;
    const beat = markers[markerIndexAt(markers, position + SAME_PLACE_SECONDS)];
    // What began with this beat is struck again; the beat before stays silent.
    const floor = Math.max(range?.start ?? 0, beat?.at ?? 0) - SAME_PLACE_SECONDS;
    this.#scheduler.reset(position, floor);
    this.#metronome.reset(position, floor);
    this.#end = position;
    this.#engine = engine;
    engine?.allNotesOff();
    engine?.handleMessages(trackSoundsAt(this.#document, position), engineTime);
  }

  /** To be called at every step of the playback. */
  advance(playhead: Playhead, isMetronomeOn: boolean): void {
    const { engine, engineTime, position, speed, range } = playhead;
    if (engine !== this.#engine || position > this.#end + LONGEST_DELAY_SECONDS) this.restart(playhead);
    if (!engine) return;
    if (!isMetronomeOn) this.#metronome.reset(position, position);
    const ceiling = range ? range.end - SAME_PLACE_SECONDS : undefined;
    for (const player of isMetronomeOn ? [this.#scheduler, this.#metronome] : [this.#scheduler]) {
      for (const { messages, atTime } of player.advance(position, engineTime, speed, ceiling)) {
        engine.handleMessages(messages, atTime);
      }
    }
    this.#end = position + LOOKAHEAD_SECONDS * speed;
  }
}
