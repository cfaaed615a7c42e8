import type { OverrideArgs } from "@quavrelle/kernel";
import type { InstrumentKind, SoundId } from "@quavrelle/model";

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

export type ExcitationShape = keyof typeof SHAPE_CODES;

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

/** What a string is to sound like. */
export interface PluckSelection {
  readonly instrument?: InstrumentKind | undefined;
  readonly sound?: SoundId | undefined;
  readonly variant: PluckVariant;
  readonly overrides?: PluckOverrides | undefined;
}

/** Instrument, sound and variant as codes, then the overrides. */
export type SelectionArgs = [instrument: number, sound: number, variant: number, ...OverrideArgs];

const ABSENT = -1;

export const shapeCode = (shape: ExcitationShape | undefined): number =>
  shape === undefined ? ABSENT : SHAPE_CODES[shape];

/** The selection as the kernel takes it: -1 for a missing code, NaN for a missing number. */
export function selectionArgs({ instrument, sound, variant, overrides = {} }: PluckSelection): SelectionArgs {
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
