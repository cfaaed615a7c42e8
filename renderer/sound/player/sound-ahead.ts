import {
  LOOKAHEAD_SECONDS,
  MetronomeTicker,
  markerIndexAt,
  type SequenceDocument,
  type SequenceMarker,
  SequenceScheduler,
  trackSoundsAt,
} from "@quavrelle/sequence";
import type { MessageEngine } from "../engine/pedalboard-engine.ts";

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

/** Seconds of the song. */
export interface PlaybackRange {
  readonly start: number;
  readonly end: number;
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
  /** Nothing before it sounds. */
  #floor = 0;
  /** What sounds before this has been handed over. */
  #end = 0;
  /** The next round of the range has been begun, while the playhead is still in the last one. */
  #isRoundAhead = false;

  constructor(document: SequenceDocument) {
    this.#document = document;
    this.#scheduler = new SequenceScheduler(document);
    this.#metronome = new MetronomeTicker(document.beatGrid);
  }

  /** How many seconds before a place the grace notes of its beat begin. */
  leadInAt(position: number): number {
    return this.#beatAt(position)?.leadIn ?? 0;
  }

  /** Silences what sounds and goes on from the playhead, with the sounds that the tracks have there. */
  restart({ engine, engineTime, position, range }: Playhead): void {
    engine?.allNotesOff();
    // What began with this beat is struck again; the beat before stays silent.
    const start = Math.max(range?.start ?? 0, this.#beatAt(position)?.at ?? 0);
    this.#goTo(position, start, engine, engineTime);
    this.#end = position;
    this.#engine = engine;
    this.#isRoundAhead = false;
  }

  /** The playhead has gone back from the end of its range to the start. */
  startRound(playhead: Playhead, range: PlaybackRange): void {
    if (!this.#isRoundAhead) this.restart({ ...playhead, position: range.start });
    else this.#end -= range.end - range.start;
    this.#isRoundAhead = false;
  }

  /** To be called at every step of the playback. */
  advance(playhead: Playhead, isMetronomeOn: boolean): void {
    const { engine, engineTime, position, speed, range } = playhead;
    const isLate = position > this.#end + LONGEST_DELAY_SECONDS;
    // An engine that comes before the music begins gets its first beat, not the one before.
    const from = this.#engine ? position : Math.max(position, this.#end);
    if (engine !== this.#engine || isLate || (this.#isRoundAhead && !range))
      this.restart({ ...playhead, position: from });
    if (!engine) return;
    this.#end = position + LOOKAHEAD_SECONDS * speed;
    const roundEnd = range ? this.#roundEndOf(range) : Number.POSITIVE_INFINITY;
    if (!this.#isRoundAhead) this.#handOver(engine, playhead, isMetronomeOn, roundEnd);
    if (!range || range.start >= range.end || this.#end < roundEnd) return;
    // Begun only when this round is over, the next one would come late.
    if (!this.#isRoundAhead) this.#beginRound(engine, range, engineTime + (roundEnd - position) / speed);
    const inNextRound = { ...playhead, position: position - (range.end - range.start) };
    this.#handOver(engine, inNextRound, isMetronomeOn, roundEnd);
  }

  /** The grace notes that lead to the start of the range take their time from its end. */
  #roundEndOf({ start, end }: PlaybackRange): number {
    return end - Math.min(this.leadInAt(start), (end - start) / 2);
  }

  #beatAt(position: number): SequenceMarker | undefined {
    const { markers } = this.#document;
    return markers[markerIndexAt(markers, position + SAME_PLACE_SECONDS)];
  }

  #beginRound(engine: MessageEngine, { start }: PlaybackRange, atTime: number): void {
    engine.handleMessages(this.#scheduler.release(), atTime);
    this.#goTo(start, start, engine, atTime);
    this.#isRoundAhead = true;
  }

  #goTo(position: number, start: number, engine: MessageEngine | null, atTime: number): void {
    this.#floor = start - SAME_PLACE_SECONDS;
    this.#scheduler.reset(position, this.#floor, this.leadInAt(position) + SAME_PLACE_SECONDS);
    this.#metronome.reset(position, this.#floor);
    engine?.handleMessages(trackSoundsAt(this.#document, position), atTime);
  }

  #handOver(
    engine: MessageEngine,
    { engineTime, position, speed }: Playhead,
    isMetronomeOn: boolean,
    roundEnd: number,
  ): void {
    if (!isMetronomeOn) this.#metronome.reset(position, Math.max(position, this.#floor));
    const ceiling = roundEnd - SAME_PLACE_SECONDS;
    for (const player of isMetronomeOn ? [this.#scheduler, this.#metronome] : [this.#scheduler]) {
      for (const { messages, atTime } of player.advance(position, engineTime, speed, ceiling)) {
        engine.handleMessages(messages, atTime);
      }
    }
  }
}
