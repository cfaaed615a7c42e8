import { frameRms } from "../sound/index.ts";
import type { AnalysisInput } from "./analysis/sound-tap.ts";
import { audioInputStore } from "./audio-input-store.ts";

/*
 * For scripts that film the program or test it: sound from a script instead of an instrument, heard on a clock
 * that the script moves, so that every run hears the same however long a picture takes. Once it is on, it stays
 * on until the page is loaded again.
 */

const DEFAULT_SAMPLE_RATE = 48_000;
/** What an analyser hears at once, if it doesn't say. */
const FRAME_LENGTH = 2048;
/** Keeps a time that is a sample's very own from falling to the sample before. */
const INDEX_TOLERANCE = 1e-6;

interface Signal {
  readonly samples: Float32Array;
  readonly sampleRate: number;
  /** When the first sample is heard, on the clock of `seconds`. */
  readonly startSeconds: number;
}

const unconnected = { connect: () => {}, disconnect: () => {} };

/** An input that hears given samples, at whatever time its owner says it is. */
export class SignalInput implements AnalysisInput {
  readonly isVirtual = true;
  readonly node = unconnected;
  readonly context: AnalysisInput["context"];
  /** The time of its clock. */
  seconds = 0;
  /** Null is silence, as is all before and after the samples. */
  signal: Signal | null = null;

  constructor() {
    const now = () => this.seconds;
    const rate = () => this.signal?.sampleRate ?? DEFAULT_SAMPLE_RATE;
    this.context = {
      get sampleRate() {
        return rate();
      },
      get currentTime() {
        return now();
      },
      createAnalyser: () => ({
        ...unconnected,
        fftSize: FRAME_LENGTH,
        smoothingTimeConstant: 0,
        getFloatTimeDomainData: this.#read,
      }),
      createBiquadFilter: () => ({
        ...unconnected,
        type: "lowpass",
        frequency: { value: 0 },
        Q: { value: 0 },
      }),
    };
  }

  /** The loudness of what is heard now. */
  level(): number {
    const heard = new Float32Array(FRAME_LENGTH);
    this.#read(heard);
    return frameRms(heard);
  }

  /** Fills the buffer with what was heard last. */
  readonly #read = (buffer: Float32Array): void => {
    buffer.fill(0);
    if (!this.signal) return;
    const { samples, sampleRate, startSeconds } = this.signal;
    const end = Math.floor((this.seconds - startSeconds) * sampleRate + INDEX_TOLERANCE);
    const first = end - buffer.length;
    for (let at = Math.max(0, -first); at < buffer.length; at++) buffer[at] = samples[first + at] ?? 0;
  };
}

interface Ticker {
  readonly callback: () => void;
  readonly intervalMs: number;
  nextDueMs: number;
}

let isEnabled = false;
let outputLevel: number | null = null;
const input = new SignalInput();
const tickers = new Set<Ticker>();

export const isVideoRenderEnabled = (): boolean => isEnabled;

export function enableVideoRender(): void {
  isEnabled = true;
}

/** What the output meter shows; null leaves it to the engine. */
export function setVideoOutputLevel(level: number | null): void {
  if (isEnabled) outputLevel = level !== null && Number.isFinite(level) ? Math.max(0, level) : null;
}

export const videoOutputLevel = (): number | null => outputLevel;

/** The sound that is heard from `startMs` on. Throws for a rate or a start that is none. */
export function setVideoInputSignal(samples: Float32Array, sampleRate: number, startMs: number): void {
  if (!isEnabled) return;
  if (!(sampleRate > 0) || !Number.isFinite(startMs))
    throw new Error(`[video] invalid input signal: rate=${sampleRate} start=${startMs}`);
  input.signal = { samples, sampleRate, startSeconds: startMs / 1000 };
}

/** The loudness of the signal now; null outside of such runs. */
export const videoInputLevel = (): number | null => (isEnabled ? input.level() : null);

interface EngineInput {
  audioContext(): AnalysisInput["context"] | null;
  inputNode(): AnalysisInput["node"] | null;
}

/** The sound to analyse: the script's, or what the engine hears; null while there is none. */
export function analysisInput(engine: EngineInput | null): AnalysisInput | null {
  if (isEnabled) {
    catchUp();
    return input;
  }
  const context = engine?.audioContext();
  const node = engine?.inputNode();
  return context && node ? { context, node, isVirtual: false } : null;
}

/** Calls back at even intervals, of the script's clock where there is one. Gives the function that stops it. */
export function startAnalysisTimer(callback: () => void, intervalMs: number): () => void {
  if (!isEnabled) {
    const timer = setInterval(callback, intervalMs);
    return () => clearInterval(timer);
  }
  if (!(intervalMs > 0)) throw new Error(`[video] invalid analysis interval: ${intervalMs}`);
  catchUp();
  const nextDueMs = (Math.floor(performance.now() / intervalMs) + 1) * intervalMs;
  const ticker: Ticker = { callback, intervalMs, nextDueMs };
  tickers.add(ticker);
  return () => tickers.delete(ticker);
}

export const videoInputTickerCount = (): number => tickers.size;

/** Moves the clock on and runs everything that falls due on the way, each at its own time. */
export function advanceVideoInput(untilMs: number): void {
  if (!isEnabled) return;
  for (let next = nextTicker(untilMs); next; next = nextTicker(untilMs)) {
    input.seconds = next.nextDueMs / 1000;
    next.nextDueMs += next.intervalMs;
    try {
      next.callback();
    } catch (error) {
      console.error("[video] analysis tick threw", error);
    }
  }
  input.seconds = Math.max(input.seconds, untilMs / 1000);
  audioInputStore.setInputLevel(input.level());
}

/** The first one due by then; of several at the same time, the oldest. */
function nextTicker(untilMs: number): Ticker | undefined {
  let next: Ticker | undefined;
  for (const ticker of tickers)
    if (ticker.nextDueMs <= untilMs && (!next || ticker.nextDueMs < next.nextDueMs)) next = ticker;
  return next;
}

function catchUp(): void {
  input.seconds = Math.max(input.seconds, performance.now() / 1000);
}
