/*
 * Checks that presets are recognised by their pedals and settings, and which chain a sound falls
 * back to when nothing else is chosen.
 */
import { SOUND_IDS } from "@quavrelle/model";
import { expect, test } from "vitest";
import { createFactoryPresets, factoryChainOf, matchPreset, resolveSoundDefault } from "./presets.ts";

const [clean] = createFactoryPresets();

test("a chain is recognised whatever its pedals' ids, until one knob is turned", () => {
  const presets = createFactoryPresets();
  expect(matchPreset(clean!.chain, presets)?.name).toBe("Clean");
  // Sets mix on every pedal, under the ids it had, so only the knobs can prevent the match.
  const turned = clean!.chain.map((slot) => ({ ...slot, params: { ...slot.params, mix: 0.9 } }));
  expect(matchPreset(turned, presets)).toBeNull();
});

test("every string sound has a chain of its own from the start", () => {
  const withoutPedals = SOUND_IDS.filter((sound) => factoryChainOf(sound) === null);
  expect(withoutPedals).toEqual(["synthesized", "percussion"]);
  expect(matchPreset(factoryChainOf("distortionGuitar")!, createFactoryPresets())?.name).toBe("Lead");
  expect(resolveSoundDefault({}, "percussion")).toEqual({ chain: [], source: "factory" });
  // An empty chain is a choice too and must not fall back to the factory's.
  expect(resolveSoundDefault({ cleanGuitar: [] }, "cleanGuitar")).toEqual({ chain: [], source: "app" });
});
