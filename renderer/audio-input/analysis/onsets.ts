import { dbfs, SILENCE_DBFS } from "./level.ts";

/** Energies are counted in blocks of so many samples; an attack is found to within one. */
const BLOCK = 128;
/** How many blocks are compared with as many before them. */
const WINDOW = 6;
/** Nobody strikes again so soon: a second rise still belongs to the first attack. */
const REFRACTORY_SECONDS = 0.05;

/**
 * Where an attack may show, and how much must rise there. It hardly makes a ringing string louder; but bright
 * strings sound much sharper then, dark ones have more body, and a leap down to a low note brings bass.
 *
 * Each is a difference of the sound, whose order says how much more the high tones weigh, without those above `hz`.
 */
const SIGNS = [
  { order: 2, hz: 6000, rise: 1.4 },
  { order: 1, hz: 1000, rise: 1.4 },
  { order: 0, hz: 300, rise: 1.6 },
] as const;

/**
 * When notes begin in a frame, given when the last one began: seconds, ascending. Frames may overlap; an attack
 * that was found in the frame before is not found again.
 */
export function detectOnsets(
  frame: Float32Array,
  sampleRate: number,
  frameStart: number,
  lastOnsetAt: number,
): readonly number[] {
  const loudness = blockEnergies(frame, 0, 1);
  const signs = SIGNS.map(({ order, hz, rise }) => ({
    energies: blockEnergies(frame, order, 1 - Math.exp((-2 * Math.PI * hz) / sampleRate)),
    // Energies go with the square of the level.
    rise: rise ** 2,
    // Bass is a part of the loudness: where it is silent, only noise can have risen.
    isPartOfLoudness: order === 0,
  }));
  const onsets: number[] = [];
  for (let end = 2 * WINDOW; end <= loudness.length; end += 1) {
    const now = end - WINDOW;
    if (isSilent(energyFrom(loudness, now))) continue;
    const hasBegun = signs.some(({ energies, rise, isPartOfLoudness }) => {
      const energy = energyFrom(energies, now);
      return energy > energyFrom(energies, now - WINDOW) * rise && !(isPartOfLoudness && isSilent(energy));
    });
    const time = frameStart + (end * BLOCK) / sampleRate;
    if (hasBegun && time - (onsets.at(-1) ?? lastOnsetAt) >= REFRACTORY_SECONDS) onsets.push(time);
  }
  return onsets;
}

const isSilent = (energy: number): boolean => dbfs(Math.sqrt(energy / (WINDOW * BLOCK))) < SILENCE_DBFS;

/** Of the window that starts with the block. */
function energyFrom(energies: Float64Array, first: number): number {
  let sum = 0;
  for (let block = first; block < first + WINDOW; block += 1) sum += energies[block]!;
  return sum;
}

/** The energy of each block, after two low-passes that let through `share` of every change, and a difference. */
function blockEnergies(frame: Float32Array, order: 0 | 1 | 2, share: number): Float64Array {
  const energies = new Float64Array(Math.floor(frame.length / BLOCK));
  const [minusOne, minusTwo] = (
    [
      [0, 0],
      [-1, 0],
      [-2, 1],
    ] as const
  )[order];
  let once = 0;
  let smooth = 0;
  let before = 0;
  let beforeThat = 0;
  for (let index = 0; index < energies.length * BLOCK; index += 1) {
    once += share * (frame[index]! - once);
    smooth += share * (once - smooth);
    const difference = smooth + minusOne * before + minusTwo * beforeThat;
    beforeThat = before;
    before = smooth;
    energies[Math.floor(index / BLOCK)]! += difference * difference;
  }
  return energies;
}
