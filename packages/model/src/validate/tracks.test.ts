/*
 * Runs a table of pedal chains through both pedalboard guards, which must agree on each.
 */
import { expect, test } from "vitest";
import { isPedalboardModel, isPedalboardsRecord } from "./tracks.ts";

/**
 * A sound slot; the cases spread it and change what they test.
 */
const slot = { id: "a", type: "fuzz", model: "unknown here", bypass: true, params: { mix: 0.5 } };

test.each([
  ["pedals that this program does not know", [slot, { ...slot, id: "b", params: {} }], true],
  ["no pedals", [], true],
  ["two pedals of one id", [slot, slot], false],
  ["an empty id", [{ ...slot, id: "" }], false],
  ["a bypass that is no flag", [{ ...slot, bypass: 0 }], false],
  ["an endless parameter", [{ ...slot, params: { mix: Number.POSITIVE_INFINITY } }], false],
  ["a list of parameters", [{ ...slot, params: [1] }], false],
  ["a chain that is no list", {}, false],
])("a board with %s", (_, chain, isBoard) => {
  expect(isPedalboardModel({ chain })).toBe(isBoard);
  // The key is not empty, so the result rests on the board alone.
  expect(isPedalboardsRecord({ cleanGuitar: { chain } })).toBe(isBoard);
});
