import { audioBuffer } from "../nodes.ts";
import {
  applyFilter,
  applyOnePoleHighpass,
  bell,
  createRoom,
  keepLatest,
  lowpass,
  resampleResponse,
  type Signal,
  whiteNoise,
} from "./impulse-responses.ts";
import { choice, definePedal, knob } from "./pedal-module.ts";

interface CabinetProfile {
  /** Where the paper cones stop to follow. */
  readonly lowpassHz: number;
  readonly highpassHz: number;
  /** How far the cones shout between 2 and 4 kHz, in decibels. */
  readonly presence: number;
  /** Where the speakers resonate. */
  readonly thumpHz: number;
  /** Samples in which the diffuse part dies away. */
  readonly diffusionTau: number;
  readonly seed: number;
}

const PROFILES = {
  cab4x12: { lowpassHz: 4600, highpassHz: 90, presence: 5.5, thumpHz: 100, diffusionTau: 400, seed: 11 },
  cab2x12: { lowpassHz: 5000, highpassHz: 85, presence: 5, thumpHz: 115, diffusionTau: 320, seed: 22 },
  cab1x12: { lowpassHz: 5600, highpassHz: 100, presence: 4, thumpHz: 130, diffusionTau: 260, seed: 33 },
  cab4x10: { lowpassHz: 4600, highpassHz: 40, presence: 3, thumpHz: 70, diffusionTau: 360, seed: 44 },
  cab1x8: { lowpassHz: 5200, highpassHz: 115, presence: 5, thumpHz: 135, diffusionTau: 220, seed: 55 },
} satisfies Readonly<Record<string, CabinetProfile>>;

type CabinetIrId = keyof typeof PROFILES;

export const CABINET_IR_IDS = Object.keys(PROFILES) as readonly CabinetIrId[];

export const cabinet = definePedal({
  category: "cabinet",
  model: "standard",
  color: 8,
  plainSignal: "shared",
  paramSpec: [choice("irId", "irModel", CABINET_IR_IDS), knob("mix", [0, 1, 1])],
  build(context, wetInput, wetOutput) {
    const speakers = createRoom(context, wetInput, wetOutput, { disableNormalization: true });
    let loaded: number | undefined;
    return {
      set({ irId }) {
        const index = Math.round(irId);
        if (index === loaded) return;
        loaded = index;
        speakers.enter(() => responseOf(context.sampleRate, index));
      },
      dispose: speakers.dispose,
    };
  },
});

const responseOf = keepLatest((sampleRate: number, index: number) =>
  audioBuffer({ sampleRate }, [generateCabinetIr({ sampleRate, irId: CABINET_IR_IDS[index]! })]),
);

/** Every cabinet is made at this rate and length: made at another, its noise would favour other notes. */
const DESIGN_RATE = 44_100;
const LENGTH = 2048;
/** How loud the diffuse part is against the direct one. */
const DIFFUSION = 0.18;
/** The speakers' own resonance stands out by 3 dB. */
const THUMP = Math.SQRT2;
const MIDBAND_HZ = [400, 700, 1000, 1600];

/** The response of a speaker cabinet, one channel; equally loud in the middle range for every cabinet. */
export function generateCabinetIr({
  sampleRate,
  irId,
}: {
  readonly sampleRate: number;
  readonly irId: string;
}): Signal {
  if (!Object.hasOwn(PROFILES, irId)) throw new Error(`cabinet IR: unknown irId: ${irId}`);
  const profile = PROFILES[irId as CabinetIrId];
  const impulse = new Float32Array(LENGTH);
  impulse[0] = 1;
  const direct = applyCabinetShaping(impulse, profile);
  const diffuse = applyCabinetShaping(decayingNoise(profile), profile);
  const diffuseGain = midbandGain(diffuse, DESIGN_RATE);
  const scale = diffuseGain > 0 ? (DIFFUSION * midbandGain(direct, DESIGN_RATE)) / diffuseGain : 0;
  const response = direct.map((sample, i) => sample + scale * diffuse[i]!);
  raiseThump(response, profile.thumpHz);
  const level = midbandGain(response, DESIGN_RATE);
  return resampleResponse(
    response.map((sample) => sample / level),
    DESIGN_RATE,
    sampleRate,
  );
}

function decayingNoise({ seed, diffusionTau }: CabinetProfile): Signal {
  const noise = whiteNoise(seed);
  return new Float32Array(LENGTH).map((_, i) => noise() * Math.exp(-i / diffusionTau));
}

/** The range of the speakers: clear up to where the cones stop to follow, and nearly silent an octave above. */
function applyCabinetShaping(signal: Signal, { lowpassHz, highpassHz, presence }: CabinetProfile): Signal {
  const shaped = signal.slice();
  applyOnePoleHighpass(shaped, DESIGN_RATE, highpassHz);
  // Two second-order filters that together fall steeply and have no peak.
  for (const q of [0.541, 1.307]) applyFilter(shaped, lowpass(DESIGN_RATE, lowpassHz, q));
  applyFilter(shaped, bell(DESIGN_RATE, 2600, 1, presence));
  applyFilter(shaped, bell(DESIGN_RATE, 450, 0.8, -2));
  return shaped;
}

/** Adds a decaying wave at the resonance, with just the phase and size that raise the response there. */
function raiseThump(response: Float32Array, thumpHz: number): void {
  const w = (2 * Math.PI * thumpHz) / DESIGN_RATE;
  const decay = (i: number) => Math.exp((-3 * i) / LENGTH);
  const sines = response.map((_, i) => Math.sin(w * i) * decay(i));
  const cosines = response.map((_, i) => Math.cos(w * i) * decay(i));
  const x = spectralResponseAt(response, DESIGN_RATE, thumpHz);
  const k = spectralResponseAt(sines, DESIGN_RATE, thumpHz);
  const c = spectralResponseAt(cosines, DESIGN_RATE, thumpHz);
  // Solves sine * k + cosine * c = missing, two equations in two unknowns.
  const missing = { real: (THUMP - 1) * x.real, imaginary: (THUMP - 1) * x.imaginary };
  const determinant = k.real * c.imaginary - c.real * k.imaginary;
  if (Math.abs(determinant) <= 1e-9) return;
  const sine = (missing.real * c.imaginary - missing.imaginary * c.real) / determinant;
  const cosine = (k.real * missing.imaginary - k.imaginary * missing.real) / determinant;
  for (let i = 0; i < response.length; i += 1) response[i]! += sine * sines[i]! + cosine * cosines[i]!;
}

/** One frequency of the signal's spectrum, by direct summation. */
export function spectralResponseAt(signal: ArrayLike<number>, sampleRate: number, frequency: number) {
  const w = (2 * Math.PI * frequency) / sampleRate;
  let real = 0;
  let imaginary = 0;
  for (let i = 0; i < signal.length; i += 1) {
    real += signal[i]! * Math.cos(w * i);
    imaginary -= signal[i]! * Math.sin(w * i);
  }
  return { real, imaginary };
}

/** How loud the signal is where a guitar's tone lives. */
export function midbandGain(signal: Float32Array, sampleRate: number): number {
  const powers = MIDBAND_HZ.map((frequency) => {
    const { real, imaginary } = spectralResponseAt(signal, sampleRate, frequency);
    return real ** 2 + imaginary ** 2;
  });
  return Math.sqrt(powers.reduce((sum, power) => sum + power) / powers.length);
}
