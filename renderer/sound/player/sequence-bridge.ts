import { type BeatAddress, clamp, hasSameBeats, isSameValue, type SongModel } from "@quavrelle/model";
import {
  countInAt,
  createBeatTimes,
  createLoopTimes,
  LOOKAHEAD_SECONDS,
  type SequenceDocument,
  sequenceDocument,
  songPerformance,
} from "@quavrelle/sequence";
import type { SequenceVisual } from "@quavrelle/view";
import type { SequencePort } from "../../state/index.ts";
import type { MessageEngine } from "../engine/pedalboard-engine.ts";
import { CursorGuide, combineSequenceVisuals, showSafely } from "./cursor-guide.ts";
import { type PlaybackRange, type Playhead, SoundAhead } from "./sound-ahead.ts";
import { PlaybackClock, SequenceTransport, StepLoop } from "./transport.ts";

/** What playing needs of the window. All is asked for when it matters, so that it may change at any time. */
export interface PlaybackParts {
  readonly getSong: () => SongModel;
  /** Null while nothing can sound: the cursor moves all the same. */
  readonly getEngine: () => MessageEngine | null;
  /** Whether there will be an engine in a moment: the music waits for it. */
  readonly isEngineExpected: () => boolean;
  readonly isCountInEnabled: () => boolean;
  readonly isMetronomeEnabled: () => boolean;
  /** The score's playback cursor; null while no score is shown. */
  readonly visual: SequenceVisual | null;
  /** Hears at every step what is played, and where it stands. */
  readonly soundingFeed: (document: SequenceDocument, song: SongModel, seconds: number) => void;
  /** Hears why a song can't be played. */
  readonly onFailure: (error: unknown) => void;
}

/** Plays the open song: joins it with the audio engine and with all that moves with the music. */
export function attachSequenceBridge(parts: PlaybackParts): {
  readonly port: SequencePort;
  /** Makes the song ready ahead of time, so that the first press of Play answers at once. */
  prepare(): void;
  /** Ends the playback; the port does nothing from then on. */
  detach(): void;
} {
  const bridge = new SequenceBridge(parts);
  return { port: bridge, prepare: () => bridge.prepare(), detach: () => bridge.detach() };
}

/** Music waits so long before it starts: its first sounds reach the engine in time, and together. */
const LEAD_SECONDS = 0.05;

/** So much more of the music is with the engine before the window redraws itself as one that plays. */
const HEAD_START_SECONDS = 2 * LOOKAHEAD_SECONDS;

type AddressRange = Parameters<SequencePort["setRange"]>[0];

/** A song, ready to be played. */
interface Prepared {
  readonly song: SongModel;
  readonly document: SequenceDocument;
  readonly sound: SoundAhead;
  readonly timesOf: (address: BeatAddress) => PlaybackRange | null;
  readonly loopOf: (range: NonNullable<AddressRange>) => PlaybackRange | null;
}

class SequenceBridge implements SequencePort {
  readonly #parts: PlaybackParts;
  readonly #cursor: CursorGuide;
  readonly #clock = new PlaybackClock();
  readonly #transport = new SequenceTransport();
  readonly #loop = new StepLoop(() => this.#step());
  readonly #listeners = new Set<(isPlaying: boolean) => void>();
  #prepared: Prepared | null = null;
  #addresses: AddressRange = null;
  #range: PlaybackRange | null = null;
  #isDetached = false;

  constructor(parts: PlaybackParts) {
    this.#parts = parts;
    this.#cursor = new CursorGuide(combineSequenceVisuals(parts.visual ? [parts.visual] : []));
  }

