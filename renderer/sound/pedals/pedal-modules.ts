import type { PedalSlotModel } from "@quavrelle/model";
import { amplifiers } from "./ampsim.ts";
import { cabinet } from "./cabinet.ts";
import { chorus } from "./chorus.ts";
import { compressor } from "./compressor.ts";
import { delay } from "./delay.ts";
import { distortion, fuzz, overdrive, transparentOverdrive, yellowDistortion } from "./drives.ts";
import { eq3 } from "./eq3.ts";
import { flanger } from "./flanger.ts";
import {
  PEDAL_CATEGORIES,
  type PedalCategory,
  type PedalIdentity,
  type PedalModule,
  resolveParams,
} from "./pedal-module.ts";
import { phaser } from "./phaser.ts";
import { ambientReverb, hallReverb, plateReverb, springReverb } from "./reverb.ts";
import { shimmerReverb } from "./shimmer.ts";
import { tremolo } from "./tremolo.ts";

/** Pedals in the order in which the signal runs through them. */
export type PedalChain = readonly PedalSlotModel[];

/** A pedal of a category that this program knows. */
export interface PedalDefinition extends PedalSlotModel {
  readonly type: PedalCategory;
}

/**
 * Every model there is, by its name in songs: one that has texts and no row doesn't compile. The first of a category is
 * the one that a new pedal has.
 */
export const PEDAL_MODULES: {
  readonly [Category in PedalCategory]: Readonly<Record<PedalIdentity<Category>["model"], PedalModule>>;
} = {
  compressor: { standard: compressor },
  overdrive: { standard: overdrive, transparent: transparentOverdrive },
  distortion: { standard: distortion, yellow: yellowDistortion, fuzz },
  eq3: { standard: eq3 },
  chorus: { standard: chorus },
  modulation: { phaser, flanger, tremolo },
  delay: { standard: delay },
  reverb: {
    hall: hallReverb,
    plate: plateReverb,
    spring: springReverb,
    ambient: ambientReverb,
    shimmer: shimmerReverb,
  },
  ampsim: amplifiers,
  cabinet: { standard: cabinet },
};

/** Whether pedals of the category make two different sides of a sound that comes from the middle. */
export const isWide = (category: string): boolean => category === "reverb" || category === "chorus";

const LATE: readonly string[] = ["compressor", "overdrive", "distortion", "ampsim"] satisfies PedalCategory[];

/** Whether pedals of the category pass on what they get a few milliseconds later. */
export const isLate = (category: string): boolean => LATE.includes(category);

/** A new pedal with its knobs at their defaults, switched on. */
export function createPedalDefinition(
  category: PedalCategory,
  options: { readonly model?: string; readonly id?: string } = {},
): PedalDefinition {
  const module =
    options.model === undefined ? defaultModelOf(category) : getPedalModule(category, options.model);
  return {
    id: options.id ?? crypto.randomUUID(),
    type: category,
    model: module.model,
    bypass: false,
    params: defaultParamsOf(module),
  };
}

/** How many seconds later the chain still sounds different for what it has heard. Its pedals fade side by side. */
export const memoryOf = (chain: PedalChain): number =>
  chain
    .filter(({ bypass }) => !bypass)
    .map(({ type, model, params }) => getPedalModule(type, model).memoryFor(params))
    .reduce((longest, memory) => Math.max(longest, memory) + Math.min(longest, memory) / 4, 0);

export const defaultParamsOf = ({ paramSpec }: PedalModule): Readonly<Record<string, number>> =>
  resolveParams(paramSpec, {});

export function getPedalModule(category: string, model: string): PedalModule {
  const module = findPedalModel(category, model);
  if (!module) throw new Error(`Unknown pedal model: ${category}/${model}`);
  return module;
}

export const findPedalModel = (category: string, model: unknown): PedalModule | null =>
  modelsOf(category).find((module) => module.model === model) ?? null;

export const defaultModelOf = (category: string): PedalModule => modelsOf(category)[0]!;

/** Throws for a text that is no category, as do the lookups below. */
export function modelsOf(category: string): readonly PedalModule[] {
  if (!isPedalType(category)) throw new Error(`Unknown pedal category: ${category}`);
  return Object.values(PEDAL_MODULES[category]);
}

export const isPedalType = (value: unknown): value is PedalCategory =>
  PEDAL_CATEGORIES.includes(value as PedalCategory);
