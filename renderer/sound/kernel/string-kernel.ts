import { type KernelExports, kernelExportsOf, type OverrideArgs } from "@quavrelle/kernel";
import type { InstrumentKind, SoundId } from "@quavrelle/model";

/**
 * The string and drum synthesis. Whatever it renders is a copy that belongs to the caller; equal requests
 * give equal samples, other seeds other takes. It throws when the kernel refuses a request.
 */
export interface StringKernel {
  /** The most samples of an excitation, and the most random words. */
  readonly capacity: number;
  readonly pluckCapacity: number;
  readonly drumCapacity: number;
  readonly defaultPluckNoiseMix: number;
  readonly tableSizes: { readonly instruments: number; readonly sounds: number; readonly variants: number };
  readonly realtime: RealtimeStringKernel;
  /** What sets a string in motion. */
  excitation(request: ExcitationRequest): Float32Array<ArrayBuffer>;
  /** A whole note, from the pluck until it has faded. */
  offlinePluck(request: OfflinePluckRequest): Float32Array<ArrayBuffer>;
  drumHit(request: DrumHitRequest): Float32Array<ArrayBuffer>;
  rngU32(count: number, seed: number): Uint32Array<ArrayBuffer>;
}

interface ExcitationRequest {
  /** Samples. */
  readonly length: number;
  readonly brightness: number;
  readonly pluckPosition: number;
  readonly pickupPosition?: number;
  readonly seed: number;
  readonly shape?: ExcitationShape;
  readonly pluckNoise?: number;
}

interface OfflinePluckRequest extends PluckSelection {
  readonly sampleRate: number;
  /** Hz. */
  readonly frequency: number;
  readonly seed: number;
}

interface DrumHitRequest {
  readonly sampleRate: number;
  /** A General MIDI percussion key. */
  readonly drum: number;
  /** 0 to 1. */
  readonly velocity: number;
  readonly seed?: number;
}

/** What a string is to sound like. */
export interface PluckSelection {
  readonly instrument?: InstrumentKind | undefined;
  readonly sound?: SoundId | undefined;
  readonly variant: PluckVariant;
  readonly overrides?: PluckOverrides | undefined;
}

/** Values of the string model that replace those of the sound. */
export interface PluckOverrides {
  /** How long the fundamental takes to fall by 60 dB. */
  readonly t60Seconds?: number;
  /** 0 (dull) to 1 (bright). */
  readonly brightness?: number;
  /** Where the string is plucked, as a share of its length from the bridge. */
  readonly pluckPosition?: number;
  /** Where it is picked up, as a share of its length from the bridge. */
  readonly pickupPosition?: number;
  readonly excitationShape?: ExcitationShape;
  /** How much noise of the plectrum is heard, 0 to 1. */
  readonly pluckNoise?: number;
}

/**
 * Strings that sound sample by sample. Each has a slot; it sounds from `pluck` until it has decayed, was
 * released or stopped, and moves on only while it is rendered.
 */
export interface RealtimeStringKernel {
  readonly slots: number;
  readonly maxOutputs: number;
  /** The most frames that one output holds at a time. */
  readonly maxQuantum: number;
  /** Frees all slots, and sets them to the sample rate. */
  init(sampleRate: number): void;
  /** Starts a string in a free slot. */
  pluck(slot: number, request: RealtimePluck): void;
  /** Lets the string fade with a time constant in seconds. */
  release(slot: number, timeConstant: number): void;
  /** Sets how far the string stands from the pitch it was plucked at. */
  bend(slot: number, semitones: number): void;
  /** Strikes the sounding string once more. */
  reexcite(slot: number, intensity: number): void;
  /** Null takes the filter out. */
  setTone(slot: number, cutoffHz: number | null): void;
  /** Silences the slot at once and frees it. */
  forceStop(slot: number): void;
  /** Bit i is set while slot i sounds. */
  activeMask(): number;
  /** Bit i is set while slot i fades after `release`. */
  releasingMask(): number;
  clearScratch(outputs: number): void;
  /** Adds the string's next `end - first` frames to an output, from frame `first` on. */
  render(slot: number, output: number, first: number, end: number, left: number, right: number): void;
  /** The samples of one channel (0 left, 1 right) of an output: always the same view. */
  outputView(output: number, channel: number): Float32Array;
}

