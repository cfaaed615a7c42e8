import { connectInLine, gain, smoothParam } from "../nodes.ts";

/** Folds a sound with a response: that of a hall, or of a cabinet. */
interface Room {
  /**
   * Moves the sound into another room, the first time at once. What rings in the old one rings out there.
   * `respond` is asked when it is time.
   */
  enter(respond: () => AudioBuffer): void;
  /** Ends all sound at once. */
  dispose(): void;
}

/** A knob on its way passes many rooms. One is only built where it rests: that takes a while. */
const REST_MS = 120;

export function createRoom(
  context: BaseAudioContext,
  input: AudioNode,
  output: AudioNode,
  options: Pick<ConvolverOptions, "disableNormalization"> = {},
): Room {
  let door: GainNode | null = null;
  let leave = () => {};
  let close = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;

  const open = (buffer: AudioBuffer) => {
    const walls = new ConvolverNode(context, { ...options, buffer });
    const entrance = gain(context, door ? 0 : 1);
    connectInLine(input, entrance, walls, output);
    if (door) smoothParam(context, entrance.gain, 1);
    leave();
    door = entrance;
    const tearDown = () => {
      input.disconnect(entrance);
      walls.disconnect();
      // A long response takes megabytes, which would stay until the node is collected.
      walls.buffer = null;
    };
    close = tearDown;
    leave = () => {
      smoothParam(context, entrance.gain, 0);
      setTimeout(tearDown, (buffer.duration + 0.1) * 1000);
    };
  };
  return {
    enter(respond) {
      clearTimeout(timer);
      if (door) timer = setTimeout(() => open(respond()), REST_MS);
      else open(respond());
    },
    dispose() {
      clearTimeout(timer);
      close();
    },
  };
}

const KEPT = 4;

/** Gives what `make` gives, and makes it anew only when it was not asked for lately. */
export function keepLatest<Args extends readonly number[], Made>(make: (...args: Args) => Made) {
  const latest = new Map<string, Made>();
  return (...args: Args): Made => {
    const key = args.join();
    const made = latest.get(key) ?? make(...args);
    latest.delete(key);
    latest.set(key, made);
    if (latest.size > KEPT) latest.delete(latest.keys().next().value!);
    return made;
  };
}

export type Signal = Float32Array<ArrayBuffer>;

export interface ReverbOptions {
  readonly sampleRate: number;
  /** Until the reverb has fallen by 60 dB. */
  readonly seconds: number;
  /** 0 is bright, 1 is dark. */
  readonly damp: number;
  /** Another seed gives another room of the same kind. */
  readonly seed?: number | undefined;
}

/**
 * Both channels of a reverb's response. `render` fills one, with the noise that is its own: by that the room sounds
 * wide.
 */
export function renderStereo(
  kind: string,
  { sampleRate, seconds, seed = 1 }: ReverbOptions,
  render: (signal: Signal, noise: () => number, channel: number) => void,
): readonly Signal[] {
  const length = responseLength(kind, sampleRate, seconds);
  return normalizePeak(
    [0, 1].map((channel) => {
      const signal = new Float32Array(length);
      render(signal, whiteNoise(seed + 7919 * channel), channel);
      return signal;
    }),
  );
}

/** The samples in that many seconds; throws when there can be none. */
export function responseLength(kind: string, sampleRate: number, seconds: number): number {
  if (!(Number.isFinite(seconds) && seconds > 0)) throw new Error(`${kind} IR: invalid seconds: ${seconds}`);
  return Math.round(seconds * sampleRate);
}

/** The level at each sample of a sound that falls by 60 dB in that many seconds. */
export function decayOf({ sampleRate, seconds }: Pick<ReverbOptions, "sampleRate" | "seconds">) {
  const rate = Math.log(0.001) / (seconds * sampleRate);
  return (sample: number): number => Math.exp(rate * sample);
}

/** Numbers from -1 to 1, the same ones for the same seed. */
export function whiteNoise(seed: number): () => number {
  const random = createMulberry32(seed);
  return () => random() * 2 - 1;
}

/**
 * The Mulberry32 generator: numbers from 0 up to 1, the same ones for the same seed on every machine.
 * All impulse responses draw their noise from it, so that a pedal sounds the same every time.
 */
