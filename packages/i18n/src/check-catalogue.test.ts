/*
 * Runs the catalogue checker on a small Spanish catalogue that has no faults, changed in one place
 * per row, and compares the whole list of faults, so a surplus one fails too. The lines at the end
 * are checked by the compiler rather than at run time.
 */
import type { Translation } from "@quavrelle/locales";
import { expect, test } from "vitest";
import { checkCatalogue } from "./check-catalogue.ts";
import type { Locale } from "./locale.ts";

const english = {
  "file.open": "Open {name}",
  "play.times": { one: "Play once", other: "Play {count} times" },
};
/**
 * Spanish has a third plural category, "many", which English lacks; leaving it out would be a
 * fault.
 */
const spanish = {
  "file.open": "Abrir {name}",
  "play.times": { one: "Toca una vez", many: "Toca {count} veces", other: "Toca {count} veces" },
};

test.each<[string, Locale, Record<string, unknown>, string[]]>([
  ["nothing", "es", {}, []],
  ["a key that English lacks", "es", { "file.opne": "Abrir" }, ["file.opne: unknown key"]],
  ["a missing key", "es", { "file.open": undefined }, ["file.open: missing"]],
  [
    "a misspelt placeholder",
    "es",
    { "file.open": "Abrir {nombre}" },
    ["file.open: has {nombre}, English {name}"],
  ],
  [
    "a lost number",
    "es",
    { "play.times": { ...spanish["play.times"], other: "Toca" } },
    ["play.times: has no placeholder, English {count}"],
  ],
  ["another language's plural forms", "ja", {}, ["play.times: needs the plural forms other"]],
  [
    "one text for all numbers",
    "es",
    { "play.times": "Toca {count} veces" },
    ["play.times: plural forms on one side only"],
  ],
])("the checker finds %s", (_, locale, change, faults) => {
  // The change is spread last and so wins. An undefined value keeps its key but counts as missing,
  // and the cast lets such broken catalogues past the compiler.
  expect(checkCatalogue(locale, { ...spanish, ...change } as never, english)).toEqual(faults);
});

// The type checker is the test here: it complains when one of these lines is no error.
type Spanish = Translation<typeof english>;
// @ts-expect-error a missing key
void ({ "file.open": "Abrir {name}" } satisfies Spanish);
// @ts-expect-error an extra key
void ({ ...spanish, "file.close": "Cerrar" } satisfies Spanish);
