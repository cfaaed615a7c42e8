import {
  graceTracksBefore,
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

/** So much of the song may come late, after a page stood still. Of what comes later only that counts which still sounds. */
const LONGEST_DELAY_SECONDS = 0.25;

/** What hands over a song once, or one round of a range. */
interface Round {
  readonly scheduler: SequenceScheduler;
  readonly metronome: MetronomeTicker;
}

const roundOf = (document: SequenceDocument): Round => ({
  scheduler: new SequenceScheduler(document),
  metronome: new MetronomeTicker(document.beatGrid),
});

/** Hands the engine what the song sounds next. */
export class SoundAhead {
  readonly #document: SequenceDocument;
  #round: Round;
  /** The round before, which sounds to its end beside the grace notes that lead to the next one. */
  #ending: Round | null = null;
  #engine: MessageEngine | null = null;
  /** Nothing before it sounds. */
  #floor = 0;
  /** What sounds before this has been handed over. */
  #end = 0;
  /** The next round of the range has been begun, while the playhead is still in the last one. */
  #isRoundAhead = false;

  constructor(document: SequenceDocument) {
    this.#document = document;
    this.#round = roundOf(document);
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
    this.#ending = null;
    this.#end = position;
    this.#engine = engine;
    this.#isRoundAhead = false;
  }

  /** The playhead has gone back from the end of its range to the start. */
  startRound(playhead: Playhead, range: PlaybackRange): void {
    if (!this.#isRoundAhead || this.#ending) this.restart({ ...playhead, position: range.start });
    else this.#end -= range.end - range.start;
    this.#isRoundAhead = false;
  }

  /** To be called at every step of the playback. */
  advance(playhead: Playhead, isMetronomeOn: boolean): void {
    const { engine, position, speed, range } = playhead;
    // An engine that comes before the music begins gets its first beat, not the one before.
    const from = this.#engine ? position : Math.max(position, this.#end);
    if (engine !== this.#engine || (this.#isRoundAhead && !range))
      this.restart({ ...playhead, position: from });
    if (!engine) return;
    if (position > this.#end + LONGEST_DELAY_SECONDS && !this.#isRoundAhead) {
      engine.handleMessages(this.#round.scheduler.catchUp(position), playhead.engineTime);
      this.#round.metronome.reset(position, position);
    }
    this.#end = position + LOOKAHEAD_SECONDS * speed;
    if (range && range.start < range.end) this.#advanceInRounds(engine, playhead, range, isMetronomeOn);
    else this.#handOver(this.#round, engine, playhead, isMetronomeOn, range?.end);
  }

  /** The next round is begun ahead of time: when the last one is over, it would come late. */
  #advanceInRounds(
    engine: MessageEngine,
    playhead: Playhead,
    { start, end }: PlaybackRange,
    isMetronomeOn: boolean,
  ): void {
    const { engineTime, position, speed } = playhead;
    const timeOf = (place: number) => engineTime + (place - position) / speed;
    const leadIn = Math.min(this.leadInAt(start), (end - start) / 2);
    const nextBegin = end - leadIn;
    if (!this.#isRoundAhead) {
      this.#handOver(this.#round, engine, playhead, isMetronomeOn, nextBegin);
      if (this.#end < nextBegin) return;
      this.#beginRound(engine, start, leadIn, timeOf(nextBegin));
    }
    if (this.#ending) this.#handOver(this.#ending, engine, playhead, isMetronomeOn, end);
    if (this.#ending && this.#end >= end) {
      engine.handleMessages(this.#ending.scheduler.release(), timeOf(end));
      this.#ending = null;
    }
    const inNextRound = { ...playhead, position: position - (end - start) };
    this.#handOver(this.#round, engine, inNextRound, isMetronomeOn, nextBegin);
  }

  #beatAt(position: number): SequenceMarker | undefined {
    const { markers } = this.#document;
    return markers[markerIndexAt(markers, position + SAME_PLACE_SECONDS)];
  }

  /** The tracks whose grace notes lead to the start of the range take their time from its end; the others sound on. */
  #beginRound(engine: MessageEngine, start: number, leadIn: number, atTime: number): void {
    const graceTracks = graceTracksBefore(this.#document, start, leadIn + SAME_PLACE_SECONDS);
    engine.handleMessages(this.#round.scheduler.release(graceTracks), atTime);
    this.#ending = this.#round;
    this.#round = roundOf(this.#document);
    this.#goTo(start, start, engine, atTime);
    this.#isRoundAhead = true;
  }

  #goTo(position: number, start: number, engine: MessageEngine | null, atTime: number): void {
    this.#floor = start - SAME_PLACE_SECONDS;
    this.#round.scheduler.reset(position, this.#floor, this.leadInAt(position) + SAME_PLACE_SECONDS);
    this.#round.metronome.reset(position, this.#floor);
    // Where a sound changes in this very place, its pedals are built at once, and not those of the sound before.
    engine?.handleMessages(trackSoundsAt(this.#document, position + SAME_PLACE_SECONDS), atTime);
  }

  #handOver(
    { scheduler, metronome }: Round,
    engine: MessageEngine,
    { engineTime, position, speed }: Playhead,
    isMetronomeOn: boolean,
    end = Number.POSITIVE_INFINITY,
  ): void {
    const ceiling = end - SAME_PLACE_SECONDS;
    if (!isMetronomeOn) metronome.reset(position, Math.max(position, this.#floor));
    for (const player of isMetronomeOn ? [scheduler, metronome] : [scheduler]) {
      for (const { messages, atTime } of player.advance(position, engineTime, speed, ceiling)) {
        engine.handleMessages(messages, atTime);
      }
    }
  }
}
