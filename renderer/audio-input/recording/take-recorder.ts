import type { CaptureAnalysis } from "../analysis/capture-analyzer.ts";
import { dbfs, SILENCE_DBFS } from "../analysis/level.ts";
import { usableInharmonicity } from "../strings/stiffness.ts";
import type { Click, RecordingPosition } from "./clicks.ts";

/** A moment to get ready before the first click. */
const LEAD_IN_SECONDS = 0.3;
/** Clicks are handed over so early that no delay of the page moves them. */
const AHEAD_SECONDS = 0.25;

/** A note of a take: when it began, in seconds from the downbeat. */
export interface TakeOnset {
  readonly time: number;
  readonly midi: number;
  /** How stiff the string sounded, where that could be told. */
  readonly measuredB?: number | undefined;
}

/** What was played, in seconds from the downbeat. */
export interface RecordedTake {
  readonly onsets: readonly TakeOnset[];
  /** When the strings fell silent. */
  readonly silences: readonly number[];
  readonly stoppedAt: number;
}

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
      this.#silences.push(this.#playedAt(time - frameSeconds / 2));
    this.#isSilent = isSilent;
  }

  stop(now: number): RecordedTake {
    return { onsets: this.#onsets, silences: this.#silences, stoppedAt: this.#playedAt(now) };
  }

  #giveBeat(time: number): void {
    while (this.#next.time < time + AHEAD_SECONDS) {
      // What was missed while the instrument was unplugged would sound all at once.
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
