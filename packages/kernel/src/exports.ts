/**
 * Values that replace those of the sound, NaN for none: the fundamental's T60 in seconds, brightness, pluck and
 * pickup position, the excitation's shape (0 noise, 1 pluck, -1 for none), pluck noise.
 */
export type OverrideArgs = [
  t60Seconds: number,
  brightness: number,
  pluckPosition: number,
  pickupPosition: number,
  shape: number,
  pluckNoise: number,
];

/** What the WebAssembly module of the string kernel exports. Every argument and result is a number. */
export interface KernelExports {
  readonly memory: WebAssembly.Memory;
  excitation_capacity(): number;
  pluck_capacity(): number;
  drum_capacity(): number;
  default_pluck_noise_mix(): number;
  instrument_base_len(): number;
  sound_override_len(): number;
  pluck_variant_len(): number;

  excitation(
    length: number,
    brightness: number,
    pluckPosition: number,
    pickupPosition: number,
    seed: number,
    shape: number,
    pluckNoise: number,
  ): number;
  excitation_ptr(): number;
  rng_fill_u32(count: number, seed: number): number;
  offline_pluck(
    sampleRate: number,
    frequency: number,
    instrument: number,
    sound: number,
    variant: number,
    seed: number,
    ...overrides: OverrideArgs
  ): number;
  pluck_ptr(): number;
  drum_hit(sampleRate: number, drum: number, velocity: number, seed: number): number;
  drum_ptr(): number;

  rt_slots(): number;
  rt_max_outputs(): number;
  rt_max_quantum(): number;
  rt_scratch_ptr(): number;
  rt_init(sampleRate: number): void;
  rt_pluck(
    slot: number,
    frequency: number,
    velocity: number,
    seed: number,
    toneCutoffHz: number,
    outputGain: number,
    instrument: number,
    sound: number,
    variant: number,
    ...overrides: OverrideArgs
  ): void;
  rt_release(slot: number, timeConstant: number): void;
  rt_bend(slot: number, semitones: number): void;
  rt_reexcite(slot: number, intensity: number): void;
  rt_set_tone(slot: number, cutoffHz: number): void;
  rt_force_stop(slot: number): void;
  rt_active_mask(): number;
  rt_releasing_mask(): number;
  rt_clear_scratch(outputs: number): void;
  rt_render(slot: number, output: number, first: number, end: number, left: number, right: number): void;
}

const NAMES = [
  "memory",
  "excitation_capacity",
  "pluck_capacity",
  "drum_capacity",
  "default_pluck_noise_mix",
  "instrument_base_len",
  "sound_override_len",
  "pluck_variant_len",
  "excitation",
  "excitation_ptr",
  "rng_fill_u32",
  "offline_pluck",
  "pluck_ptr",
  "drum_hit",
  "drum_ptr",
  "rt_slots",
  "rt_max_outputs",
  "rt_max_quantum",
  "rt_scratch_ptr",
  "rt_init",
  "rt_pluck",
  "rt_release",
  "rt_bend",
  "rt_reexcite",
  "rt_set_tone",
  "rt_force_stop",
  "rt_active_mask",
  "rt_releasing_mask",
  "rt_clear_scratch",
  "rt_render",
] as const satisfies readonly (keyof KernelExports)[];

/** The module's exports. Throws when one is missing: better now than at the first note. */
export function kernelExportsOf({ exports }: WebAssembly.Instance): KernelExports {
  const missing = NAMES.filter((name) => !(name in exports));
  if (missing.length > 0) throw new Error(`thrumwellString: missing exports ${missing.join(", ")}`);
  return exports as unknown as KernelExports;
}
