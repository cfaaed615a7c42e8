import { connectInLine, gain } from "./nodes.ts";
import { smoothParam } from "./pedal-module.ts";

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

/*
 * What the generated reverbs are made of. A reverb's response has two channels, drawn from different noise so
 * that the room sounds wide.
 */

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

/** Both channels of a response; `render` fills one, with the noise that is its own. */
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

/** Numbers from -1 to 1, the same ones for the same seed. */
export function whiteNoise(seed: number): () => number {
  const random = createMulberry32(seed);
  return () => random() * 2 - 1;
}

/** The level at each sample of a sound that falls by 60 dB in that many seconds. */
export function decayOf({ sampleRate, seconds }: Pick<ReverbOptions, "sampleRate" | "seconds">) {
  const rate = Math.log(0.001) / (seconds * sampleRate);
  return (sample: number): number => Math.exp(rate * sample);
}

/** Brings the loudest sample of all channels to 1, in place. */
function normalizePeak<Channels extends readonly Signal[]>(channels: Channels): Channels {
  let peak = 0;
  for (const signal of channels) for (const sample of signal) peak = Math.max(peak, Math.abs(sample));
  if (peak > 0) for (const signal of channels) scale(signal, 1 / peak);
  return channels;
}

export function scale(signal: Signal, factor: number): void {
  for (let i = 0; i < signal.length; i += 1) signal[i]! *= factor;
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

/** The smallest power of two that is not below `n`. */
const nextPowerOfTwo = (n: number): number => (n <= 1 ? 1 : 2 ** (32 - Math.clz32(n - 1)));

type Samples = Float32Array | Float64Array;

/** The Fourier transform of `size` (a power of two) complex numbers, in place and not scaled. */
export function fftRadix2(real: Samples, imaginary: Samples): void {
  const size = real.length;
  reorder(real, imaginary);
  for (let block = 2; block <= size; block *= 2) {
    const half = block / 2;
    const stepReal = Math.cos((-2 * Math.PI) / block);
    const stepImaginary = Math.sin((-2 * Math.PI) / block);
    for (let start = 0; start < size; start += block) {
      let wReal = 1;
      let wImaginary = 0;
      for (let a = start; a < start + half; a += 1) {
        const b = a + half;
        const bReal = real[b]! * wReal - imaginary[b]! * wImaginary;
        const bImaginary = real[b]! * wImaginary + imaginary[b]! * wReal;
        real[b] = real[a]! - bReal;
        imaginary[b] = imaginary[a]! - bImaginary;
        real[a]! += bReal;
        imaginary[a]! += bImaginary;
        const turned = wReal * stepReal - wImaginary * stepImaginary;
        wImaginary = wReal * stepImaginary + wImaginary * stepReal;
        wReal = turned;
      }
    }
  }
}

/** Puts every entry where its index leads when its bits are read backwards. */
function reorder(real: Samples, imaginary: Samples): void {
  const size = real.length;
  for (let i = 1, j = 0; i < size; i += 1) {
    let bit = size >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) {
      [real[i], real[j]] = [real[j]!, real[i]!];
      [imaginary[i], imaginary[j]] = [imaginary[j]!, imaginary[i]!];
    }
  }
}

/** The strongest frequency of a signal of any length. */
export function spectralPeakMagnitude(signal: Float32Array): number {
  const real = new Float64Array(nextPowerOfTwo(signal.length));
  real.set(signal);
  const imaginary = new Float64Array(real.length);
  fftRadix2(real, imaginary);
  let peak = 0;
  for (let i = 0; i < real.length; i += 1) peak = Math.max(peak, real[i]! ** 2 + imaginary[i]! ** 2);
  return Math.sqrt(peak);
}

/** The lower half of the spectrum of a frame that is faded in and out; `size` is a power of two. */
export function hannMagnitudeSpectrum(frame: Samples, size: number): Float64Array<ArrayBuffer> {
  const real = new Float64Array(size);
  const imaginary = new Float64Array(size);
  const count = Math.min(frame.length, size);
  for (let i = 0; i < count; i += 1) {
    real[i] = frame[i]! * 0.5 * (1 - Math.cos((2 * Math.PI * i) / Math.max(1, count - 1)));
  }
  fftRadix2(real, imaginary);
  return real.slice(0, size / 2).map((value, i) => Math.sqrt(value ** 2 + imaginary[i]! ** 2));
}

