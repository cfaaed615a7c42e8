/*
 * Checks the table of pedals and the lookups around it: names that match their rows, defaults for
 * new pedals, errors for unknown names, and knob values that are brought into range.
 */
import { expect, test } from "vitest";
import { type PedalModule, resolveParams } from "./pedal-module.ts";
import {
  createPedalDefinition,
  findPedalModel,
  getPedalModule,
  modelsOf,
  PEDAL_MODULES,
} from "./pedal-modules.ts";

test("every pedal stands under its own name", () => {
  const rows = Object.entries(PEDAL_MODULES).flatMap(([category, models]) =>
    Object.entries<PedalModule>(models).map(([model, pedal]) => [`${category}.${model}`, pedal] as const),
  );
  // Keeps only the rows that disagree, so a failure shows which they are.
  expect(rows.filter(([name, { category, model }]) => name !== `${category}.${model}`)).toEqual([]);
});

test("a new pedal is the category's first model, with its knobs at their defaults", () => {
  const pedal = createPedalDefinition("reverb");
  // The id is left out because it is random unless one is given.
  expect(pedal).toMatchObject({ type: "reverb", model: "hall", bypass: false });
  expect(pedal.params).toEqual({ size: 1.8, damp: 0.5, mix: 0.3 });
  expect(createPedalDefinition("reverb", { model: "plate", id: "mine" })).toMatchObject({
    id: "mine",
    model: "plate",
  });
});

test("what does not exist is named", () => {
  expect(() => getPedalModule("reverb", "cave")).toThrow("Unknown pedal model: reverb/cave");
  expect(() => modelsOf("fuzz")).toThrow("Unknown pedal category: fuzz");
  // Every object inherits toString, so a bare lookup in the table would find something; the list
  // of categories is asked first.
  expect(() => modelsOf("toString")).toThrow("Unknown pedal category: toString");
  expect(findPedalModel("reverb", 3)).toBeNull();
});

test.each([
  ["nothing", {}, 320],
  ["no number", { time: Number.NaN }, 320],
  ["a text", { time: "5" }, 320],
  ["too much", { time: 1e9 }, 1500],
  ["too little", { time: -1, other: 2 }, 50],
])("%s for a knob becomes a value it can have", (_, params, time) => {
  const { paramSpec } = getPedalModule("delay", "standard");
  // Only finite numbers are clamped; the text "5" gives the default, and the unknown key `other`
  // is dropped.
  expect(resolveParams(paramSpec, params)).toEqual({ time, feedback: 0.35, tone: 4000, mix: 0.3 });
});
