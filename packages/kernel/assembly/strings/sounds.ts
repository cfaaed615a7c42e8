import { rowOf } from "../table";
import { BASS, ELECTRIC, NYLON, STEEL } from "./open-strings";

/** How a string of one sound behaves and is played. Levels are linear, times in seconds. */
export class Sound {
  readonly strings: f64;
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
}

const SOUNDS: StaticArray<f64> = [
  // strings T60  slope limit  high  pluck pickup  edge     noise  Hz     second      level
  ELECTRIC,  7.5, 0.3,  8,     1,    0.15, 0.09,   0.0003,  0.05,  5000,  0.3,  3,    0.3, // clean guitar
  ELECTRIC,  7.5, 0.3,  8,     0.5,  0.19, 0.23,   0.0007,  0.016, 5000,  0.3,  3,    0.24, // jazz guitar
  ELECTRIC,  0.6, 0.3,  0.7,   0.15, 0.16, 0.16,   0.0004,  0.03,  5000,  0,    1,    0.48, // muted guitar
  ELECTRIC,  8,   0.3,  8,     1.8,  0.13, 0.07,   0.0003,  0.025, 5000,  0.3,  3,    0.34, // overdrive guitar
  ELECTRIC,  12,  0.3,  12,    2.8,  0.12, 0.06,   0.0003,  0.016, 5000,  0.3,  2,    0.42, // distortion guitar
  ELECTRIC,  7,   0.3,  8,     1,    0.28, 0.09,   0.0005,  0.025, 5000,  0.3,  3,    0.25, // harmonics guitar
  STEEL,     7,   0.6,  9,     1,    0.15, 0,      0.00012, 0.035, 8000,  0.3,  2,    0.3,  // steel guitar
  NYLON,     5,   0.45, 6,     1,    0.14, 0,      0.00018, 0.05,  6000,  0.35, 2.2,  0.42, // nylon guitar
  STEEL,     3,   0.5,  4,     1,    0.12, 0,      0.00015, 0.035, 8000,  0.3,  2,    0.36, // other plucked strings
  BASS,      10,  0.4,  11,    1,    0.15, 0.16,   0.0008,  0.05,  2500,  0.2,  1.4,  0.26, // finger bass
  BASS,      10,  0.4,  11,    1,    0.11, 0.15,   0.0003,  0.05,  4000,  0.2,  1.4,  0.28, // pick bass
  BASS,      7,   0.4,  8,     0.4,  0.16, 0.085,  0.0016,  0.01,  2500,  0.2,  1.4,  0.38, // fretless bass
  BASS,      10,  0.4,  11,    1.3,  0.1,  0.085,  0.00035, 0.04,  5000,  0.2,  1.4,  0.34, // slap bass
  BASS,      6,   0.4,  6,     0.4,  0.4,  0.2,    0.0006,  0,     5000,  0,    1,    0.38, // synth bass
  BASS,      3.5, 0.5,  4.5,   0.8,  0.16, 0,      0.0011,  0.06,  1500,  0.3,  2,    0.42, // upright bass
];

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
