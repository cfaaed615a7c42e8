/*
 * For scripts that film the program or test it: sound from a script instead of an instrument, heard on a clock
 * that the script moves, so that every run hears the same however long a picture takes. Once it is on, it stays
 * on until the page is loaded again.
 */

interface InputSignal {
  readonly samples: Float32Array;
  readonly sampleRate: number;
  readonly startSeconds: number;
}

interface Ticker {
  readonly callback: () => void;
  readonly intervalMs: number;
  nextDueMs: number;
}

/** The part of an analyser node that listening to an instrument needs. */
interface SignalAnalyser {
  fftSize: number;
  smoothingTimeConstant: number;
  getFloatTimeDomainData(buffer: Float32Array<ArrayBuffer>): void;
  connect(target: unknown): void;
  disconnect(): void;
}

interface SignalFilter {
  type: string;
  readonly frequency: { value: number };
  readonly Q: { value: number };
  connect(target: unknown): void;
  disconnect(): void;
}

/** Where the sound to analyse comes from: an audio context and a node of it, or their likenesses. */
export interface AnalysisInput {
  readonly context: {
    readonly sampleRate: number;
    readonly currentTime: number;
    createAnalyser(): SignalAnalyser;
    createBiquadFilter(): SignalFilter;
  };
  readonly node: { connect(target: unknown): void; disconnect(): void };
  readonly isVirtual: boolean;
}

const DEFAULT_SAMPLE_RATE = 48_000;
const LEVEL_WINDOW = 2048;
/** Keeps a time that is a sample's very own from falling to the sample before. */
const INDEX_TOLERANCE = 1e-6;

let isEnabled = false;
let outputLevel: number | null = null;
let signal: InputSignal | null = null;
let clockSeconds = 0;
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
  signal = { samples, sampleRate, startSeconds: startMs / 1000 };
}

/** Fills the buffer with what was heard last; silence before and after the signal. */
function readSignal(buffer: Float32Array): void {
  buffer.fill(0);
  if (!signal) return;
  const { samples, sampleRate, startSeconds } = signal;
  const end = Math.floor((clockSeconds - startSeconds) * sampleRate + INDEX_TOLERANCE);
  const first = end - buffer.length;
  for (let at = Math.max(0, -first); at < buffer.length; at++) buffer[at] = samples[first + at] ?? 0;
}

/** The loudness of the signal now; null outside of such runs. */
export function videoInputLevel(): number | null {
  if (!isEnabled) return null;
  const heard = new Float32Array(LEVEL_WINDOW);
  readSignal(heard);
  return Math.sqrt(heard.reduce((sum, sample) => sum + sample * sample, 0) / LEVEL_WINDOW);
}

const unconnected = { connect: () => {}, disconnect: () => {} };

const virtualInput: AnalysisInput = {
  context: {
    get sampleRate() {
      return signal?.sampleRate ?? DEFAULT_SAMPLE_RATE;
    },
    get currentTime() {
      return clockSeconds;
    },
    createAnalyser: () => ({
      ...unconnected,
      fftSize: LEVEL_WINDOW,
      smoothingTimeConstant: 0,
      getFloatTimeDomainData: readSignal,
    }),
    createBiquadFilter: () => ({
      ...unconnected,
      type: "lowpass",
      frequency: { value: 0 },
      Q: { value: 0 },
    }),
  },
  node: unconnected,
  isVirtual: true,
};

interface EngineInput {
  audioContext(): AnalysisInput["context"] | null;
  inputNode(): AnalysisInput["node"] | null;
}

/** The sound to analyse: the script's, or what the engine hears; null while there is none. */
export function analysisInput(engine: EngineInput | null): AnalysisInput | null {
  if (isEnabled) {
    catchUp();
    return virtualInput;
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
    clockSeconds = next.nextDueMs / 1000;
    next.nextDueMs += next.intervalMs;
    try {
      next.callback();
    } catch (error) {
      console.error("[video] analysis tick threw", error);
    }
  }
  clockSeconds = Math.max(clockSeconds, untilMs / 1000);
}

/** The first one due by then; of several at the same time, the oldest. */
function nextTicker(untilMs: number): Ticker | undefined {
  let next: Ticker | undefined;
  for (const ticker of tickers)
    if (ticker.nextDueMs <= untilMs && (!next || ticker.nextDueMs < next.nextDueMs)) next = ticker;
  return next;
}

function catchUp(): void {
  clockSeconds = Math.max(clockSeconds, performance.now() / 1000);
}
