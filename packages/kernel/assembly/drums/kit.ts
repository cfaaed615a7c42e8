import { rowCount, rowOf } from "../table";

/** One drum or cymbal: what its parts share. */
export class Drum {
  /** How much higher the skin starts, as a share of its pitch, and how fast it comes down. */
  readonly sweep: f64;
  readonly sweepSeconds: f64;
  /** How loud the room is beside the drum. */
  readonly room: f64;
  /** How hard a hit is driven into the tape: it makes the drum louder at an equal peak. */
  readonly drive: f64;
  /** How loud the beginning of a full hit is, before the tape. */
  readonly level: f64;
  readonly seconds: f64;
}

/** A mode of a skin, a shell or a bar. */
export class Tone {
  readonly drum: f64;
  readonly hz: f64;
  readonly decibels: f64;
  readonly t60: f64;
}

/** Air, wires or a stick. */
export class Noise {
  readonly drum: f64;
  readonly lowHz: f64;
  readonly highHz: f64;
  readonly decibels: f64;
  readonly t60: f64;
  readonly start: f64;
  /** A soft hit loses so much more of it than of the rest: an exponent of the force. */
  readonly softness: f64;
}

/** Sheet metal that a stick sets ringing. */
export class Metal {
  readonly drum: f64;
  readonly decibels: f64;
  readonly shortest: f64;
  readonly longest: f64;
  readonly t60: f64;
  readonly highT60: f64;
  readonly lowHz: f64;
  readonly highHz: f64;
  /** How long the stick feeds it. */
  readonly burst: f64;
}

const KICK: f64 = 0;
const SNARE: f64 = 1;
const TOM: f64 = 2;
const CLOSED_HAT: f64 = 3;
const PEDAL_HAT: f64 = 4;
const OPEN_HAT: f64 = 5;
const RIDE: f64 = 6;
const RIDE_BELL: f64 = 7;
const CRASH: f64 = 8;
const SPLASH: f64 = 9;
const SIDE_STICK: f64 = 10;
const CLAP: f64 = 11;
const WOOD: f64 = 12;
const COWBELL: f64 = 13;
const CONGA: f64 = 14;
const TIMBALE: f64 = 15;
const AGOGO: f64 = 16;
const TRIANGLE: f64 = 17;
const MUTED_TRIANGLE: f64 = 18;
const TAMBOURINE: f64 = 19;
const SHAKER: f64 = 20;
const CLICK: f64 = 21;

const DRUMS: StaticArray<f64> = [
  // sweep       room   drive level  seconds
  0.9,  0.014,   0.06,  0.83, 0.8,   0.9, // kick
  0.1,  0.01,    0.08,  0.4,  0.394, 0.6, // snare
  0.28, 0.035,   0.08,  0.8,  0.77,  1.2, // tom
  0,    1,       0,     0,    0.07,  0.9, // closed hat
  0,    1,       0,     0,    0.037, 0.3, // pedal hat
  0,    1,       0,     0,    0.107, 1.6, // open hat
  0,    1,       0,     0,    0.068, 2.5, // ride
  0,    1,       0,     0,    0.116, 2.5, // ride bell
  0,    1,       0,     0,    0.179, 2.4, // crash
  0,    1,       0,     0,    0.153, 1.2, // splash
  0,    1,       0.08,  0.22, 0.144, 0.35, // side stick
  0,    1,       0.08,  0.37, 0.286, 0.5, // clap
  0,    1,       0.08,  0,    0.11,  0.3, // wood
  0,    1,       0.06,  0.55, 0.305, 0.5, // cowbell
  0.08, 0.02,    0.08,  0.49, 0.38,  0.6, // conga
  0.04, 0.02,    0.08,  0.42, 0.322, 0.7, // timbale
  0,    1,       0.06,  0,    0.182, 0.6, // agogo
  0,    1,       0,     0,    0.123, 2.4, // triangle
  0,    1,       0,     0,    0.077, 0.3, // muted triangle
  0,    1,       0.05,  0,    0.075, 0.4, // tambourine
  0,    1,       0.05,  0,    0.044, 0.2, // shaker
  0,    1,       0,     0,    0.137, 0.08, // click
];

