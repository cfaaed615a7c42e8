import {
  barCapacityTicks,
  type CursorPosition,
  isStringsTrack,
  resolveTimeSignatures,
  type SongModel,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import { beatUnitTicks } from "@quavrelle/sequence";
import { createCapacityResolver } from "../../editing/index.ts";
import { type PedalboardEngine, recordingLatencySeconds } from "../../sound/index.ts";
import { type CaptureAnalysis, CaptureAnalyzer } from "../analysis/capture-analyzer.ts";
import { usableInharmonicity } from "../analysis/inharmonicity.ts";
import { dbfs, SILENCE_DBFS } from "../analysis/pitch.ts";
import type { AnalysisInput } from "../analysis/sound-tap.ts";
import { audioInputStore, type RecordingGrid } from "../audio-input-store.ts";
import type { StringStiffness } from "../guitars.ts";
import type { RecordedTake, RunningTake, TakeOnset } from "../input-stores.ts";
import { captureOptionsForTrack, type Ear, listen } from "../listen.ts";
import { choosePosition, type FretPosition, previousFretOf } from "../positions.ts";
import { audioInputLatencyMs } from "../session.ts";
import { GRID_TICKS, quantizeTake } from "./take-bars.ts";

export type RecordingEngine = Pick<
  PedalboardEngine,
  "audioContext" | "inputNode" | "handleMessages" | "latencyInfo"
>;

/** What a take is made for. It stays the same to the end, whatever happens in the window. */
export interface TakeRequest {
  readonly song: SongModel;
  /** The first beat of the bar where it begins, in its voice and on the string where the hand is. */
  readonly cursor: CursorPosition;
  readonly stiffness: StringStiffness;
  readonly secondsPerQuarter: number;
  readonly grid: RecordingGrid;
}

/** What a running take shows. */
export interface RecordingReadout {
  /** Null before the first click. */
  readonly position: RecordingPosition | null;
  /** How many notes will be written: none that is played to the count-in. */
  readonly noteCount: number;
  readonly lastMidi: number | null;
  /** Where the last note was played; each has its own number. */
  readonly flash: (FretPosition & { readonly serial: number }) | null;
}

export const EMPTY_READOUT: RecordingReadout = { position: null, noteCount: 0, lastMidi: null, flash: null };

/** Records as soon as there is an input, and calls `show` whenever there is something new. */
export function runTake(
  getEngine: () => RecordingEngine,
  { song, cursor, stiffness, secondsPerQuarter, grid }: TakeRequest,
  show: (readout: RecordingReadout) => void,
): RunningTake {
  const { trackIndex, barIndex } = cursor;
  const track = song.tracks[trackIndex]!;
  const placeOf = createTakePlacer(song, cursor, stiffness);
  let recorder: TakeRecorder | null = null;
  let now = () => 0;
  let readout = EMPTY_READOUT;

  const begin = ({ context, isVirtual }: AnalysisInput): TakeRecorder => {
    now = () => context.currentTime;
    return new TakeRecorder({
      now: now(),
      clicks: clicksOfTake(song, barIndex, secondsPerQuarter),
      click: (isDownbeat, at) => {
        if (!isVirtual) getEngine().handleMessages([{ kind: "metronomeTick", isDownbeat }], at);
      },
      latencySeconds: isVirtual ? 0 : latencyOf(getEngine(), trackIndex),
    });
  };
  let heardCount = 0;
  const playable: TakeOnset[] = [];
  const update = ({ position, onsets }: TakeRecorder): void => {
    const isNew = position !== readout.position || onsets.length > heardCount;
    if (!isNew) return;
    let { flash } = readout;
    for (const onset of onsets.slice(heardCount)) {
      heardCount += 1;
      const place = placeOf(onset);
      flash = place && { ...place, serial: heardCount };
      if (place) playable.push(onset);
    }
    const rhythm = { secondsPerQuarter, gridTicks: GRID_TICKS[grid] };
    readout = {
      position,
      noteCount: quantizeTake({ onsets: playable, silences: [], stoppedAt: 0 }, rhythm).length,
      lastMidi: onsets.at(-1)?.midi ?? null,
      flash,
    };
    show(readout);
  };
  const makeEar = (input: AnalysisInput): Ear => {
    const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(track));
    // Another device may take over in the middle of a take.
    const take = recorder ?? begin(input);
    recorder = take;
    return {
      hear: () => {
        for (const analysis of analyzer.analyze()) take.hear(analysis, analyzer.frameSeconds);
        update(take);
      },
      dispose: () => analyzer.dispose(),
    };
  };

  const listening = listen("recording", getEngine, makeEar);
  return {
    stop: () => {
      const take = recorder?.stop(now()) ?? null;
      listening.end();
      return take;
    },
  };
}

/** How late a note comes in, against the clicks that were played to. */
function latencyOf(engine: RecordingEngine, trackIndex: number): number {
  const latency = engine.latencyInfo(trackIndex);
  const inputMs = audioInputLatencyMs();
  return recordingLatencySeconds(
    {
      baseSeconds: latency?.baseLatency ?? 0,
      outputSeconds: latency?.outputLatency ?? 0,
      inputSeconds: inputMs === null ? null : inputMs / 1000,
    },
    audioInputStore.getState().recordingOffsetMs,
  );
}

/** A moment to get ready before the first click. */
const LEAD_IN_SECONDS = 0.3;
/** Clicks are handed over so early that no delay of the page moves them. */
const AHEAD_SECONDS = 0.25;

