/** The instrument sounds. The order is also that of the string kernel's sound codes. */
export const SOUND_IDS = [
  "cleanGuitar",
  "jazzGuitar",
  "mutedGuitar",
  "overdriveGuitar",
  "distortionGuitar",
  "harmonicsGuitar",
  "steelGuitar",
  "nylonGuitar",
  "pluckedOther",
  "fingerBass",
  "pickBass",
  "fretlessBass",
  "slapBass",
  "synthBass",
  "acousticBass",
  "synthesized",
  "percussion",
] as const;

export type SoundId = (typeof SOUND_IDS)[number];

/** The families of instruments that sounds belong to. */
export const INSTRUMENT_KINDS = [
  "electricGuitar",
  "steelGuitar",
  "nylonGuitar",
  "pluckedOther",
  "electricBass",
  "acousticBass",
  "synthesized",
  "percussion",
] as const;

export type InstrumentKind = (typeof INSTRUMENT_KINDS)[number];
