import { clamp } from "@quavrelle/model";
import type { NoteArticulation } from "../../contracts/index.ts";
import type { PluckOverrides, PluckVariant } from "../kernel/index.ts";
import { clampMidiKey } from "./pitch.ts";

/** How often a note is rendered differently before the first take comes again. */
export const ROUND_ROBIN_TAKES = 3;

/** Each key has seeds of its own, so that a repeated note never sounds the same twice in a row. */
export const roundRobinSeed = (key: number, take: number): number =>
  clampMidiKey(key) * ROUND_ROBIN_TAKES + take;

/** Gives the takes of each name in turn: 0, 1, 2 and 0 again. */
export function createRoundRobinCounter(): (name: string) => number {
  const next = new Map<string, number>();
  return (name) => {
    const take = next.get(name) ?? 0;
    next.set(name, (take + 1) % ROUND_ROBIN_TAKES);
    return take;
  };
}

/** The most telling flag first: a dead note stays dead, however else it is played. */
const VARIANTS = ["dead", "harmonic", "palmMute", "slap", "pop", "tap"] as const satisfies PluckVariant[];

export const variantOf = (articulation: NoteArticulation = {}): PluckVariant =>
  VARIANTS.find((variant) => articulation[variant]) ?? "standard";

const RELEASE_SECONDS = 0.04;
export const STACCATO_RELEASE_SECONDS = 0.012;

/** The time constant with which a plucked note fades once it is let go. */
export const releaseTimeConstantOf = (articulation: NoteArticulation | undefined): number =>
  articulation?.staccato ? STACCATO_RELEASE_SECONDS : RELEASE_SECONDS;

/** A soft pluck is a dull one: 1800 Hz at velocity 0, 9000 Hz at 1. */
export const velocityToneCutoffHz = (velocity: number): number => 1800 * 5 ** clamp(velocity, 0, 1);

const MAKEUP_FROM_HZ = 330;
const MAKEUP_DB_PER_OCTAVE = 3;
const MAX_MAKEUP_DB = 6;

/** Thin high strings are lifted, so that a melody stays in front of its chords. */
export function pitchMakeupGain(frequency: number): number {
  if (!(frequency > MAKEUP_FROM_HZ) || !Number.isFinite(frequency)) return 1;
  const decibels = MAKEUP_DB_PER_OCTAVE * Math.log2(frequency / MAKEUP_FROM_HZ);
  return 10 ** (Math.min(MAX_MAKEUP_DB, decibels) / 20);
}

const OVERRIDES = [
  "t60Seconds",
  "brightness",
  "pluckPosition",
  "pickupPosition",
  "excitationShape",
  "pluckNoise",
] as const satisfies (keyof PluckOverrides)[];

/** Names the overrides, so that plucks rendered with the same ones are found again. */
export const overrideKey = (overrides: PluckOverrides | undefined): string =>
  overrides ? OVERRIDES.map((name) => overrides[name] ?? "-").join("/") : "-";
