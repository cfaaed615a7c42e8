import type { SongModel } from "@quavrelle/model";
import {
  LOOKAHEAD_SECONDS,
  MetronomeTicker,
  markerIndexAt,
  type SequenceDocument,
  type SequenceMarker,
  SequenceScheduler,
  trackSoundsAt,
} from "@quavrelle/sequence";
import type { SequenceVisual } from "@quavrelle/view";
import type { MessageEngine } from "../engine/pedalboard-engine.ts";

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

  /** Silences what sounds and goes on from the playhead, with the sounds that the tracks have there. */
  restart({ engine, engineTime, position, range }: Playhead): void {
    const { markers } = this.#document;
    const beat = markers[markerIndexAt(markers, position + SAME_PLACE_SECONDS)];
    engine?.allNotesOff();
    // What began with this beat is struck again; the beat before stays silent.
    this.#goTo(position, Math.max(range?.start ?? 0, beat?.at ?? 0), engine, engineTime);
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
    if (engine !== this.#engine || isLate || (this.#isRoundAhead && !range)) this.restart(playhead);
    if (!engine) return;
    this.#end = position + LOOKAHEAD_SECONDS * speed;
    if (!this.#isRoundAhead) this.#handOver(engine, playhead, isMetronomeOn);
    if (!range || range.start >= range.end || this.#end < range.end) return;
    // Begun only when this round is over, the next one would come late.
    if (!this.#isRoundAhead) this.#beginRound(engine, range, engineTime + (range.end - position) / speed);
    const inNextRound = { ...playhead, position: position - (range.end - range.start) };
    this.#handOver(engine, inNextRound, isMetronomeOn);
  }

  #beginRound(engine: MessageEngine, { start }: PlaybackRange, atTime: number): void {
    engine.handleMessages(this.#scheduler.release(), atTime);
    this.#goTo(start, start, engine, atTime);
    this.#isRoundAhead = true;
  }

  #goTo(position: number, start: number, engine: MessageEngine | null, atTime: number): void {
    this.#floor = start - SAME_PLACE_SECONDS;
    this.#scheduler.reset(position, this.#floor);
    this.#metronome.reset(position, this.#floor);
    engine?.handleMessages(trackSoundsAt(this.#document, position), atTime);
  }

  #handOver(
    engine: MessageEngine,
    { engineTime, position, speed, range }: Playhead,
    isMetronomeOn: boolean,
  ): void {
    if (!isMetronomeOn) this.#metronome.reset(position, Math.max(position, this.#floor));
    const ceiling = range ? range.end - SAME_PLACE_SECONDS : undefined;
    for (const player of isMetronomeOn ? [this.#scheduler, this.#metronome] : [this.#scheduler]) {
      for (const { messages, atTime } of player.advance(position, engineTime, speed, ceiling)) {
        engine.handleMessages(messages, atTime);
      }
    }
  }
}

/** One moment on both clocks, in seconds. */
interface Moment {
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

const LONGEST_WAIT_MS = 50;

/** Calls back for every frame, and by a timer while the window is hidden and gets none. */
export class FrameLoop {
  readonly #step: () => void;
  #frame = 0;
  #timer = 0;

  constructor(step: () => void) {
    this.#step = step;
  }

  start(): void {
    this.#frame = requestAnimationFrame(this.#run);
    this.#timer = window.setTimeout(this.#run, LONGEST_WAIT_MS);
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#timer);
  }

  readonly #run = (): void => {
    this.stop();
    this.start();
    this.#step();
  };
}

/** Moves the score's playback cursor with the music, and the score with the cursor. */
export class CursorGuide {
  readonly #visual: SequenceVisual;
  #markers: readonly SequenceMarker[] = [];
  /** The bar shown last, and which time it was played. */
  #shown = "";
  #isScrollPending = false;

  constructor(visual: SequenceVisual) {
    this.#visual = visual;
  }

  prepare(document: SequenceDocument, song: SongModel): void {
    this.#markers = document.markers;
    this.#visual.prepare(document, song);
    this.#forget();
  }

  /** Playing starts somewhere else. */
  restart(): void {
    this.#visual.reset();
    this.#forget();
  }

  /** Follows the music, between the beats as well. The score scrolls a frame after the cursor has reached a new bar. */
  follow(position: number): void {
    if (this.#isScrollPending) this.#visual.scrollToCurrent();
    this.#isScrollPending = false;
    const marker = this.#show(position, true);
    if (!marker) return;
    const bar = `${marker.bar}:${marker.repeatPass}`;
    this.#isScrollPending = bar !== this.#shown;
    this.#shown = bar;
  }

  /** Rests on the beat at the position. */
  rest(position: number, isScrolledTo = false): void {
    this.#show(position, false);
    if (isScrolledTo) this.#visual.scrollToCurrent();
  }

  #forget(): void {
    this.#shown = "";
    this.#isScrollPending = false;
  }

  #show(position: number, isMoving: boolean): SequenceMarker | undefined {
    const index = markerIndexAt(this.#markers, position);
    const marker = this.#markers[index];
    if (!marker) return undefined;
    const next = this.#markers[index + 1];
    const isOnTheWay = isMoving && next?.repeatPass === marker.repeatPass && next.at > marker.at;
    this.#visual.showBeat(
      index,
      isOnTheWay ? Math.min(1, (position - marker.at) / (next.at - marker.at)) : 0,
    );
    return marker;
  }
}

/** Runs a part of what is shown while the song plays. When it fails, the music and all else go on. */
export function showSafely(operation: string, show: () => void): void {
  try {
    show();
  } catch (error) {
    console.error(`[sequence] a visual implementation failed in ${operation}:`, error);
  }
}

/** One visual for several; one that fails doesn't keep the others from going on. */
export function combineSequenceVisuals(visuals: readonly SequenceVisual[]): SequenceVisual {
  const each = (operation: string, show: (visual: SequenceVisual) => void) => {
    for (const visual of visuals) showSafely(operation, () => show(visual));
  };
  return {
    prepare: (document, song) => each("prepare", (visual) => visual.prepare(document, song)),
    showBeat: (markerIndex, fraction) => each("showBeat", (visual) => visual.showBeat(markerIndex, fraction)),
    scrollToCurrent: () => each("scrollToCurrent", (visual) => visual.scrollToCurrent()),
    reset: () => each("reset", (visual) => visual.reset()),
  };
}
