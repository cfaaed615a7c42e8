/*
 * Checks the part configuration, the layout configuration and the style sheet at the level of
 * single bytes. The two configurations start from bytes written out by hand, are decoded, compared
 * and encoded again. The style sheet starts from entries instead, is encoded and must decode to
 * the same list. A table at the end holds inputs that have to be refused, with a piece of the
 * message for each.
 */
import { expect, test } from "vitest";
import {
  decodeLayoutConfiguration,
  decodePartConfiguration,
  encodeLayoutConfiguration,
  encodePartConfiguration,
} from "./configurations.ts";
import {
  decodeBinaryStylesheet,
  decodeBinaryStylesheetEntries,
  encodeBinaryStylesheetEntries,
  type StylesheetEntry,
} from "./stylesheet.ts";

const bytes = (...values: readonly number[]): Uint8Array => Uint8Array.from(values);

test("flags that nobody knows survive", () => {
  // Numbers are big-endian: one view, multi-rest on, one track, its flag byte, then the trailing
  // 7. 0x13 is 16 + 2 + 1, and the 16 belongs to none of the four named notations, so only `raw`
  // can carry it back.
  const stored = bytes(0, 0, 0, 1, 1, 0, 0, 0, 1, 0x13, 0, 0, 0, 7);
  const configuration = decodePartConfiguration(stored);
  expect(configuration).toEqual({
    scoreViews: [
      {
        isMultiRest: true,
        trackFlags: [
          {
            raw: 0x13,
            showStandardNotation: true,
            showTablature: true,
            showSlash: false,
            showNumbered: false,
          },
        ],
      },
    ],
    trailingValue: 7,
  });
  expect(encodePartConfiguration(configuration)).toEqual(stored);
});

test("any visible track is written as 255", () => {
  // With two tracks the layout takes 10 + 2 * 2 = 14 bytes. Bytes 6 and 7 are the visibility, 8
  // and 9 the flags that are kept as numbers.
  const stored = bytes(0, 0, 1, 0, 3, 1, 1, 0, 8, 9, 255, 255, 255, 255);
  const configuration = decodeLayoutConfiguration(stored, 2);
  expect(configuration).toEqual({
    zoomLevel: 256,
    view: 3,
    isMultiVoiceCursor: true,
    trackVisibility: [true, false],
    unknownTrackFlags: [8, 9],
    trailingValue: -1,
  });
  // Visibility is decoded to a boolean, so the stored 1 at byte 6 comes back as 255 while the
  // other bytes stay equal.
  expect(encodeLayoutConfiguration(configuration, 2)).toEqual(stored.with(6, 255));
});

/**
 * The key "a" stands at both ends to tell the list, which keeps seven entries, from the map, which
 * keeps six and the later value. 0.5 is exact as a float32, and the text begins with a byte order
 * mark that must not be dropped.
 */
const ENTRIES: readonly StylesheetEntry[] = [
  { key: "a", type: "bool", value: true },
  { key: "b", type: "int32", value: -2 },
  { key: "c", type: "float32", value: 0.5 },
  { key: "d", type: "string", value: "\uFEFFé" },
  { key: "e", type: "rect", value: [1, 2, 3, -4] },
  { key: "f", type: "color", value: [0, 128, 255, 1] },
  { key: "a", type: "bool", value: false },
];

test("a style sheet is given back as it was", () => {
  const stored = encodeBinaryStylesheetEntries(ENTRIES);
  expect(decodeBinaryStylesheetEntries(stored)).toEqual(ENTRIES);
  expect(decodeBinaryStylesheet(stored).get("a")).toBe(false);
  expect(decodeBinaryStylesheet(stored).size).toBe(6);
});

// `toThrow` looks for the text anywhere in the message, so a fragment is enough. The calls are
// wrapped in functions because they must throw inside `expect`.
test.each<[string, () => unknown, string]>([
  [
    "a view too few",
    () => decodePartConfiguration(bytes(0, 0, 0, 1)),
    "view[0].isMultiRest lies past the end (offset 4)",
  ],
  [
    "fewer views than none",
    () => decodePartConfiguration(bytes(255, 255, 255, 255)),
    "scoreViewCount is below 0: -1 (offset 0)",
  ],
  [
    "more than there should be",
    () => decodePartConfiguration(new Uint8Array(9)),
    "1 bytes are left after the last field",
  ],
  [
    "millions of views",
    () => decodePartConfiguration(new Uint8Array(2 ** 20 + 1)),
    "larger than 1048576 bytes",
  ],
  [
    "another number of tracks",
    () => decodeLayoutConfiguration(new Uint8Array(10), 1),
    "trackCount 1 asks for 12",
  ],
  [
    "a value of no known type",
    () => decodeBinaryStylesheet(bytes(0, 0, 0, 1, 1, 97, 8)),
    "entry[0](a) has the unknown type 8",
  ],
  [
    "a flag that is neither on nor off",
    () => decodeBinaryStylesheetEntries(bytes(0, 0, 0, 1, 1, 97, 0, 2)),
    "entry[0](a) is neither true nor false: 2",
  ],
  [
    "a text that is too long",
    () => encodeBinaryStylesheetEntries([{ key: "k", type: "string", value: "x".repeat(32768) }]),
    "entry[0](k) has a text of 32768 bytes, which is too long",
  ],
  [
    "a number that no file can hold",
    () => encodeBinaryStylesheetEntries([{ key: "k", type: "float32", value: 0.1 }]),
    "entry[0](k)",
  ],
  [
    "half a point",
    () => encodeBinaryStylesheetEntries([{ key: "k", type: "point", value: [1] }]),
    "entry[0](k) is a point of 2 numbers and has 1",
  ],
])("refuses %s", (_, act, message) => expect(act).toThrow(message));
