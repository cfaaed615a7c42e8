/*
 * Checks the way from a key to its finished text: plural form, placeholders, the fallback to
 * English and the report of unknown keys. The English texts must have been loaded before the first
 * lookup.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createTranslator, type MessageKey, type MessageParams } from "./index.ts";
import type { Locale } from "./locale.ts";
import { render } from "./translator.ts";

/**
 * Keeps the console quiet and records what would have gone there; clearing after each test keeps
 * the counts apart.
 */
const consoleError = vi.spyOn(console, "error").mockImplementation(() => {});
afterEach(() => consoleError.mockClear());

const { t } = createTranslator("en");

// Only a number chooses a plural form: the string "1" is inserted but selects as 0 does, hence "1
// files". Placeholders without a value stay visible, and "$&" in a value is not taken for a
// replacement pattern.
test.each<[string, MessageParams | undefined, string]>([
  ["menu.file", undefined, "File"],
  ["welcome.recent.count", { count: 0 }, "0 files"],
  ["welcome.recent.count", { count: 1 }, "1 file"],
  ["welcome.recent.count", { count: 1_000_000 }, "1000000 files"],
  ["welcome.recent.count", { count: "1" }, "1 files"],
  ["welcome.recent.count", undefined, "{count} files"],
  ["panel.barFill.delta.ticks", { count: 3291.43, ticks: "3291.43" }, "3291.43 ticks"],
  ["panel.audioDial.toString", { string: 2 }, "→ String 2"],
  ["app.toolbar.undoWith", undefined, "Undo: {label}"],
  ["app.toolbar.undoWith", { name: "x" }, "Undo: {label}"],
  ["app.confirm.deleteTrack.message", { name: "$& $1 {name}" }, "Delete the track “$& $1 {name}”?"],
])("%s with %o says %s", (key, params, text) => {
  expect(t(key as MessageKey, params)).toBe(text);
  expect(consoleError).not.toHaveBeenCalled();
});

test("a key and the keys below it are different texts", () => {
  // Keys are flat names, so "update.ready" can be a text although "update.ready.detail" exists.
  const texts = (["menu.file", "update.ready", "update.ready.detail"] as const).map((key) => t(key));
  expect(new Set(texts).size).toBe(3);
});

test.each(["toString", "constructor", "Common.ok", "warning.no-such-{code}"])(
  "%s is no message: it comes back as it is, with one line on the console",
  (key) => {
    // The key comes back without its placeholders filled in, even though `code` has a value.
    expect(t(key as MessageKey, { code: 1 })).toBe(key);
    expect(consoleError.mock.calls).toEqual([[`[i18n] unknown message key: ${key}`]]);
  },
);

test("what a language lacks is English, in English plurals, and goes to the handler", () => {
  const missing = vi.fn();
  // No catalogue is loaded for "de", so both the text and the plural rules are English.
  expect(createTranslator("de" as Locale, missing).t("welcome.recent.count", { count: 1 })).toBe("1 file");
  expect(missing.mock.calls).toEqual([["welcome.recent.count", "untranslated"]]);
});

test("a category without a form of its own takes the general one", () => {
  // Spanish puts 1000000 in the category "many", which this message lacks, so "other" steps in.
  expect(render({ one: "{count} tema", other: "{count} temas" }, "es", { count: 1_000_000 })).toBe(
    "1000000 temas",
  );
});
