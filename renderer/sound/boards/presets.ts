/*
 * Turns tables of pedal rows into playable chains, for two uses: presets to choose from, and the
 * chain each sound starts with. Both go through buildChain, which fills in a pedal's defaults and
 * gives it an id. Presets are built anew on each call, whereas the sounds' chains are built once,
 * on first demand, and then shared. Because ids differ from build to build, matchPreset compares
 * chains without them. resolveSoundDefault puts the user's own default before the factory's.
 */
import type { MessageKey } from "@quavrelle/i18n";
import { isSameValue, type SoundId } from "@quavrelle/model";
import type { PedalCategory } from "../pedals/pedal-module.ts";
import { createPedalDefinition, type PedalChain } from "../pedals/pedal-modules.ts";
import type { SoundDefaults, UserPreset } from "./stored-pedals.ts";

/** What a sound plays through where the song has no board for it, and who chose it. */
export function resolveSoundDefault(
  defaults: SoundDefaults,
  sound: SoundId,
): { readonly chain: PedalChain; readonly source: "app" | "factory" } {
  const own = defaults[sound];
  // An empty list is truthy, so a user's default without pedals counts as "app". Only a sound with
  // no entry goes on to the factory chain.
  return own
    ? { chain: own, source: "app" }
    : { chain: factoryChainOf(sound) ?? NO_PEDALS, source: "factory" };
}

/**
 * One shared list, so that sounds without a factory chain also get the same object each time;
 * boardOfChain finds its board by that identity.
 */
const NO_PEDALS: PedalChain = [];

/**
 * Stays undefined until factoryChainOf is first called.
 */
let chains: ReadonlyMap<SoundId, PedalChain> | undefined;

/** The sound's chain as the program comes; null for sounds without strings. The same list every time. */
export function factoryChainOf(sound: SoundId): PedalChain | null {
  // Built on demand because FACTORY_CHAINS and buildChain are constants declared further down and
  // can't be read while this part of the module loads. Keeping the map also keeps the pedals' ids
  // stable between calls.
  chains ??= new Map(
    FACTORY_CHAINS.flatMap(({ sounds, pedals }) => {
      // Built once per row, outside the inner map: cleanGuitar, mutedGuitar and harmonicsGuitar
      // get the same list with the same ids.
      const chain = buildChain(pedals);
      return sounds.map((id) => [id, chain] as const);
    }),
  );
  // A sound that stands in no row, such as percussion, ends up here as null.
  return chains.get(sound) ?? null;
}

/**
 * Extends the user's kind of preset so that matchPreset takes both; being generic, it hands a
 * factory preset back with its nameKey.
 */
interface FactoryPreset extends UserPreset {
  /** Its shown name; `name` tells it from other presets in every language. */
  readonly nameKey: MessageKey;
}

/** The presets that come with the program. Every call gives their pedals new ids. */
export const createFactoryPresets = (): readonly FactoryPreset[] =>
  PRESETS.map(({ name, nameKey, pedals }) => ({
    name,
    nameKey,
    voiceType: "workletKarplus",
    chain: buildChain(pedals),
  }));

/** The first preset that the chain equals, or null. */
export const matchPreset = <Preset extends UserPreset>(
  chain: PedalChain,
  presets: readonly Preset[],
): Preset | null => presets.find((preset) => isSameChain(preset.chain, chain)) ?? null;

/** Whether both sound the same: equal pedals, knobs and switches in the same order, whatever their ids. */
const isSameChain = (a: PedalChain, b: PedalChain): boolean =>
  isSameValue(
    a.map((pedal) => ({ ...pedal, id: null })),
    b.map((pedal) => ({ ...pedal, id: null })),
  );

/**
 * One pedal of a chain: its category, followed by the model where that is not the first, and the knobs that
 * differ from the model's defaults.
 */
type PedalRow = readonly [
  pedal: PedalCategory | `${PedalCategory}/${string}`,
  knobs: Readonly<Record<string, number>> | "bypassed",
];