interface TakeRecorderOptions {
  /** Now, on the clock of the audio context. */
  readonly now: number;
  readonly clicks: Iterator<Click, never, undefined>;
  /** Sounds a click at a time of the same clock. */
  readonly click: (isDownbeat: boolean, at: number) => void;
  /** How much later than it was played, to the clicks that were heard, a note arrives. */
  readonly latencySeconds: number;
}

/** Gives the beat, and writes down what is played to it. */
export class TakeRecorder {
  readonly #options: TakeRecorderOptions;
  readonly #downbeatAt: number;
  /** Handed over, but yet to be heard. */
  readonly #coming: Click[] = [];
  readonly #onsets: TakeOnset[] = [];
  readonly #silences: number[] = [];
  #next: Click;
  #isSilent = false;
  #position: RecordingPosition | null = null;

  constructor(options: TakeRecorderOptions) {
    this.#options = options;
    this.#next = options.clicks.next().value;
    this.#downbeatAt = options.now + LEAD_IN_SECONDS - this.#next.time;
  }

  /** Null before the first click. */
  get position(): RecordingPosition | null {
    return this.#position;
  }

  get onsets(): readonly TakeOnset[] {
    return this.#onsets;
  }

  /** Takes in what was heard next, in a frame that reaches so far back. */
  hear({ time, note, rms }: CaptureAnalysis, frameSeconds: number): void {
    this.#giveBeat(time - this.#downbeatAt);
    if (note) {
      const measuredB = usableInharmonicity(note.inharmonicity);
      this.#onsets.push({ time: this.#playedAt(note.onsetAt), midi: note.midi, measuredB });
    }
    const isSilent = dbfs(rms) < SILENCE_DBFS;
    if (isSilent && !this.#isSilent && this.#onsets.length > 0)
      this.#silences.push(this.#playedAt(time - frameSeconds));
    this.#isSilent = isSilent;
  }

  stop(now: number): RecordedTake {
    return { onsets: this.#onsets, silences: this.#silences, stoppedAt: this.#playedAt(now) };
  }

  #giveBeat(time: number): void {
    while (this.#next.time < time + AHEAD_SECONDS) {
      // What was missed while nothing was heard would sound all at once.
      if (this.#next.time >= time)
        this.#options.click(this.#next.isDownbeat, this.#downbeatAt + this.#next.time);
      this.#coming.push(this.#next);
      this.#next = this.#options.clicks.next().value;
    }
    while (this.#coming[0] && this.#coming[0].time <= time) this.#position = this.#coming.shift()!.position;
  }

  #playedAt(time: number): number {
    return time - this.#options.latencySeconds - this.#downbeatAt;
  }
}

/** Where a take is: at a beat of the bar before it, or at one of its own. Bars and beats count from 1. */
export type RecordingPosition =
  | { readonly kind: "countIn"; readonly remaining: number; readonly beats: number }
  | { readonly kind: "recording"; readonly bar: number; readonly beat: number; readonly beats: number };

interface Click {
  /** Seconds from the downbeat of the take; negative before it. */
  readonly time: number;
  readonly isDownbeat: boolean;
  readonly position: RecordingPosition;
}

/**
 * The clicks of a take, one bar before it and then without end. Behind the song's end the last time signature goes on.
 * Pickups and bars in free time are as long as in playback; the beats of a pickup are the last ones of a whole bar.
 */
export function* clicksOfTake(
  song: SongModel,
  startBar: number,
  secondsPerQuarter: number,
): Generator<Click, never, undefined> {
  const signatures = resolveTimeSignatures(song.masterBars);
  const capacityOf = createCapacityResolver(song);
  const barAt = (barIndex: number) => {
    const signature = signatures[Math.min(barIndex, signatures.length - 1)]!;
    const unit = beatUnitTicks(signature);
    const whole = barCapacityTicks(signature);
    const ticks = capacityOf(barIndex);
    const missing = song.masterBars[barIndex]?.isAnacrusis ? Math.max(0, whole - ticks) : 0;
    return { whole, ticks, missing, unit, beats: Math.ceil((missing + ticks) / unit) };
  };
  const secondsAt = (ticks: number) => (ticks / TICKS_PER_QUARTER) * secondsPerQuarter;

  const { whole, unit: countInUnit } = barAt(startBar);
  const countIn = Math.ceil(whole / countInUnit);
  for (let beat = 0; beat < countIn; beat += 1)
    yield {
      time: secondsAt(beat * countInUnit - whole),
      isDownbeat: beat === 0,
      position: { kind: "countIn", remaining: countIn - beat, beats: countIn },
    };
  let start = 0;
  for (let barIndex = startBar; ; barIndex += 1) {
    const { ticks, missing, unit, beats } = barAt(barIndex);
    for (let beat = Math.ceil(missing / unit); beat < beats; beat += 1)
      yield {
        time: secondsAt(start + beat * unit - missing),
        isDownbeat: beat === 0,
        position: { kind: "recording", bar: barIndex + 1, beat: beat + 1, beats },
      };
    start += ticks;
  }
}

type TakePlacer = (note: Pick<TakeOnset, "midi" | "measuredB">) => FretPosition | null;

/**
 * Says where on the neck each note of a take was played, asked in their order: the hand stays where it was. Null for
 * notes that the instrument doesn't have.
 */
export function createTakePlacer(
  song: SongModel,
  cursor: CursorPosition,
  stiffness: StringStiffness,
): TakePlacer {
  const track = song.tracks[cursor.trackIndex];
  let { string } = cursor;
  let previousFret = previousFretOf(song, cursor);
  return ({ midi, measuredB }) => {
    if (!track || !isStringsTrack(track)) return null;
    const place = choosePosition(midi, track, { string, previousFret, stiffness, measuredB });
    if (place) ({ string, fret: previousFret } = place);
    return place;
  };
}
