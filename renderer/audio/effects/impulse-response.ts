import { createMulberry32 } from "./mulberry32.ts";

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
export function normalizePeak<Channels extends readonly Signal[]>(channels: Channels): Channels {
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
