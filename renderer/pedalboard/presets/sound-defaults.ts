/*
 * Decides which pedals a sound plays through when the song has no board for it. The user's own
 * default for the sound comes first, then the factory chain, then an empty chain. Factory chains
 * are built from the rows on the first request and kept in a map for the life of the module, so
 * later requests get the same objects.
 */
import type { SoundId } from "@quavrelle/model";
import type { PedalChain, SoundDefaults } from "../../contracts/index.ts";
import { buildChain, type PedalRow } from "./build-chain.ts";
import { presetRows } from "./factory-presets.ts";

interface FactoryChain {
  /**
   * A sound belongs in one entry only. If two list it, the later one wins, as its pair overwrites
   * the earlier in the map.
   */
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

/**
 * One shared list, so that sounds without a factory chain also get the same object each time.
 */
const NO_PEDALS: PedalChain = [];

/**
 * Kept because buildChain gives pedals new ids: building again on each call would return a chain
 * that differs from the last one.
 */
let chains: ReadonlyMap<SoundId, PedalChain> | undefined;

/** The sound's chain as the program comes; null for sounds without strings. The same list every time. */
export function factoryChainOf(sound: SoundId): PedalChain | null {
  chains ??= new Map(
    FACTORY_CHAINS.flatMap(({ sounds, pedals }) => {
      // Built once per entry, outside the inner map, so its sounds share one chain, ids included:
      // cleanGuitar and mutedGuitar get the same list.
      const chain = buildChain(pedals);
      return sounds.map((id) => [id, chain] as const);
    }),
  );
  return chains.get(sound) ?? null;
}

/** What a sound plays through where the song has no board for it, and who chose it. */
export function resolveSoundDefault(
  defaults: SoundDefaults,
  sound: SoundId,
): { readonly chain: PedalChain; readonly source: "app" | "factory" } {
  // An empty list is truthy, so a user who chose no pedals for a sound keeps that choice, with
  // "app" as its source.
  const own = defaults[sound];
  return own
    ? { chain: own, source: "app" }
    : { chain: factoryChainOf(sound) ?? NO_PEDALS, source: "factory" };
}
