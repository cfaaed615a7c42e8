/*
 * Checks the path from a key press to a cursor move in three stages: an event becomes a combo
 * string, the combo finds a binding in a keymap, and the binding's move turns one selection into
 * another. Each stage is tested by itself with tables of cases, so the combo strings are what ties
 * them together. The lookups share one keymap built for a Mac, while the search for duplicates
 * builds its own for each platform.
 */
import { collapseTo } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { comboFromEvent } from "../controls/index.ts";
import { createKeymap, resolveBinding } from "./keymap.ts";

const MAC = "MacIntel";
const keymap = createKeymap(MAC);

/**
 * Rows that leave out `code` show that `key` alone is enough for their combo.
 */
const press = (keys: Partial<KeyboardEvent>) => ({
  key: "",
  code: "",
  metaKey: false,
  ctrlKey: false,
  altKey: false,
  shiftKey: false,
  ...keys,
});

// A Latin letter in `key` wins over the key's position: "a" on KeyQ gives "Alt+a". For "я" the
// position counts, so KeyZ gives "Mod+z". Plain "ß" stays, but with Ctrl its position gives
// "Mod+-".
test.each([
  ["Option+A on a Mac", { key: "å", code: "KeyA", altKey: true }, "Alt+a"],
  ["Option+1 on a Mac", { key: "¡", code: "Digit1", altKey: true }, "Alt+1"],
  ["Alt+A on a French keyboard", { key: "a", code: "KeyQ", altKey: true }, "Alt+a"],
  ["Alt with a named key", { key: "ArrowUp", code: "ArrowUp", altKey: true }, "Alt+ArrowUp"],
  ["Shift makes another sign", { key: "+", code: "Equal", shiftKey: true }, "+"],
  ["Ctrl+Z on a Russian keyboard", { key: "я", code: "KeyZ", ctrlKey: true }, "Mod+z"],
  ["R on a Greek keyboard", { key: "ρ", code: "KeyR" }, "r"],
  ["a letter on a key that has no Latin one", { key: "ö", code: "Semicolon" }, "ö"],
  ["ß on a German keyboard", { key: "ß", code: "Minus" }, "ß"],
  ["Ctrl+ß on a German keyboard", { key: "ß", code: "Minus", ctrlKey: true }, "Mod+-"],
  ["Ю on a Russian keyboard", { key: "ю", code: "Period" }, "."],
  ["the keypad's decimal comma", { key: ",", code: "NumpadDecimal" }, "."],
  ["a comma", { key: ",", code: "Comma" }, ","],
  ["Command+Shift+Z", { key: "Z", metaKey: true, shiftKey: true }, "Mod+Shift+z"],
  ["Control+Shift+Z", { key: "Z", ctrlKey: true, shiftKey: true }, "Mod+Shift+z"],
  ["R with Caps Lock", { key: "R" }, "r"],
  ["Shift with a named key", { key: "End", shiftKey: true }, "Shift+End"],
  ["Shift+Space", { key: " ", shiftKey: true }, "Shift+Space"],
])("%s", (_, keys, combo) => expect(comboFromEvent(press(keys))).toBe(combo));

test.each(["darwin", "Win32"])("no combo is bound twice (%s)", (platform) => {
  const combos = createKeymap(platform).map(({ combo }) => combo);
  // Keeps each combo that already occurred further up, so a failure names the duplicates: a, b, a
  // would leave a.
  expect(combos.filter((combo, index) => combos.indexOf(combo) < index)).toEqual([]);
});

// Shift extends the selection with End, but Shift+Tab is a move of its own, so `extend` is false
// there.
test.each([
  ["Shift+End", "key.nav.songEnd", true],
  ["Mod+Shift+ArrowLeft", "key.nav.barStart", true],
  ["Shift+Tab", "key.nav.prevBar", false],
  ["Tab", "key.nav.nextBar", false],
  ["Mod+Alt+ArrowRight", "key.nav.nextBarIssue", false],
  ["Shift+ArrowUp", undefined, undefined],
  ["Alt+Shift+ArrowUp", undefined, undefined],
  ["Shift+r", undefined, undefined],
  [">", undefined, undefined],
])("%s leads to %s", (combo, labelKey, extend) => {
  const resolved = resolveBinding(combo, keymap);
  expect(resolved?.binding.labelKey).toBe(labelKey);
  expect(resolved?.extend).toBe(extend);
});

// From the third beat of the second bar, Mod+ArrowLeft stops at that bar's start, while Shift+Tab
// goes on to the start of the bar before.
test.each([
  ["ArrowLeft", at(1), at(0, 3)],
  ["ArrowRight", at(0, 3), at(1)],
  ["Mod+ArrowLeft", at(1, 2), at(1)],
  ["Mod+ArrowRight", at(0, 2), at(1)],
  ["Home", at(1), at(0)],
  ["End", at(0), at(1, 3)],
  ["Mod+Home", at(1), at(0)],
  ["Mod+End", at(0), at(1, 3)],
  ["ArrowUp", { ...at(0), string: 3 }, { ...at(0), string: 2 }],
  ["ArrowDown", { ...at(0), string: 3 }, { ...at(0), string: 4 }],
  ["Tab", at(0, 2), at(1)],
  ["Shift+Tab", at(1, 2), at(0)],
])("%s moves the cursor", (combo, from, to) => {
  const action = resolveBinding(combo, keymap)?.binding.action;
  // Without a move the result is null, which fails the comparison below.
  const move = action?.kind === "nav" ? action.move : () => null;
  expect(move(song("q q q q | q q q q"), collapseTo(from), false)).toEqual(collapseTo(to));
});
