import { expect, test } from "vitest";
import { createPedalDefinition } from "../pedals/pedal-modules.ts";
import { mergeUserPresets, parsePresetFile, sanitizeChain, serializePresetFile } from "./stored-pedals.ts";

const pedal = createPedalDefinition("reverb", { id: "a" });
const preset = (name: string) => ({ name, voiceType: "karplus", chain: [pedal] }) as const;

test("an exported file brings its presets back", () => {
  expect(parsePresetFile(serializePresetFile([preset("A"), preset("B")]))).toEqual({
    ok: true,
    presets: [preset("A"), preset("B")],
  });
});

const file = (presets: unknown) => JSON.stringify({ format: "quavrelle-pedalboard-presets", presets });

test.each([
  ["too-large", " ".repeat(1_000_001)],
  ["invalid-json", "{"],
  ["not-preset-file", "[]"],
  ["not-preset-file", "null"],
  ["not-preset-file", '{"format":"other","presets":[]}'],
  ["not-preset-file", file({})],
  [
    "empty",
    file([null, { name: "" }, { ...preset("A"), voiceType: "organ" }, { ...preset("A"), chain: [{}] }]),
  ],
])("a file that is %s is refused", (reason, text) => {
  expect(parsePresetFile(text)).toEqual({ ok: false, reason });
});

test("a stored chain is rebuilt from what it may hold", () => {
  const stored = JSON.parse(
    `[{"id":"a","type":"reverb","model":"cave","bypass":false,"more":1,"params":{"mix":0.2,"size":null,"__proto__":{"x":1}}}]`,
  );
  expect(sanitizeChain(stored)).toStrictEqual([
    { id: "a", type: "reverb", model: "hall", bypass: false, params: { mix: 0.2 } },
  ]);
  expect(sanitizeChain([pedal, { ...pedal, type: "fuzz" }])).toBeNull();
  expect(sanitizeChain([pedal, { ...pedal, params: [1] }])).toBeNull();
});

test("imported presets replace those of the same name, behind the others", () => {
  const names = mergeUserPresets([preset("B"), preset("C"), preset("A")], [preset("A"), preset("B")]);
  expect(names.map(({ name }) => name)).toEqual(["C", "A", "B"]);
});
