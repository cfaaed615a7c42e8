/*
 * Checks `align` on strings split into characters: each expected list gives, for every new
 * character, the index of its old one.
 */
import { expect, test } from "vitest";
import { align } from "./matching.ts";

// In `xabcz` against `abcd`, a, b and c pair up as equal, x has nothing old before them, and z
// takes the left-over d at 3.
test.each([
  ["equal", "abc", "abc", [0, 1, 2]],
  ["one inserted", "abxc", "abc", [0, 1, undefined, 2]],
  ["one taken out of a riff", "babab", "ababab", [1, 2, 3, 4, 5]],
  ["one changed", "axc", "abc", [0, 1, 2]],
  ["one changed and one added behind it", "axyc", "abc", [0, 1, undefined, 2]],
  ["one inserted and a later one changed", "xabcz", "abcd", [undefined, 0, 1, 2, 3]],
  ["all new", "abc", "", [undefined, undefined, undefined]],
  ["all gone", "", "abc", []],
])("%s", (_, entries, old, expected) => {
  expect(align([...entries], [...old])).toEqual(expected);
});
