/*
 * Drives the shared pedalboardStore through its actions and reads its state back: stored settings
 * of mixed quality, presets of one name, and a reset without effect. The store outlives a single
 * test, so its initial state is put back before each.
 */
import { beforeEach, expect, test } from "vitest";
import { createPedalDefinition } from "../pedals/pedal-modules.ts";
import { pedalboardStore } from "./pedalboard-store.ts";

const chain = [createPedalDefinition("delay")];

beforeEach(() => pedalboardStore.setState(pedalboardStore.getInitialState(), true));

test("usable settings are taken, the others left as they were", () => {
  // A gain of 1.4 is clamped to 1 rather than dropped, while "organ" leaves the voice as it was.
  // Among the sound defaults, entries are judged singly: slapBass stays though its neighbours go.
  pedalboardStore.hydrateFromSettings({
    "pedalboard.voiceType": "organ",
    "pedalboard.audioBufferMode": "standard",
    "pedalboard.masterGain": 1.4,
    "pedalboard.userPresets": "none",
    "pedalboard.soundDefaults": { slapBass: chain, kazoo: chain, fingerBass: [{}] },
    "pedalboard.chain": chain,
  });
  expect(pedalboardStore.getState()).toMatchObject({
    voiceType: "workletKarplus",
    audioBufferMode: "standard",
    masterGain: 1,
    userPresets: [],
  });
  expect(pedalboardStore.getState().soundDefaults).toEqual({ slapBass: chain });
});

test("the one chain of earlier versions becomes that of the clean guitar", () => {
  // An empty list is no usable record of defaults, which is what lets the former chain in.
  pedalboardStore.hydrateFromSettings({ "pedalboard.soundDefaults": [], "pedalboard.chain": chain });
  expect(pedalboardStore.getState().soundDefaults).toEqual({ cleanGuitar: chain });
});

test("a preset saved again moves to the end with its new pedals", () => {
  for (const name of ["A", "B"]) pedalboardStore.saveUserPreset(name, []);
  pedalboardStore.saveUserPreset("A", chain);
  const { userPresets } = pedalboardStore.getState();
  expect(userPresets.map((preset) => [preset.name, preset.chain])).toEqual([
    ["B", []],
    ["A", chain],
  ]);
});

test("resetting a sound that has no default of its own writes no settings", () => {
  const { soundDefaults } = pedalboardStore.getState();
  pedalboardStore.clearSoundDefault("cleanGuitar");
  // Identity counts here: an equal copy would pass for a change.
  expect(pedalboardStore.getState().soundDefaults).toBe(soundDefaults);
});
