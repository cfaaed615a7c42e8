/** How an instrument without plucked strings sounds: partials, then a filter and a level that move. */
export interface InstrumentRecipe {
  readonly family: InstrumentFamily;
  readonly partials: readonly Partial[];
  /** A low-pass that starts at `attackRatio` times its frequency and settles at `decayRatio` times it. */
  readonly filter: {
    readonly frequency: number;
    /** Hz added for each Hz of the note. */
    readonly keyTracking: number;
    readonly q: number;
    readonly attackRatio: number;
    readonly attackSeconds: number;
    readonly decayRatio: number;
    readonly decayTimeConstant: number;
  };
  readonly amplitude: {
    readonly attackSeconds: number;
    readonly decayTimeConstant: number;
    /** How much sooner high notes decay: 1 halves the time with each octave above middle C. */
    readonly decayTracking?: number;
    readonly sustainRatio: number;
    readonly releaseTimeConstant: number;
  };
  readonly vibrato?: { readonly rateHz: number; readonly depthCents: number; readonly onsetSeconds: number };
  /** What lies below hardly leaves the instrument: its soundboard is too small for it. */
  readonly lowestHz?: number;
  /** The level at full velocity. */
  readonly outputGain: number;
}

interface Partial {
  /** Multiple of the note's frequency. */
  readonly ratio: number;
  /** Against the other partials. */
  readonly gain: number;
  /** The shape of its wave, or how strong each of its harmonics is, the first one first. */
  readonly type: "sine" | "triangle" | "sawtooth" | "square" | readonly number[];
  readonly detuneCents?: number;
}

/** Null for plucked strings: they have a synthesis of their own. */
export const recipeOfProgram = (program: number): InstrumentRecipe | null => {
  const family = familyOfProgram(program);
  return INSTRUMENT_RECIPES.find((recipe) => recipe.family === family) ?? null;
};

/** Whether a note sounds for as long as it is held, as that of an organ. Those that are struck fade by themselves. */
export const isHeld = ({ amplitude }: InstrumentRecipe): boolean => amplitude.sustainRatio > 0;

/** The partials' gains, scaled so that together they reach 1. */
export function normalizedPartialGains({ partials }: InstrumentRecipe): readonly number[] {
  const sum = partials.reduce((total, { gain }) => total + Math.abs(gain), 0);
  return partials.map(({ gain }) => (sum > 0 ? gain / sum : 0));
}

/** The kinds of instruments that General MIDI programs belong to. Plucked strings have no recipe. */
type InstrumentFamily =
  | "struckString"
  | "mallet"
  | "organ"
  | "pluckedString"
  | "bowedString"
  | "brass"
  | "reed"
  | "pipe"
  | "synthLead"
  | "synthPad";

/** Each family with the last program of its range; a range begins where the one before ends. */
const RANGES: readonly (readonly [lastProgram: number, family: InstrumentFamily])[] = [
  [7, "struckString"],
  [15, "mallet"],
  [23, "organ"],
  [39, "pluckedString"],
  [45, "bowedString"],
  [46, "pluckedString"],
  [47, "mallet"],
  [55, "bowedString"],
  [63, "brass"],
  [71, "reed"],
  [79, "pipe"],
  [87, "synthLead"],
  [103, "synthPad"],
  [108, "pluckedString"],
  [109, "pipe"],
  [110, "bowedString"],
  [111, "reed"],
  [119, "mallet"],
];

/** Sound effects, and what is no program, count as plucked strings. */
export function familyOfProgram(program: number): InstrumentFamily {
  const whole = Math.trunc(program);
  return (whole >= 0 && RANGES.find(([last]) => whole <= last)?.[1]) || "pluckedString";
}

