/*
 * Computes a short impulse response for the body of a steel-strung, nylon-strung or bass
 * instrument. A single click carries the direct sound, a decaying sine per mode adds the
 * resonances, and a little fast-fading noise is laid over them; the sum is then scaled to a peak
 * of 1. The noise has a fixed seed, so equal options give equal samples.
 */
import { normalizePeak, whiteNoise } from "./impulse-response.ts";

const SECONDS = 0.046;
const NOISE = 0.02;
const NOISE_DECAY_SECONDS = 0.007;

/** One way in which the body of an instrument vibrates. */
export interface BodyMode {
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
      // A steady tone at the mode's frequency builds up by about half the height times the decay
      // in samples, so a ring left to die away fully reaches about `peakGain`. At 48 kHz, a gain
      // of 1.3 over 0.019 seconds gives 2.6 / 912, about 0.0029.
      const height = (2 * peakGain) / (decaySeconds * sampleRate);
      sample += height * Math.sin(2 * Math.PI * frequencyHz * seconds) * Math.exp(-seconds / decaySeconds);
    }
    response[i] = sample + NOISE * noise() * Math.exp(-seconds / NOISE_DECAY_SECONDS);
  }
  normalizePeak([response]);
  return response;
}
