/*
 * Turns the bare exports of a WebAssembly module into calls that take request objects and return
 * typed arrays. Requests go in as plain numbers; the kernel writes its result into its own memory
 * and returns a count, which is checked before that many values are copied out. Excitations and
 * random words are read from the same address, so each result is copied before another call can
 * replace it. Live strings run on the same kernel instance through `realtime`.
 */
import { kernelExportsOf } from "@quavrelle/kernel";
import { type RealtimeStringKernel, wrapRealtime } from "./realtime.ts";
import { type ExcitationShape, type PluckSelection, selectionArgs, shapeCode } from "./selection.ts";

export interface ExcitationRequest {
  /** Samples. */
  readonly length: number;
  readonly brightness: number;
  readonly pluckPosition: number;
  readonly pickupPosition?: number;
  readonly seed: number;
  readonly shape?: ExcitationShape;
  readonly pluckNoise?: number;
}

export interface OfflinePluckRequest extends PluckSelection {
  readonly sampleRate: number;
  /** Hz. */
  readonly frequency: number;
  readonly seed: number;
}

export interface DrumHitRequest {
  readonly sampleRate: number;
  /** A General MIDI percussion key. */
  readonly drum: number;
  /** 0 to 1. */
  readonly velocity: number;
  /**
   * Taken as 1 when left out, so hits without a seed don't vary.
   */
  readonly seed?: number;
}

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

/**
 * What the kernel returns in place of a count. Codes not listed here are shown as they are: 0
 * gives "code 0".
 */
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
  // Later views are built on this one buffer. That holds only while the memory doesn't grow, since
  // growth would detach it.
  const { buffer } = kernel.memory;
  const capacity = kernel.excitation_capacity();
  const defaultPluckNoiseMix = kernel.default_pluck_noise_mix();
  // The address is in bytes, the count in samples: 100 samples span 400 bytes. `slice` makes the
  // copy that the caller keeps.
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
      // Missing values are filled in before the call, so the shape code is 0 or 1 here, not the -1
      // that a pluck sends for an unset shape.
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
      // The seed goes between the variant and the overrides, so the codes are split off first.
      // These arguments count by position alone: swapped numbers would still type-check.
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
      // Zero samples count as a failure too. A return of -2 is reported as "loop too short for
      // this frequency".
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
  // No imports are passed, so a module that asks for any is rejected here.
  const { instance } = await WebAssembly.instantiate(bytes);
  return wrapThrumwellString(instance);
}