  play(): void {
    if (this.#transport.isPlaying) return;
    const prepared = this.#prepare();
    if (!prepared) return;
    const { document, sound } = prepared;
    this.#parts.getEngine()?.prepare();
    const { now, ...playhead } = this.#playhead();
    const isOver = !playhead.range && playhead.position >= document.duration;
    const position = this.#clamped(isOver ? 0 : playhead.position);
    const leadIn = sound.leadInAt(position) / playhead.speed;
    this.#transport.seek(now, position);
    this.#cursor.restart();
    sound.restart({ ...playhead, position });
    const countIn = this.#countIn(document, { ...playhead, position });
    this.#transport.play(now, LEAD_SECONDS + Math.max(countIn, leadIn));
    this.#loop.start();
    this.#step({ ...playhead, now, position });
    this.#stepAhead(sound, playhead, now);
    this.#notify();
  }

  pause(): void {
    if (!this.#transport.isPlaying) return;
    this.#halt();
    this.#cursor.rest(this.position(), true);
  }

  playPause(): void {
    if (this.#transport.isPlaying) this.pause();
    else this.play();
  }

  stop(): void {
    this.pause();
    this.#seek(0);
  }

  seekToAddress(address: BeatAddress): boolean {
    const prepared = this.#prepare();
    const times = prepared?.timesOf(address);
    if (times) this.#seek(times.start);
    // A song that can't be played at all says so when it is to play.
    return !prepared || Boolean(times);
  }

  setSpeed(speed: number): void {
    this.#transport.setSpeed(this.#playhead().now, speed);
  }

  setRange(range: AddressRange): void {
    const before = this.#range;
    this.#addresses = range;
    if (range) this.#prepare();
    this.#range = this.#resolve(range);
    if (!this.#range) return;
    // The same bars of another track are the same music, which goes on.
    const position = this.position();
    const goesOn = isSameValue(this.#range, before) && this.#clamped(position) === position;
    if (!goesOn) this.#seek(this.#range.start);
  }

  position(): number {
    return this.#playhead().position;
  }

  isPlaying(): boolean {
    return this.#transport.isPlaying;
  }

  onStateChange(listener: (isPlaying: boolean) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** A song that can't be played fails when the user plays it. */
  prepare(): void {
    this.#prepare(() => {});
  }

  detach(): void {
    this.#halt();
    this.#isDetached = true;
  }

  #halt(): void {
    if (!this.#transport.isPlaying) return;
    this.#transport.pause(this.#playhead().now);
    this.#loop.stop();
    this.#notify();
  }

  #notify(): void {
    for (const listener of [...this.#listeners]) listener(this.#transport.isPlaying);
  }

  /** Where playback stands. The clock is read once, so that song and engine agree on the moment. */
  #playhead(): Playhead & { readonly now: number } {
    const engine = this.#parts.getEngine();
    const { now, engineTime } = this.#clock.read(engine, this.#parts.isEngineExpected());
    const { speed } = this.#transport;
    return { now, engine, engineTime, position: this.#transport.positionAt(now), speed, range: this.#range };
  }

  /** The open song; when its beats have changed, playback is back at its start. Null when it can't be played. */
  #prepare(onFailure = this.#parts.onFailure): Prepared | null {
    if (this.#isDetached) return null;
    const song = this.#parts.getSong();
    if (this.#prepared?.song === song) return this.#prepared;
    const isSameMusic = this.#prepared !== null && hasSameBeats(this.#prepared.song, song);
    if (isSameMusic) this.#halt();
    else this.#rewind();
    this.#prepared = null;
    try {
      const performance = songPerformance(song);
      const document = sequenceDocument(song, performance);
      const timesOf = createBeatTimes(song, performance);
      const loopOf = createLoopTimes(song, performance);
      this.#prepared = { song, document, sound: new SoundAhead(document), timesOf, loopOf };
    } catch (error) {
      onFailure(error);
      return null;
    }
    this.#cursor.prepare(this.#prepared.document, song);
    this.#range = this.#resolve(this.#addresses);
    if (this.position() > 0) this.#cursor.rest(this.position());
    return this.#prepared;
  }

  /** For another song, whose score the cursor doesn't know yet. */
  #rewind(): void {
    this.#halt();
    this.#transport.seek(0, 0);
  }

  #resolve(range: AddressRange): PlaybackRange | null {
    return (range && this.#prepared?.loopOf(range)) ?? null;
  }

  /** Within the range. Before the song's first beat there are only the grace notes that lead to it. */
  #clamped(position: number): number {
    const first = this.#prepared?.document.markers[0]?.at ?? 0;
    const { start, end } = this.#range ?? { start: first, end: Number.POSITIVE_INFINITY };
    return clamp(position, start, end);
  }

  #seek(position: number): void {
    const { now, ...playhead } = this.#playhead();
    const target = this.#clamped(position);
    const leadIn = this.#prepared?.sound.leadInAt(target) ?? 0;
    this.#transport.seek(now, target, LEAD_SECONDS + leadIn / playhead.speed);
    if (this.#transport.isPlaying) this.#prepared?.sound.restart({ ...playhead, position: target });
    this.#cursor.rest(target);
  }

  /** Clicks the bar before the music, if the user wants that. Gives how long the music has to wait. */
  #countIn(document: SequenceDocument, { engine, engineTime, position, speed }: Playhead): number {
    const countIn = this.#parts.isCountInEnabled() ? countInAt(document, position) : null;
    const start = engineTime + LEAD_SECONDS;
    for (const { offsetSeconds, isDownbeat } of countIn?.clicks ?? []) {
      engine?.handleMessages([{ kind: "metronomeTick", isDownbeat }], start + offsetSeconds / speed);
    }
    return (countIn?.seconds ?? 0) / speed;
  }

  /** Hands over what would sound in the next steps. */
  #stepAhead(sound: SoundAhead, playhead: Playhead, now: number): void {
    for (let ahead = LOOKAHEAD_SECONDS; ahead <= HEAD_START_SECONDS; ahead += LOOKAHEAD_SECONDS) {
      const position = this.#transport.approachAt(now + ahead);
      const engineTime = playhead.engineTime + ahead;
      sound.advance({ ...playhead, engineTime, position }, this.#parts.isMetronomeEnabled());
    }
  }

  #step({ now, range, ...playhead } = this.#playhead()): void {
    const { getSong, isMetronomeEnabled, soundingFeed } = this.#parts;
    if (!this.#prepared || this.#prepared.song !== getSong()) {
      this.#rewind();
      return;
    }
    const { song, document, sound } = this.#prepared;
    const end = range?.end ?? document.duration;
    if (playhead.position >= end) {
      if (!range || range.start >= end) {
        this.stop();
        return;
      }
      const late = (playhead.position - end) % (end - range.start);
      this.#transport.seek(now, range.start + late);
      this.#cursor.restart();
      sound.startRound({ ...playhead, range }, range);
    }
    // Before the first note there may be a count-in: what sounds with the start is then known in time.
    const approach = this.#transport.approachAt(now);
    sound.advance({ ...playhead, range, position: approach }, isMetronomeEnabled());
    const position = this.#transport.positionAt(now);
    showSafely("soundingFeed", () => soundingFeed(document, song, position));
    this.#cursor.follow(position, approach < position ? 0 : playhead.speed);
  }
}