export const TONES: StaticArray<f64> = [
  // drum   Hz    dB    T60
  KICK,     50,   0,    0.2,
  KICK,     48,   -13,  0.9,
  KICK,     100,  -15,  0.8,
  KICK,     120,  -4,   0.15,
  SNARE,    200,  0,    0.13,
  SNARE,    348,  -4,   0.18,
  SNARE,    480,  -10,  0.2,
  SNARE,    617,  -13,  0.2,
  SNARE,    795,  -14,  0.25,
  TOM,      100,  0,    0.35,
  TOM,      100,  -10,  1.1,
  TOM,      198,  -14,  0.4,
  TOM,      275,  -18,  0.3,
  TOM,      362,  -15,  0.4,
  RIDE,     273,  -26,  4,
  RIDE,     341,  -26,  4,
  RIDE,     661,  -28,  3,
  RIDE,     2440, -30,  1.5,
  RIDE,     3489, -30,  1.2,
  RIDE_BELL, 661, -12,  1.5,
  RIDE_BELL, 1210, -10, 1.4,
  RIDE_BELL, 2440, -12, 1.5,
  RIDE_BELL, 3489, -14, 1.2,
  SIDE_STICK, 347, -2,  0.1,
  SIDE_STICK, 447, 0,   0.1,
  SIDE_STICK, 480, -3,  0.1,
  SIDE_STICK, 1795, -6, 0.05,
  WOOD,     100,  0,    0.09,
  WOOD,     262,  -10,  0.05,
  COWBELL,  540,  0,    0.3,
  COWBELL,  800,  -1,   0.3,
  COWBELL,  2140, -14,  0.12,
  CONGA,    100,  0,    0.35,
  CONGA,    159,  -12,  0.2,
  CONGA,    214,  -14,  0.15,
  CONGA,    265,  -18,  0.1,
  TIMBALE,  100,  0,    0.4,
  TIMBALE,  159,  -5,   0.35,
  TIMBALE,  214,  -7,   0.3,
  TIMBALE,  265,  -9,   0.3,
  AGOGO,    100,  0,    0.4,
  AGOGO,    260,  -7,   0.25,
  TRIANGLE, 4520, 0,    2.4,
  TRIANGLE, 5940, -3,   2,
  TRIANGLE, 8350, -6,   1.6,
  MUTED_TRIANGLE, 4520, 0, 0.25,
  MUTED_TRIANGLE, 5940, -3, 0.2,
  MUTED_TRIANGLE, 8350, -6, 0.15,
  CLICK,    100,  0,    0.05,
];

export const NOISES: StaticArray<f64> = [
  // drum   low   high   dB   T60    start  softness
  KICK,     1500, 5000,  -12, 0.05,  0,     1,
  KICK,     700,  2500,  -14, 0.1,   0,     1,
  SNARE,    700,  3500,  -11, 0.27,  0.004, 0,
  SNARE,    3000, 9000,  -13, 0.18,  0.003, 0,
  SNARE,    1000, 8000,  -8,  0.03,  0,     0.5,
  TOM,      2000, 8000,  -14, 0.03,  0,     1,
  TOM,      400,  1800,  -9,  0.1,   0,     0.5,
  TOM,      400,  1500,  -25, 0.6,   0.004, 0,
  RIDE,     7000, 18000, -14, 0.08,  0,     0,
  SIDE_STICK, 1000, 8000, -8, 0.04,  0,     0,
  SIDE_STICK, 700, 6000,  -20, 0.25, 0.004, 0,
  CLAP,     700,  2500,  0,   0.03,  0,     0,
  CLAP,     700,  2500,  0,   0.03,  0.011, 0,
  CLAP,     700,  2500,  0,   0.03,  0.021, 0,
  CLAP,     700,  3000,  0,   0.25,  0.03,  0,
  WOOD,     1000, 5000,  -18, 0.02,  0,     0,
  CONGA,    500,  4000,  -16, 0.03,  0,     0.5,
  TIMBALE,  1500, 8000,  -14, 0.03,  0,     0.5,
  SHAKER,   4500, 11000, 0,   0.09,  0,     0,
];

