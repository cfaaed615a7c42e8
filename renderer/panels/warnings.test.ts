/*
 * Checks the English wording of a bar's difference in length: a note value where one fits, else
 * ticks, with the singular and a rounded fraction.
 */
import { createTranslator } from "@quavrelle/i18n";
import { expect, test } from "vitest";
import { describeDelta } from "./warnings.tsx";

const translator = createTranslator("en");

test.each([
  [-1440, "Short by 1440 ticks (1 Dotted Quarter Note)"],
  [960, "Over by 960 ticks (1 Quarter Note)"],
  [1000, "Over by 1000 ticks (1000 ticks)"],
  [1, "Over by 1 tick (1 tick)"],
  [-3840 / 7, "Short by 548.571 ticks (548.571 ticks)"],
])("a difference of %i ticks", (deltaTicks, text) => {
  // The status follows the sign.
  const status = deltaTicks < 0 ? "short" : "over";
  expect(describeDelta(translator, { status, deltaTicks })).toBe(text);
});
