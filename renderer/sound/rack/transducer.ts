import type { InstrumentKind } from "@quavrelle/model";
import type { MasterSection } from "../engine/master-section.ts";
import { normalizePeak, whiteNoise } from "../pedals/impulse-responses.ts";

/** How the pickup of an electric instrument colours its strings. */
interface PickupResonance {
  readonly frequencyHz: number;
  /** The height of the peak. */
  readonly qDb: number;
  /** Where it sits, as a share of the string's length from the bridge. The string kernel listens there. */
  readonly position: number;
}

export type PickupResonanceFor = (instrument: InstrumentKind) => PickupResonance | null;

const PICKUPS: Readonly<Partial<Record<InstrumentKind, PickupResonance>>> = {
  electricGuitar: { frequencyHz: 3200, qDb: 8, position: 0.17 },
  electricBass: { frequencyHz: 1600, qDb: 6, position: 0.12 },
};

const BODIES: Readonly<Partial<Record<InstrumentKind, BodyKind>>> = {
  steelGuitar: "steel",
  pluckedOther: "steel",
  nylonGuitar: "nylon",
  acousticBass: "bass",
};

/** What stands between the strings and the pedals: a pickup, the instrument's body, or nothing to hear. */
export function createTransducer(
  context: BaseAudioContext,
  instrument: InstrumentKind,
  bodyIrs: MasterSection["bodyIrs"],
  pickupResonanceFor: PickupResonanceFor,
): AudioNode {
  const pickup = pickupResonanceFor(instrument);
  if (pickup)
    return new BiquadFilterNode(context, {
      type: "lowpass",
      frequency: pickup.frequencyHz,
      Q: pickup.qDb,
    });
  const body = BODIES[instrument];
  if (body) return new ConvolverNode(context, { buffer: bodyIrs[body], disableNormalization: true });
  return new GainNode(context);
}

export const pickupResonanceOf: PickupResonanceFor = (instrument) => PICKUPS[instrument] ?? null;

export type BodyKind = keyof typeof BODY_MODES;

/** One way in which the body of an instrument vibrates. */
interface BodyMode {
  readonly frequencyHz: number;
  readonly peakGain: number;
  readonly decaySeconds: number;
}

/** They swing on after each note, and lift none by more than 3 dB: all notes of the neck are equally loud. */
const BODY_MODES = {
  steel: [
    { frequencyHz: 105, peakGain: 0.25, decaySeconds: 0.019 },
    { frequencyHz: 208, peakGain: 0.25, decaySeconds: 0.015 },
    { frequencyHz: 422, peakGain: 0.2, decaySeconds: 0.012 },
  ],
  nylon: [
    { frequencyHz: 95, peakGain: 0.2, decaySeconds: 0.03 },
    { frequencyHz: 190, peakGain: 0.15, decaySeconds: 0.02 },
    { frequencyHz: 380, peakGain: 0.3, decaySeconds: 0.018 },
  ],
  bass: [
    { frequencyHz: 60, peakGain: 0.35, decaySeconds: 0.03 },
    { frequencyHz: 120, peakGain: 0.3, decaySeconds: 0.024 },
    { frequencyHz: 250, peakGain: 0.2, decaySeconds: 0.016 },
  ],
} satisfies Readonly<Record<string, readonly BodyMode[]>>;

interface BodyOptions {
  readonly sampleRate: number;
  readonly kind?: BodyKind;
  /** In place of the kind's own. */
  readonly modes?: readonly BodyMode[];
}

const BODY_SECONDS = 0.046;

const NOISE = 0.02;

const NOISE_DECAY_SECONDS = 0.007;

/** The response of the body of an acoustic instrument, one channel with its peak at 1. */
export function generateBodyIr({
  sampleRate,
  kind = "steel",
  modes = BODY_MODES[kind],
}: BodyOptions): Float32Array<ArrayBuffer> {
  if (!(Number.isFinite(sampleRate) && sampleRate > 0)) {
    throw new Error(`body IR: invalid sampleRate: ${sampleRate}`);
  }
  const response = new Float32Array(Math.round(BODY_SECONDS * sampleRate));
  const noise = whiteNoise(47);
  for (let i = 0; i < response.length; i += 1) {
    const seconds = i / sampleRate;
    let sample = i === 0 ? 1 : 0;
    for (const { frequencyHz, peakGain, decaySeconds } of modes) {
      const height = (2 * peakGain) / (decaySeconds * sampleRate);
      sample += height * Math.cos(2 * Math.PI * frequencyHz * seconds) * Math.exp(-seconds / decaySeconds);
    }
    response[i] = sample + NOISE * noise() * Math.exp(-seconds / NOISE_DECAY_SECONDS);
  }
  normalizePeak([response]);
  return response;
}