export const METALS: StaticArray<f64> = [
  // drum     dB  delays         T60   10 kHz low   high   burst
  CLOSED_HAT, 0,  0.0027, 0.021, 1,    0.9,   1000, 12000, 0.004,
  PEDAL_HAT,  0,  0.0027, 0.021, 0.14, 0.12,  1000, 10000, 0.004,
  OPEN_HAT,   0,  0.0027, 0.021, 1.7,  1.1,   1000, 12000, 0.005,
  RIDE,       0,  0.0031, 0.023, 2.8,  1,     3000, 14000, 0.003,
  RIDE_BELL,  -6, 0.0031, 0.023, 3.6,  1.5,   3000, 14000, 0.003,
  CRASH,      0,  0.0031, 0.023, 3,    1.1,   1200, 14000, 0.012,
  CRASH,      0,  0.0043, 0.029, 3.5,  2,     250,  1000,  0.012,
  SPLASH,     0,  0.0023, 0.015, 1.3,  0.8,   2500, 14000, 0.008,
  TAMBOURINE, 0,  0.0015, 0.009, 0.25, 0.25,  5000, 12000, 0.006,
];

/** Which drum a General MIDI key strikes, and how high it is tuned. */
export class Key {
  readonly key: f64;
  readonly drum: f64;
  readonly tuning: f64;
}

const KEYS: StaticArray<f64> = [
  33, CLICK, 13.2,  34, CLICK, 19.8,
  35, KICK, 0.94,  36, KICK, 1,
  37, SIDE_STICK, 1,  38, SNARE, 1,  39, CLAP, 1,  40, SNARE, 1.12,
  41, TOM, 0.78,  43, TOM, 0.9,  45, TOM, 1.04,  47, TOM, 1.18,  48, TOM, 1.32,  50, TOM, 1.5,
  42, CLOSED_HAT, 1,  44, PEDAL_HAT, 1,  46, OPEN_HAT, 1,
  49, CRASH, 1,  52, CRASH, 1,  57, CRASH, 1,  55, SPLASH, 1,
  51, RIDE, 1,  59, RIDE, 1,  53, RIDE_BELL, 1,
  54, TAMBOURINE, 1,  56, COWBELL, 1,
  60, CONGA, 4,  61, CONGA, 3,  62, CONGA, 2.7,  63, CONGA, 2.7,  64, CONGA, 2,
  65, TIMBALE, 4.3,  66, TIMBALE, 3.2,  67, AGOGO, 9.2,  68, AGOGO, 6.9,
  69, SHAKER, 1,  70, SHAKER, 1,  82, SHAKER, 1,
  75, WOOD, 24.8,  76, WOOD, 8.8,  77, WOOD, 6.2,
  83, TAMBOURINE, 1,  85, WOOD, 14,  86, TOM, 0.62,  87, TOM, 0.62,
  80, MUTED_TRIANGLE, 1,  81, TRIANGLE, 1,
];

/** A key without a drum of its own gives a wood block. */
const OTHER: f64 = 77;

export function keyOf(key: i32): Key {
  let other = rowOf<Key>(KEYS, 0);
  for (let index = 0; index < rowCount<Key>(KEYS); index++) {
    const row = rowOf<Key>(KEYS, index);
    if (row.key == key) return row;
    if (row.key == OTHER) other = row;
  }
  return other;
}

export function drumOf(key: Key): Drum {
  return rowOf<Drum>(DRUMS, <i32>key.drum);
}
