/*
 * Keeps the built-in sounds as one table of short pedal rows and serves it in two forms. One is
 * finished presets, each with a chain from buildChain and the voice "workletKarplus". The other is
 * the raw rows of a single preset, from which sound-defaults.ts builds chains of its own. The type
 * of the allowed names is taken from the table itself, so a new entry needs no second list.
 */
import type { MessageKey } from "@quavrelle/i18n";
import type { UserPreset } from "../../contracts/index.ts";
import { buildChain, type PedalRow } from "./build-chain.ts";

/**
 * Fits wherever a UserPreset is expected, so matchPreset can search these and hand back the match
 * with its nameKey.
 */
export interface FactoryPreset extends UserPreset {
  /** Its shown name; `name` tells it from other presets in every language. */
  readonly nameKey: MessageKey;
}

/**
 * A table entry as it is written by hand. It has neither voiceType nor chain, since
 * createFactoryPresets adds both.
 */
interface PresetRow {
  /**
   * Must be unique in the table: presetRows stops at the first entry with the name and would never
   * reach a second.
   */
  readonly name: string;
  readonly nameKey: MessageKey;
  /**
   * The order counts: isSameChain compares position by position, so the same pedals in another
   * order are no match.
   */
  readonly pedals: readonly PedalRow[];
}

/**
 * The const assertion keeps each name as a literal type, and satisfies checks the shape without
 * widening it. With a plain PresetRow annotation, FactoryPresetName would be just string. The rows
 * of Clean, Crunch and Lead also feed the sound defaults, so a knob changed there changes those
 * guitar sounds too.
 */
const PRESETS = [
  {
    name: "Clean",
    nameKey: "pedal.preset.clean",
    pedals: [
      ["compressor", { threshold: -28, ratio: 3, makeup: 4 }],
      ["overdrive", "bypassed"],
      ["ampsim", { gain: 2.5, treble: 2, presence: 4, master: 0.8 }],
      ["cabinet", { irId: 2 }],
      ["delay", "bypassed"],
      ["reverb", { size: 1.6, damp: 0.5, mix: 0.22 }],
    ],
  },
  {
    name: "Crunch",
    nameKey: "pedal.preset.crunch",
    pedals: [
      ["compressor", { threshold: -24, ratio: 4, makeup: 5 }],
      ["overdrive", { drive: 8, tone: 3600, level: 0.7 }],
      ["ampsim", { gain: 6, mid: 2, treble: 1, presence: 4, master: 0.7 }],
      ["cabinet", { irId: 1 }],
      ["delay", "bypassed"],
      ["reverb", { size: 1.2, damp: 0.55, mix: 0.15 }],
    ],
  },
  {
    name: "Lead",
    nameKey: "pedal.preset.lead",
    pedals: [
      ["compressor", { threshold: -26, ratio: 5, makeup: 6 }],
      ["overdrive", { drive: 14, tone: 3000, level: 0.75 }],
      ["ampsim", { gain: 12, mid: 3, treble: 2, presence: 5, master: 0.65 }],
      ["cabinet", { irId: 0 }],
      ["delay", { time: 380, feedback: 0.32, mix: 0.22 }],
      ["reverb", { size: 2.2, damp: 0.5, mix: 0.18 }],
    ],
  },
  {
    name: "Sparkle Clean",
    nameKey: "pedal.preset.sparkleClean",
    pedals: [
      ["compressor", { threshold: -26, ratio: 3, makeup: 4 }],
      ["ampsim/us", { gain: 3, bass: 1, treble: 2, presence: 4, master: 0.8 }],
      ["cabinet", { irId: 2 }],
      ["chorus", { rate: 0.8, depth: 3, mix: 0.3 }],
      ["reverb/plate", { size: 1.4, damp: 0.35, mix: 0.2 }],
    ],
  },
  {
    name: "Blues Drive",
    nameKey: "pedal.preset.bluesDrive",
    pedals: [
      ["compressor", { threshold: -24, ratio: 3, makeup: 3 }],
      ["overdrive/transparent", { drive: 5, tone: 3400, level: 0.8 }],
      ["ampsim/brit", { gain: 5, mid: 3, treble: 1, presence: 4, master: 0.72 }],
      ["cabinet", { irId: 1 }],
      ["reverb/spring", { size: 1.3, damp: 0.4, mix: 0.16 }],
    ],
  },
  {
    name: "Fuzz Rock",
    nameKey: "pedal.preset.fuzzRock",
    pedals: [
      ["distortion/fuzz", { fuzz: 16, level: 0.6 }],
      ["ampsim/brit", { gain: 4, mid: 2, treble: 1, presence: 4, master: 0.7 }],
      ["cabinet", { irId: 0 }],
      ["delay", { time: 260, feedback: 0.25, tone: 3500, mix: 0.18 }],
      ["reverb", { size: 1.6, damp: 0.5, mix: 0.14 }],
    ],
  },
  {
    name: "Modern Metal",
    nameKey: "pedal.preset.modernMetal",
    pedals: [
      ["compressor", { threshold: -24, ratio: 4, makeup: 4 }],
      ["overdrive", { drive: 4, tone: 4200, level: 0.7 }],
      ["ampsim/higain", { gain: 14, bass: 1, mid: -2, treble: 2, presence: 5, master: 0.62 }],
      ["cabinet", { irId: 0 }],
      ["reverb", { size: 1.4, damp: 0.55, mix: 0.08 }],
    ],
  },
  {
    name: "Shimmer Ambient",
    nameKey: "pedal.preset.shimmerAmbient",
    pedals: [
      ["compressor", { threshold: -28, ratio: 3, makeup: 4 }],
      ["ampsim/us", { gain: 3, treble: 2, presence: 4, master: 0.78 }],
      ["cabinet", { irId: 2 }],
      ["delay", { time: 480, feedback: 0.42, tone: 3200, mix: 0.28 }],
      ["reverb/shimmer", { size: 2.6, shimmer: 0.55, mix: 0.32 }],
    ],
  },
] as const satisfies readonly PresetRow[];

/**
 * Lets presetRows assert that its search finds something: a name that is not in the table, such as
 * "Leed", does not compile.
 */
export type FactoryPresetName = (typeof PRESETS)[number]["name"];

/** The presets that come with the program. Every call gives their pedals new ids. */
export const createFactoryPresets = (): readonly FactoryPreset[] =>
  PRESETS.map(({ name, nameKey, pedals }) => ({
    name,
    nameKey,
    voiceType: "workletKarplus",
    chain: buildChain(pedals),
  }));

/** The pedals of one preset, with new ids. */
export const presetRows = (name: FactoryPresetName): readonly PedalRow[] =>
  PRESETS.find((preset) => preset.name === name)!.pedals;