/** The pedals of a table, each with an id of its own. */
const buildChain = (rows: readonly PedalRow[]): PedalChain =>
  rows.map(([pedal, knobs]) => {
    // "ampsim/us" splits into "ampsim" and "us"; plain "ampsim" leaves the model undefined.
    const [type, model] = pedal.split("/") as [PedalCategory, string?];
    // Without a model the option is left out altogether, and createPedalDefinition settles which
    // one it is.
    const definition = createPedalDefinition(type, model === undefined ? {} : { model });
    // A bypassed pedal stays in the chain with its default knobs. Otherwise the row's knobs are
    // laid over the defaults: ["cabinet", { irId: 2 }] sets irId and leaves the rest.
    return knobs === "bypassed"
      ? { ...definition, bypass: true }
      : { ...definition, params: { ...definition.params, ...knobs } };
  });

/**
 * The shape that each row of PRESETS is checked against; the pedals are still rows here, without
 * ids.
 */
interface PresetRow {
  readonly name: string;
  readonly nameKey: MessageKey;
  readonly pedals: readonly PedalRow[];
}

/**
 * `as const` keeps the names as literals for FactoryPresetName, while `satisfies` checks the rows
 * without widening them. The table has to stand above FACTORY_CHAINS, which reads it through
 * presetRows while the module loads. Names must differ, since presetRows takes the first that
 * fits.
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
      ["ampsim/higain", { gain: 14, bass: 1, mid: -2, treble: 2, presence: 5, master: 0.74 }],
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
 * The union of the names in the table, so renaming a preset there makes a presetRows call with the
 * old name a type error.
 */
type FactoryPresetName = (typeof PRESETS)[number]["name"];

/**
 * A sound belongs in one row only: were it in two, the later row would win when the map is built.
 */
interface FactoryChain {
  readonly sounds: readonly SoundId[];
  readonly pedals: readonly PedalRow[];
}

/** What the strings of each sound play through in a song that says nothing else. */
const FACTORY_CHAINS: readonly FactoryChain[] = [
  { sounds: ["cleanGuitar", "mutedGuitar", "harmonicsGuitar"], pedals: presetRows("Clean") },
  { sounds: ["overdriveGuitar"], pedals: presetRows("Crunch") },
  { sounds: ["distortionGuitar"], pedals: presetRows("Lead") },
  {
    sounds: ["jazzGuitar"],
    pedals: [
      ["compressor", { threshold: -26, ratio: 3, makeup: 4 }],
      ["ampsim/us", { gain: 2.5, treble: -2, presence: 2, master: 0.8 }],
      ["cabinet", { irId: 2 }],
      ["reverb", { size: 1.2, damp: 0.6, mix: 0.12 }],
    ],
  },
  {
    sounds: ["steelGuitar", "pluckedOther", "acousticBass"],
    pedals: [
      ["compressor", { threshold: -30, ratio: 2.5, makeup: 3 }],
      ["eq3", { low: -2, mid: 0, high: 2 }],
      ["reverb/plate", { size: 1.2, damp: 0.45, mix: 0.16 }],
    ],
  },
  {
    sounds: ["nylonGuitar"],
    pedals: [
      ["eq3", { low: 0, mid: 0, high: -2 }],
      ["reverb", { size: 1.4, damp: 0.6, mix: 0.18 }],
    ],
  },
  {
    sounds: ["fingerBass", "pickBass", "fretlessBass", "synthBass"],
    pedals: [
      ["compressor", { threshold: -24, ratio: 4, makeup: 4 }],
      ["ampsim/bass", { gain: 3, master: 0.8 }],
      ["cabinet", { irId: 3 }],
    ],
  },
  {
    sounds: ["slapBass"],
    pedals: [
      ["compressor", { threshold: -20, ratio: 6, makeup: 6 }],
      ["ampsim/bass", { gain: 3, treble: 3, presence: 4, master: 0.8 }],
      ["cabinet", { irId: 3 }],
    ],
  },
];

/** The pedals of one preset, with new ids. */
function presetRows(name: FactoryPresetName): readonly PedalRow[] {
  // The lookup can't miss, as the parameter's type admits only names from the table. What comes
  // back are the table's own rows; ids arise when buildChain turns them into pedals.
  return PRESETS.find((preset) => preset.name === name)!.pedals;
}