export function createMulberry32(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let x = state;
    x = Math.imul(x ^ (x >>> 15), x | 1);
    x ^= x + Math.imul(x ^ (x >>> 7), x | 61);
    return ((x ^ (x >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** In place; `c` from 0 (nothing changes) towards 1 (only the lowest remain). */
export function applyOnePoleLowpass(signal: Signal, c: number): void {
  let y = 0;
  for (let i = 0; i < signal.length; i += 1) {
    y = (1 - c) * signal[i]! + c * y;
    signal[i] = y;
  }
}

export function applyOnePoleHighpass(signal: Signal, sampleRate: number, frequency: number): void {
  const h = Math.exp((-2 * Math.PI * frequency) / sampleRate);
  let y = 0;
  let before = 0;
  for (let i = 0; i < signal.length; i += 1) {
    const x = signal[i]!;
    y = h * (y + x - before);
    before = x;
    signal[i] = y;
  }
}

/** A second-order filter: what it adds of the last inputs, and takes of its last outputs. */
interface Filter {
  readonly b: readonly [number, number, number];
  readonly a: readonly [number, number];
}

export function lowpass(sampleRate: number, frequency: number, q: number): Filter {
  const { cosine, alpha } = angleOf(sampleRate, frequency, q);
  const a0 = 1 + alpha;
  const side = (1 - cosine) / 2 / a0;
  return { b: [side, 2 * side, side], a: [(-2 * cosine) / a0, (1 - alpha) / a0] };
}

/** Raises or lowers the range around a frequency by so many decibels. */
export function bell(sampleRate: number, frequency: number, q: number, decibels: number): Filter {
  const { cosine, alpha } = angleOf(sampleRate, frequency, q);
  const height = 10 ** (decibels / 40);
  const a0 = 1 + alpha / height;
  const middle = (-2 * cosine) / a0;
  return {
    b: [(1 + alpha * height) / a0, middle, (1 - alpha * height) / a0],
    a: [middle, (1 - alpha / height) / a0],
  };
}

function angleOf(sampleRate: number, frequency: number, q: number) {
  const angle = 2 * Math.PI * Math.min(frequency / sampleRate, 0.45);
  return { cosine: Math.cos(angle), alpha: Math.sin(angle) / (2 * q) };
}

/** In place. */
export function applyFilter(signal: Signal, { b, a }: Filter): void {
  let first = 0;
  let second = 0;
  for (let i = 0; i < signal.length; i += 1) {
    const x = signal[i]!;
    const y = b[0] * x + first;
    first = b[1] * x - a[0] * y + second;
    second = b[2] * x - a[1] * y;
    signal[i] = y;
  }
}

/** Samples on either side from which one between them is made. */
const REACH = 24;

/** The same response at another sample rate. */
export function resampleResponse(response: Signal, from: number, to: number): Signal {
  if (from === to) return response;
  const step = from / to;
  // What a slower rate can't hold has to go, or it would come back as other pitches.
  const width = Math.max(1, step);
  const reach = REACH * width;
  return new Float32Array(Math.round(response.length / step)).map((_, index) => {
    const middle = index * step;
    let sum = 0;
    for (
      let i = Math.max(0, Math.ceil(middle - reach));
      i < Math.min(response.length, middle + reach);
      i += 1
    ) {
      const x = (Math.PI * (i - middle)) / width;
      const window = 0.5 + 0.5 * Math.cos(x / REACH);
      sum += (x === 0 ? 1 : Math.sin(x) / x) * window * response[i]!;
    }
    return (sum * step) / width;
  });
}

export function scale(signal: Signal, factor: number): void {
  for (let i = 0; i < signal.length; i += 1) signal[i]! *= factor;
}

/** Brings the loudest sample of all channels to 1, in place. */
export function normalizePeak<Channels extends readonly Signal[]>(channels: Channels): Channels {
  let peak = 0;
  for (const signal of channels) for (const sample of signal) peak = Math.max(peak, Math.abs(sample));
  if (peak > 0) for (const signal of channels) scale(signal, 1 / peak);
  return channels;
}
