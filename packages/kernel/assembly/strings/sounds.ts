import { rowOf } from "../table";

/** How a string of one sound behaves and is played. Levels are linear, times in seconds. */
export class Sound {
  /** How long the fundamental takes to fall by 60 dB at 110 Hz, how steeply that falls with pitch, and its limit. */
  readonly t60: f64;
  readonly t60Slope: f64;
  readonly longestT60: f64;
  /** Factor on how long the partials near 4 kHz last. */
  readonly highT60: f64;
  /** Where the open string is plucked and picked up, as shares of its length; 0 for an acoustic instrument. */
  readonly pluckPosition: f64;
  readonly pickupPosition: f64;
  /** How long the string takes to leave the plectrum or finger. */
  readonly edge: f64;
  readonly noise: f64;
  readonly noiseHz: f64;
  /** How loud the second direction of vibration is, and how much longer it lasts. */
  readonly secondLevel: f64;
  readonly secondT60: f64;
  readonly level: f64;
  /** Which strings are on the instrument. */
  readonly strings: f64;
}

const ELECTRIC: f64 = 0;
const STEEL: f64 = 1;
const NYLON: f64 = 2;
const BASS: f64 = 3;

// prettier-ignore
const SOUNDS: StaticArray<f64> = [
  // T60  slope limit  high  pluck pickup  edge     noise  Hz     second      level strings
  5.5, 0.3,  6,   1,    0.15, 0.09,  0.0003,  0.05,  5000,  0.3, 3,     0.3,  ELECTRIC, // clean guitar
  5.5, 0.3,  6,   0.5,  0.19, 0.23,  0.0007,  0.016, 5000,  0.3, 3,     0.24, ELECTRIC, // jazz guitar
  0.6, 0.3,  0.7, 0.15, 0.13, 0.09,  0.00035, 0.05,  5000,  0,   1,     0.36, ELECTRIC, // muted guitar
  6.5, 0.3,  7,   1.3,  0.14, 0.08,  0.0003,  0.025, 5000,  0.3, 3,     0.3,  ELECTRIC, // overdrive guitar
  8,   0.3,  8,   1.6,  0.13, 0.065, 0.0003,  0.016, 5000,  0.3, 3,     0.36, ELECTRIC, // distortion guitar
  7,   0.3,  8,   1,    0.28, 0.09,  0.0005,  0.025, 5000,  0.3, 3,     0.25, ELECTRIC, // harmonics guitar
  7,   0.6,  9,   1,    0.15, 0,     0.00018, 0.07,  6000,  0.3, 2,     0.36, STEEL, // steel guitar
  4.2, 0.45, 5,   1,    0.2,  0,     0.00055, 0.03,  2500,  0.35, 2.2,  0.38, NYLON, // nylon guitar
  3,   0.5,  4,   1,    0.12, 0,     0.00015, 0.07,  6000,  0.3, 2,     0.36, STEEL, // other plucked strings
  11,  0.4,  12,  1,    0.11, 0.085, 0.0006,  0.05,  2500,  0.2, 1.4,   0.32, BASS, // finger bass
  11,  0.4,  12,  1,    0.09, 0.085, 0.0003,  0.05,  4000,  0.2, 1.4,   0.36, BASS, // pick bass
  7,   0.4,  8,   0.4,  0.16, 0.085, 0.0016,  0.01,  2500,  0.2, 1.4,   0.28, BASS, // fretless bass
  11,  0.4,  12,  1.3,  0.1,  0.085, 0.00035, 0.04,  5000,  0.2, 1.4,   0.34, BASS, // slap bass
  6,   0.4,  6,   0.4,  0.4,  0,     0.0006,  0,     5000,  0,   1,     0.38, BASS, // synth bass
  3.5, 0.5,  4.5, 0.5,  0.24, 0,     0.0018,  0.05,  1200,  0.3, 2,     0.42, BASS, // upright bass
];

// prettier-ignore
const ROW_OF_SOUND: StaticArray<i32> = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 0, 0];
const ROW_OF_INSTRUMENT: StaticArray<i32> = [0, 6, 7, 8, 9, 14, 0, 0];

export const SOUND_COUNT: i32 = ROW_OF_SOUND.length;
export const INSTRUMENT_COUNT: i32 = ROW_OF_INSTRUMENT.length;

/** The sound of a code; without one the usual sound of the instrument, else a clean electric guitar. */
export function soundOf(sound: i32, instrument: i32): Sound {
  if (sound >= 0 && sound < SOUND_COUNT) return rowOf<Sound>(SOUNDS, ROW_OF_SOUND[sound]);
  if (instrument >= 0 && instrument < INSTRUMENT_COUNT)
    return rowOf<Sound>(SOUNDS, ROW_OF_INSTRUMENT[instrument]);
  return rowOf<Sound>(SOUNDS, 0);
}

/** One string of an instrument, as it rings open. */
export class OpenString {
  readonly frequency: f64;
  /** How far stiffness moves the partials: partial n lies at n·√(1 + inharmonicity·n²). */
  readonly inharmonicity: f64;
  /** How long the partials at 4 kHz take to fall by 60 dB, and up to where the losses grow with pitch. */
  readonly highT60: f64;
  readonly cornerHz: f64;
}

const STRING_COUNT: i32 = 6;

// prettier-ignore
const STRINGS: StaticArray<f64> = [
  // Hz    stiffness high T60 corner
  82.41,  13e-5,   0.75, 700, // electric
  110,    7e-5,    0.75, 700,
  146.83, 6e-5,    0.75, 800,
  196,    11e-5,   0.7,  2000,
  246.94, 4e-5,    0.8,  2500,
  329.63, 1.3e-5,  0.9,  3000,
  82.41,  3e-5,    0.35, 3500, // steel
  110,    1e-5,    0.4,  3500,
  146.83, 2e-5,    0.5,  3500,
  196,    15e-5,   0.55, 3500,
  246.94, 11e-5,   0.7,  3500,
  329.63, 2e-5,    0.85, 3500,
  82.41,  1.9e-5,  0.35, 3500, // nylon
  110,    1.3e-5,  0.4,  3500,
  146.83, 1.7e-5,  0.45, 3500,
  196,    12e-5,   0.3,  3500,
  246.94, 7e-5,    0.35, 3500,
  329.63, 4.3e-5,  0.4,  3500,
  41.2,   20e-5,   0.5,  3000, // bass, without a fifth and sixth string
  55,     12e-5,   0.6,  3000,
  73.42,  11e-5,   0.7,  3000,
  98,     7e-5,    0.8,  3000,
  1e9,    0,       1,    3000,
  1e9,    0,       1,    3000,
];

/** The string that a player would take: the highest that can be stopped at this pitch. */
export function stringFor(sound: Sound, frequency: f64): OpenString {
  const lowest = <i32>sound.strings * STRING_COUNT;
  let index = lowest + STRING_COUNT - 1;
  while (index > lowest && rowOf<OpenString>(STRINGS, index).frequency > 1.01 * frequency) index--;
  return rowOf<OpenString>(STRINGS, index);
}