const SECONDS = 0.046;
const NOISE = 0.02;
const NOISE_DECAY_SECONDS = 0.007;

/** One way in which the body of an instrument vibrates. */
interface BodyMode {
  readonly frequencyHz: number;
  readonly peakGain: number;
  readonly decaySeconds: number;
}

const BODY_MODES = {
  steel: [
    { frequencyHz: 105, peakGain: 1.3, decaySeconds: 0.019 },
    { frequencyHz: 208, peakGain: 0.9, decaySeconds: 0.015 },
    { frequencyHz: 422, peakGain: 0.6, decaySeconds: 0.012 },
  ],
  nylon: [
    { frequencyHz: 95, peakGain: 3.6, decaySeconds: 0.044 },
    { frequencyHz: 190, peakGain: 3.9, decaySeconds: 0.04 },
    { frequencyHz: 380, peakGain: 2.1, decaySeconds: 0.028 },
  ],
  bass: [
    { frequencyHz: 60, peakGain: 1.4, decaySeconds: 0.03 },
    { frequencyHz: 120, peakGain: 1, decaySeconds: 0.024 },
    { frequencyHz: 250, peakGain: 0.6, decaySeconds: 0.016 },
  ],
} satisfies Readonly<Record<string, readonly BodyMode[]>>;

export type BodyKind = keyof typeof BODY_MODES;

interface BodyOptions {
  readonly sampleRate: number;
  readonly kind?: BodyKind;
  /** In place of the kind's own. */
  readonly modes?: readonly BodyMode[];
}

/** The response of the body of an acoustic instrument, one channel with its peak at 1. */
export function generateBodyIr({
  sampleRate,
  kind = "steel",
  modes = BODY_MODES[kind],
}: BodyOptions): Float32Array<ArrayBuffer> {
  if (!(Number.isFinite(sampleRate) && sampleRate > 0)) {
    throw new Error(`body IR: invalid sampleRate: ${sampleRate}`);
  }
  const response = new Float32Array(Math.round(SECONDS * sampleRate));
  const noise = whiteNoise(47);
  for (let i = 0; i < response.length; i += 1) {
    const seconds = i / sampleRate;
    let sample = i === 0 ? 1 : 0;
    for (const { frequencyHz, peakGain, decaySeconds } of modes) {
      const height = (2 * peakGain) / (decaySeconds * sampleRate);
      sample += height * Math.sin(2 * Math.PI * frequencyHz * seconds) * Math.exp(-seconds / decaySeconds);
    }
    response[i] = sample + NOISE * noise() * Math.exp(-seconds / NOISE_DECAY_SECONDS);
  }
  normalizePeak([response]);
  return response;
}

/** A knob on its way passes many rooms. One is only built where it rests: that takes a while. */
const REST_MS = 120;

/** Folds a sound with a response: that of a hall, or of a cabinet. */
interface Room {
  /**
   * Moves the sound into another room, the first time at once. What rings in the old one rings out there.
   * `respond` is asked when it is time.
   */
  enter(respond: () => AudioBuffer): void;
  dispose(): void;
}

export function createRoom(
  context: BaseAudioContext,
  input: AudioNode,
  output: AudioNode,
  options: Pick<ConvolverOptions, "disableNormalization"> = {},
): Room {
  let door: GainNode | null = null;
  let leave = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;

  const open = (buffer: AudioBuffer) => {
    const walls = new ConvolverNode(context, { ...options, buffer });
    const entrance = gain(context, door ? 0 : 1);
    connectInLine(input, entrance, walls, output);
    if (door) smoothParam(context, entrance.gain, 1);
    leave();
    door = entrance;
    leave = () => {
      smoothParam(context, entrance.gain, 0);
      setTimeout(
        () => {
          input.disconnect(entrance);
          walls.disconnect();
        },
        (buffer.duration + 0.1) * 1000,
      );
    };
  };
  return {
    enter(respond) {
      clearTimeout(timer);
      if (door) timer = setTimeout(() => open(respond()), REST_MS);
      else open(respond());
    },
    dispose: () => clearTimeout(timer),
  };
}