interface RealtimePluck extends PluckSelection {
  /** Hz. */
  readonly frequency: number;
  /** 0 to 1. */
  readonly velocity: number;
  readonly seed: number;
  /** Darkens the pluck itself: what the string is struck with is filtered here. */
  readonly toneCutoffHz?: number | undefined;
  /** Linear. */
  readonly outputGain?: number | undefined;
}

const INSTRUMENT_CODES: Readonly<Record<InstrumentKind, number>> = {
  electricGuitar: 0,
  steelGuitar: 1,
  nylonGuitar: 2,
  pluckedOther: 3,
  electricBass: 4,
  acousticBass: 5,
  synthesized: 6,
  percussion: 7,
};

const SOUND_CODES: Readonly<Record<SoundId, number>> = {
  cleanGuitar: 0,
  jazzGuitar: 1,
  mutedGuitar: 2,
  overdriveGuitar: 3,
  distortionGuitar: 4,
  harmonicsGuitar: 5,
  steelGuitar: 6,
  nylonGuitar: 7,
  pluckedOther: 8,
  fingerBass: 9,
  pickBass: 10,
  fretlessBass: 11,
  slapBass: 12,
  synthBass: 13,
  acousticBass: 14,
  synthesized: 15,
  percussion: 16,
};

const VARIANT_CODES = {
  standard: 0,
  palmMute: 1,
  dead: 2,
  harmonic: 3,
  slap: 4,
  pop: 5,
  tap: 6,
} as const;

const SHAPE_CODES = { noise: 0, pluck: 1 } as const;

/** The way a string is played. */
export type PluckVariant = keyof typeof VARIANT_CODES;

type ExcitationShape = keyof typeof SHAPE_CODES;

/** Instrument, sound and variant as codes, then the overrides. */
type SelectionArgs = [instrument: number, sound: number, variant: number, ...OverrideArgs];

const ABSENT = -1;

const shapeCode = (shape: ExcitationShape | undefined): number =>
  shape === undefined ? ABSENT : SHAPE_CODES[shape];

/** The selection as the kernel takes it: -1 for a missing code, NaN for a missing number. */
function selectionArgs({ instrument, sound, variant, overrides = {} }: PluckSelection): SelectionArgs {
  return [
    instrument === undefined ? ABSENT : INSTRUMENT_CODES[instrument],
    sound === undefined ? ABSENT : SOUND_CODES[sound],
    VARIANT_CODES[variant],
    overrides.t60Seconds ?? Number.NaN,
    overrides.brightness ?? Number.NaN,
    overrides.pluckPosition ?? Number.NaN,
    overrides.pickupPosition ?? Number.NaN,
    shapeCode(overrides.excitationShape),
    overrides.pluckNoise ?? Number.NaN,
  ];
}

/** Takes the output views once: the kernel's memory never grows. */
function wrapRealtime(kernel: KernelExports): RealtimeStringKernel {
  const maxOutputs = kernel.rt_max_outputs();
  const maxQuantum = kernel.rt_max_quantum();
  const scratch = kernel.rt_scratch_ptr();
  const views = Array.from(
    { length: maxOutputs * 2 },
    (_, index) =>
      new Float32Array(
        kernel.memory.buffer,
        scratch + index * maxQuantum * Float32Array.BYTES_PER_ELEMENT,
        maxQuantum,
      ),
  );
  return {
    slots: kernel.rt_slots(),
    maxOutputs,
    maxQuantum,
    init: (sampleRate) => kernel.rt_init(sampleRate),
    pluck: (slot, request) =>
      kernel.rt_pluck(
        slot,
        request.frequency,
        request.velocity,
        request.seed,
        request.toneCutoffHz ?? Number.NaN,
        request.outputGain ?? Number.NaN,
        ...selectionArgs(request),
      ),
    release: (slot, timeConstant) => kernel.rt_release(slot, timeConstant),
    bend: (slot, semitones) => kernel.rt_bend(slot, semitones),
    reexcite: (slot, intensity) => kernel.rt_reexcite(slot, intensity),
    setTone: (slot, cutoffHz) => kernel.rt_set_tone(slot, cutoffHz ?? Number.NaN),
    forceStop: (slot) => kernel.rt_force_stop(slot),
    activeMask: () => kernel.rt_active_mask() >>> 0,
    releasingMask: () => kernel.rt_releasing_mask() >>> 0,
    clearScratch: (outputs) => kernel.rt_clear_scratch(outputs),
    render: (slot, output, first, end, left, right) =>
      kernel.rt_render(slot, output, first, end, left, right),
    outputView: (output, channel) => views[output * 2 + channel]!,
  };
}

