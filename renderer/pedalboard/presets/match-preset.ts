import { isSameValue } from "@quavrelle/model";
import type { PedalChain, UserPreset } from "../../contracts/index.ts";

/** Whether both sound the same: equal pedals, knobs and switches in the same order, whatever their ids. */
const isSameChain = (a: PedalChain, b: PedalChain): boolean =>
  isSameValue(
    a.map((pedal) => ({ ...pedal, id: null })),
    b.map((pedal) => ({ ...pedal, id: null })),
  );

/** The first preset that the chain equals, or null. */
export const matchPreset = <Preset extends UserPreset>(
  chain: PedalChain,
  presets: readonly Preset[],
): Preset | null => presets.find((preset) => isSameChain(preset.chain, chain)) ?? null;
