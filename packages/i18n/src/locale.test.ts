/*
 * Checks which language a system's list of tags leads to, and which stored values pass as a
 * preference.
 */
import { expect, test } from "vitest";
import { isLocalePreference, negotiateLocale } from "./index.ts";

// The first tag that matches ends the search: zh-Hant-TW settles on English before "ja" is looked
// at.
test.each([
  [["fr-FR", "pt-PT"], "pt-BR"],
  [["zh-Hant-TW", "ja"], "en"],
  [["zh-Hans-TW"], "zh-Hans"],
  [["zh-TW-Hans"], "en"],
  [["zh"], "zh-Hans"],
  [["EN_us"], "en"],
  [["de", "es-419"], "es"],
  [["de"], "en"],
  [[], "en"],
])("a system that speaks %j gets %s", (tags, locale) => {
  expect(negotiateLocale(tags)).toBe(locale);
});

test("only the system's choice and the five languages are preferences", () => {
  // Case matters here, unlike in the tags of a system: "pt-br" is refused.
  expect(["system", "pt-BR", "pt-br", "fr", "", null, 1].filter(isLocalePreference)).toEqual([
    "system",
    "pt-BR",
  ]);
});
