import { rowCount, rowOf } from "../table";

/** One string of an instrument, as it rings open. */
export class OpenString {
  readonly instrument: f64;
  readonly frequency: f64;
  /** How far stiffness moves the partials: partial n lies at n·√(1 + inharmonicity·n²). */
  readonly inharmonicity: f64;
  /** How long the partials at 4 kHz take to fall by 60 dB, and up to where the losses grow with pitch. */
  readonly highT60: f64;
  readonly cornerHz: f64;
}

export const ELECTRIC: f64 = 0;
export const STEEL: f64 = 1;
export const NYLON: f64 = 2;
export const BASS: f64 = 3;

const STRINGS: StaticArray<f64> = [
  // of      Hz      stiffness high T60 corner
  ELECTRIC,  82.41,  13e-5,    0.85,    1000,
  ELECTRIC,  110,    7e-5,     0.85,    1000,
  ELECTRIC,  146.83, 6e-5,     0.85,    1100,
  ELECTRIC,  196,    11e-5,    0.7,     2000,
  ELECTRIC,  246.94, 4e-5,     0.8,     2500,
  ELECTRIC,  329.63, 1.3e-5,   0.9,     3000,
  STEEL,     82.41,  3e-5,     0.35,    6000,
  STEEL,     110,    1e-5,     0.4,     6000,
  STEEL,     146.83, 2e-5,     0.5,     6000,
  STEEL,     196,    15e-5,    0.55,    6000,
  STEEL,     246.94, 11e-5,    0.7,     6000,
  STEEL,     329.63, 2e-5,     0.85,    6000,
  NYLON,     82.41,  1.9e-5,   0.3,     3500,
  NYLON,     110,    1.3e-5,   0.34,    3500,
  NYLON,     146.83, 1.7e-5,   0.44,    3500,
  NYLON,     196,    12e-5,    0.6,     3500,
  NYLON,     246.94, 7e-5,     0.7,     3500,
  NYLON,     329.63, 4.3e-5,   0.8,     3500,
  BASS,      41.2,   20e-5,    0.5,     3000,
  BASS,      55,     12e-5,    0.6,     3000,
  BASS,      73.42,  11e-5,    0.7,     3000,
  BASS,      98,     7e-5,     0.8,     3000,
];

/** How far from the bridge each instrument is plucked at most, as a share of the string that sounds. */
const REACHES: StaticArray<f64> = [0.45, 0.2, 0.2, 0.27];

/**
 * High on the neck the hand follows the fingers: near the middle of the string, it would pluck a hollow sound without
 * its octave.
 */
export function reachOn(instrument: f64): f64 {
  return REACHES[<i32>instrument];
}

/** The string that a player would take: the highest that can be stopped at this pitch, else the lowest. */
export function stringFor(instrument: f64, frequency: f64): OpenString {
  let index = rowCount<OpenString>(STRINGS) - 1;
  while (rowOf<OpenString>(STRINGS, index).instrument != instrument) index--;
  while (
    index > 0 &&
    rowOf<OpenString>(STRINGS, index - 1).instrument == instrument &&
    rowOf<OpenString>(STRINGS, index).frequency > 1.01 * frequency
  )
    index--;
  return rowOf<OpenString>(STRINGS, index);
}