const INSTRUMENT_RECIPES: readonly InstrumentRecipe[] = [
  {
    family: "struckString",
    partials: [
      { ratio: 1, gain: 0.6, type: "sawtooth", detuneCents: 0.8 },
      { ratio: 1, gain: 0.5, type: "sawtooth", detuneCents: -0.9 },
      { ratio: 2.003, gain: 0.12, type: "sine" },
      { ratio: 4.02, gain: 0.06, type: "sine" },
    ],
    filter: {
      frequency: 9500,
      keyTracking: 1,
      q: -2,
      attackRatio: 1,
      attackSeconds: 0.002,
      decayRatio: 0.18,
      decayTimeConstant: 0.5,
    },
    amplitude: {
      attackSeconds: 0.002,
      decayTimeConstant: 0.9,
      decayTracking: 0.5,
      sustainRatio: 0,
      releaseTimeConstant: 0.07,
    },
    lowestHz: 75,
    outputGain: 0.52,
  },
  {
    family: "mallet",
    partials: [
      { ratio: 1, gain: 1, type: "sine" },
      { ratio: 4, gain: 0.42, type: "sine" },
      { ratio: 9.2, gain: 0.16, type: "sine" },
    ],
    filter: {
      frequency: 2600,
      keyTracking: 8,
      q: 0.6,
      attackRatio: 2.2,
      attackSeconds: 0.002,
      decayRatio: 0.35,
      decayTimeConstant: 0.35,
    },
    amplitude: { attackSeconds: 0.002, decayTimeConstant: 0.5, sustainRatio: 0, releaseTimeConstant: 0.06 },
    outputGain: 0.42,
  },
  {
    family: "organ",
    partials: [
      { ratio: 1, gain: 1, type: "sine" },
      { ratio: 2, gain: 0.6, type: "sine" },
      { ratio: 3, gain: 0.34, type: "sine" },
      { ratio: 4, gain: 0.2, type: "sine" },
    ],
    filter: {
      frequency: 3200,
      keyTracking: 3,
      q: 0.5,
      attackRatio: 1,
      attackSeconds: 0.008,
      decayRatio: 1,
      decayTimeConstant: 0.1,
    },
    amplitude: { attackSeconds: 0.012, decayTimeConstant: 0.05, sustainRatio: 1, releaseTimeConstant: 0.03 },
    outputGain: 0.36,
  },
  {
    family: "bowedString",
    partials: [
      { ratio: 1, gain: 1, type: "sawtooth" },
      { ratio: 1, gain: 0.55, type: "sawtooth", detuneCents: 7 },
      { ratio: 2, gain: 0.18, type: "sawtooth", detuneCents: -5 },
    ],
    filter: {
      frequency: 1500,
      keyTracking: 4,
      q: 0.9,
      attackRatio: 0.45,
      attackSeconds: 0.12,
      decayRatio: 0.95,
      decayTimeConstant: 0.4,
    },
    amplitude: { attackSeconds: 0.09, decayTimeConstant: 0.4, sustainRatio: 0.85, releaseTimeConstant: 0.18 },
    vibrato: { rateHz: 5.2, depthCents: 12, onsetSeconds: 0.35 },
    outputGain: 0.45,
  },
  {
    family: "brass",
    partials: [
      {
        ratio: 1,
        gain: 1,
        type: [0.55, 0.8, 0.75, 0.6, 0.46, 0.36, 0.28, 0.22, 0.17, 0.13, 0.1, 0.08, 0.06, 0.05, 0.04, 0.03],
      },
    ],
    filter: {
      frequency: 1700,
      keyTracking: 3.5,
      q: 3,
      attackRatio: 0.3,
      attackSeconds: 0.07,
      decayRatio: 0.9,
      decayTimeConstant: 0.35,
    },
    amplitude: {
      attackSeconds: 0.045,
      decayTimeConstant: 0.3,
      sustainRatio: 0.85,
      releaseTimeConstant: 0.05,
    },
    vibrato: { rateHz: 5.5, depthCents: 8, onsetSeconds: 0.4 },
    outputGain: 0.33,
  },
  {
    family: "reed",
    partials: [
      {
        ratio: 1,
        gain: 1,
        type: [0.75, 0.8, 0.6, 0.42, 0.4, 0.28, 0.22, 0.16, 0.12, 0.09, 0.07, 0.05, 0.04, 0.03, 0.03, 0.02],
      },
    ],
    filter: {
      frequency: 2000,
      keyTracking: 2.5,
      q: 3,
      attackRatio: 0.5,
      attackSeconds: 0.05,
      decayRatio: 0.9,
      decayTimeConstant: 0.3,
    },
    amplitude: { attackSeconds: 0.03, decayTimeConstant: 0.3, sustainRatio: 0.85, releaseTimeConstant: 0.05 },
    vibrato: { rateHz: 5.5, depthCents: 10, onsetSeconds: 0.3 },
    outputGain: 0.31,
  },
  {
    family: "pipe",
    partials: [{ ratio: 1, gain: 1, type: [1, 0.6, 0.16, 0.06, 0.03, 0.02] }],
    filter: {
      frequency: 2400,
      keyTracking: 3,
      q: 0.6,
      attackRatio: 0.5,
      attackSeconds: 0.08,
      decayRatio: 1,
      decayTimeConstant: 0.3,
    },
    amplitude: { attackSeconds: 0.06, decayTimeConstant: 0.3, sustainRatio: 0.9, releaseTimeConstant: 0.05 },
    vibrato: { rateHz: 5, depthCents: 14, onsetSeconds: 0.4 },
    outputGain: 0.27,
  },
  {
    family: "synthLead",
    partials: [
      { ratio: 1, gain: 1, type: "sawtooth" },
      { ratio: 1, gain: 0.7, type: "sawtooth", detuneCents: -11 },
      { ratio: 2, gain: 0.22, type: "square" },
    ],
    filter: {
      frequency: 1600,
      keyTracking: 5,
      q: 1.6,
      attackRatio: 0.6,
      attackSeconds: 0.02,
      decayRatio: 0.7,
      decayTimeConstant: 0.4,
    },
    amplitude: { attackSeconds: 0.008, decayTimeConstant: 0.35, sustainRatio: 0.7, releaseTimeConstant: 0.1 },
    outputGain: 0.5,
  },
  {
    family: "synthPad",
    partials: [
      { ratio: 1, gain: 1, type: "sawtooth" },
      { ratio: 1, gain: 0.8, type: "sawtooth", detuneCents: 14 },
      { ratio: 2, gain: 0.3, type: "triangle", detuneCents: -9 },
    ],
    filter: {
      frequency: 900,
      keyTracking: 3,
      q: 0.8,
      attackRatio: 0.35,
      attackSeconds: 0.5,
      decayRatio: 0.9,
      decayTimeConstant: 0.8,
    },
    amplitude: { attackSeconds: 0.45, decayTimeConstant: 0.8, sustainRatio: 0.9, releaseTimeConstant: 0.5 },
    outputGain: 0.5,
  },
];
