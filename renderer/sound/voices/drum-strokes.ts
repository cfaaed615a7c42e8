import { clamp } from "@quavrelle/model";
import { createRoundRobinCounter, ROUND_ROBIN_TAKES } from "./voice-source.ts";

const VELOCITY_LAYERS = [0.25, 0.5, 0.75, 1];

/** One hit: how the kernel is to render it, and how loud that is played. */
export interface DrumStroke {
  readonly drum: number;
  readonly velocity: number;
  readonly seed: number;
  readonly gain: number;
  readonly pan: number;
}

/**
 * Gives how each hit is to sound; null for what is no drum. A drum struck harder sounds different, not only louder, and
 * never the same twice in a row.
 */
export function createDrumStrokes(): (drum: number, velocity: number) => DrumStroke | null {
  const nextTake = createRoundRobinCounter();
  return (drum, velocity) => {
    if (!Number.isFinite(drum)) return null;
    const loudness = Number.isFinite(velocity) ? clamp(velocity, 0, 1) : 0;
    const layer = VELOCITY_LAYERS.find((level) => level >= loudness) ?? 1;
    const seed = drum * ROUND_ROBIN_TAKES + nextTake(String(drum)) + 1;
    return { drum, velocity: layer, seed, gain: loudness / layer, pan: placeOf(drum) };
  };
}

/** Where the pieces of a kit stand as the audience sees them, from -1 (left) to 1. All others are in the middle. */
const PLACES: readonly (readonly [pan: number, ...drums: number[]])[] = [
  [-0.6, 52, 57],
  [-0.45, 41, 51, 53, 59],
  [-0.35, 43, 64],
  [-0.2, 45, 56, 62, 63],
  [0.2, 48, 55],
  [0.3, 50, 54, 60, 61],
  [0.4, 42, 44, 46, 69, 70, 82],
  [0.5, 49],
];

const placeOf = (drum: number): number => PLACES.find(([, ...drums]) => drums.includes(drum))?.[0] ?? 0;

/** Closed, pedal and open: one pair of hi-hats, so each ends the one before. */
export const HI_HATS = [42, 44, 46];

export const CHOKE_TIME_CONSTANT = 0.008;

export const CHOKE_TAIL_SECONDS = 0.05;