const FAILURES: Readonly<Partial<Record<number, string>>> = {
  [-1]: "invalid arguments",
  [-2]: "loop too short for this frequency",
  [-3]: "output exceeds the kernel buffer capacity",
};

const reasonOf = (code: number): string => FAILURES[code] ?? `code ${code}`;

const fail = (what: string): never => {
  throw new Error(`thrumwellString: ${what}`);
};

/** Throws when the module lacks one of the exports. */
export function wrapThrumwellString(instance: WebAssembly.Instance): StringKernel {
  const kernel = kernelExportsOf(instance);
  const { buffer } = kernel.memory;
  const capacity = kernel.excitation_capacity();
  const defaultPluckNoiseMix = kernel.default_pluck_noise_mix();
  const samplesAt = (address: number, count: number) => new Float32Array(buffer, address, count).slice();

  return {
    capacity,
    pluckCapacity: kernel.pluck_capacity(),
    drumCapacity: kernel.drum_capacity(),
    defaultPluckNoiseMix,
    tableSizes: {
      instruments: kernel.instrument_base_len(),
      sounds: kernel.sound_override_len(),
      variants: kernel.pluck_variant_len(),
    },
    realtime: wrapRealtime(kernel),

    excitation({
      length,
      brightness,
      pluckPosition,
      pickupPosition = 0,
      seed,
      shape = "noise",
      pluckNoise = defaultPluckNoiseMix,
    }) {
      const written = kernel.excitation(
        length,
        brightness,
        pluckPosition,
        pickupPosition,
        seed,
        shapeCode(shape),
        pluckNoise,
      );
      if (written !== length) fail(`excitation length ${length} exceeds capacity ${capacity}`);
      return samplesAt(kernel.excitation_ptr(), length);
    },

    offlinePluck(request) {
      const { sampleRate, frequency, seed } = request;
      const [instrument, sound, variant, ...overrides] = selectionArgs(request);
      const count = kernel.offline_pluck(
        sampleRate,
        frequency,
        instrument,
        sound,
        variant,
        seed,
        ...overrides,
      );
      if (count <= 0) fail(`offlinePluck failed (${reasonOf(count)}) at ${frequency}Hz / ${sampleRate}Hz`);
      return samplesAt(kernel.pluck_ptr(), count);
    },

    drumHit({ sampleRate, drum, velocity, seed = 1 }) {
      const count = kernel.drum_hit(sampleRate, drum, velocity, seed);
      if (count <= 0) fail(`drumHit failed (${reasonOf(count)}) for GM ${drum} at ${sampleRate}Hz`);
      return samplesAt(kernel.drum_ptr(), count);
    },

    rngU32(count, seed) {
      if (kernel.rng_fill_u32(count, seed) !== count) fail(`rng count ${count} exceeds capacity ${capacity}`);
      return new Uint32Array(buffer, kernel.excitation_ptr(), count).slice();
    },
  };
}

/** Rejects when the bytes are no string kernel. */
export async function instantiateThrumwellString(bytes: BufferSource): Promise<StringKernel> {
  const { instance } = await WebAssembly.instantiate(bytes);
  return wrapThrumwellString(instance);
}
