/*
 * Draws small songs whole and compares where their texts, signs and lines end up, to check that
 * what is written over the bars stays legible. Fields are set on a model by path, the model is
 * drawn, and the primitives are searched by content, role or glyph. Positions grow to the right
 * and downwards, so a smaller y stands higher. Sideways checks mostly need an estimated text
 * width, while stacking checks compare the difference in y with a text size.
 */
import { song, withFields } from "@quavrelle/model/testing";
import type { GlyphPrimitive, LinePrimitive, Primitive, TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, widthOf } from "../testing.ts";

const LONG = "a long text over a short bar";

/**
 * Takes the first match and ignores spaces around it. A text that was not drawn comes back as
 * undefined despite the type, and the test then fails on reading its position.
 */
const text = (items: readonly Primitive[], content: string) =>
  items.find((item): item is TextPrimitive => item.kind === "text" && item.text.trim() === content)!;

test.each<[string, Parameters<typeof withFields>[1]]>([
  ["section after section", { "[1].section": { text: LONG }, "[2].section": { text: "next" } }],
  [
    "tempo after tempo",
    {
      "[1].tempoChanges": [{ position: 0.5, bpm: 90, label: LONG }],
      "[2].tempoChanges": [{ position: 0, bpm: 99, label: "next" }],
    },
  ],
])("texts of neighbouring bars do not meet: %s", (_, fields) => {
  // The cases name paths from the bar on: "[1].section" becomes "masterBars[1].section".
  const inBars = Object.fromEntries(
    Object.entries(fields).map(([path, value]) => [`masterBars${path}`, value]),
  );
  const items = drawn(withFields(song("w | w | w | w"), inBars));
  const [long, next] = [text(items, LONG), text(items, "next")];
  // Both must stand in the same row of the same system, or comparing their x would prove nothing.
  expect(next.y).toBeCloseTo(long.y, 0);
  // Counts half the text size for each character: the 28 of LONG make 14 sizes.
  expect(next.x - long.x).toBeGreaterThan(LONG.length * 0.5 * long.size);
});

test.each([110, 60])("a text that is wider than the page takes several lines: %i", (width) => {
  const words = "let it ring, then mute with the palm of the hand and go on ".repeat(4);
  const items = drawn(withFields(song("w | w"), { "tracks[0].bars[0].voices[0].beats[0].text": words }), {
    width,
  });
  // The length keeps out short texts such as the tempo value, which would spoil the joined words.
  const lines = items.filter((item): item is TextPrimitive => item.kind === "text" && item.text.length > 20);
  // Lines break at spaces, so joining them with one space must restore every word in order.
  expect(lines.map((line) => line.text).join(" ")).toBe(words.trim());
  expect(lines.length).toBeGreaterThan(1);
  for (const line of lines) expect(line.x + widthOf(line.text)).toBeLessThan(width);
  const tempo = items.find((item) => item.kind === "text" && item.text.includes("120")) as TextPrimitive;
  expect(tempo.y).toBeLessThan(lines[0]!.y);
});

test("a text over a short last line stays at its beat, also where it passes the end of the line", () => {
  const words = [LONG, LONG, LONG].join(", ");
  // The break puts the second bar on a line of its own. It alone has half notes, so the second
  // half notehead found below is the beat with the text.
  const model = withFields(song("w | h h"), {
    "tracks[0].systemBreaks": [1],
    "tracks[0].bars[1].voices[0].beats[1].text": words,
  });
  const items = drawn(model, { width: 200 });
  const heads = items.filter((item) => item.kind === "glyph" && item.glyph === "noteheadHalf");
  expect(text(items, words).x).toBeCloseTo((heads[1] as GlyphPrimitive).x);
});

test("a tempo that changes within a bar is written over that bar", () => {
  const tempoChanges = [0, 0.5].map((position) => ({ position, bpm: 90, label: `from ${position}` }));
  const items = drawn(withFields(song("w | w | w"), { "masterBars[1].tempoChanges": tempoChanges }), {
    width: 50,
  });
  const barLines = items.flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item.x] : [],
  );
  // Lines at the same x count once. The comparison function is needed because a plain sort orders
  // numbers as strings.
  const [, , lineAfter] = [...new Set(barLines)].sort((a, b) => a - b);
  expect(text(items, "from 0.5").x).toBeLessThan(lineAfter!);
});

test("an instruction to jump ends at its own bar line, away from what the next bar says", () => {
  const items = drawn(
    withFields(song("w | w | w | w"), {
      "masterBars[0].directions": ["daCoda"],
      "masterBars[1].section": { text: "Chorus" },
      "masterBars[2].directions": ["dalSegnoAlCoda"],
      "masterBars[3].directions": ["coda"],
    }),
    { width: 45 },
  );
  const barLines = items.flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" && item.thickness < 0.2 ? [item.x] : [],
  );
  const [toCoda, chorus, jump] = ["To Coda", "Chorus", "D.S. al Coda"].map((words) => text(items, words));
  expect(chorus!.x - toCoda!.x).toBeCloseTo(2);
  // The x of the instruction is taken as its right end. The 0.1 lets a bar line at that very x
  // still count; otherwise the search would skip to a later one.
  const lineAfter = Math.min(...barLines.filter((x) => x > jump!.x - 0.1));
  expect(lineAfter - jump!.x).toBeLessThan(1);
});

test("a text over the last bar ends inside the system", () => {
  // So many letters are far wider than the bar, and no bar follows that the text could run on
  // into.
  const items = drawn(withFields(song("w | w"), { "masterBars[1].section": { text: "x".repeat(450) } }));
  const right = Math.max(
    ...items.flatMap((item) => (item.role === "staffLine" ? [(item as LinePrimitive).x2] : [])),
  );
  const label = text(items, "x".repeat(450));
  expect(label.x + widthOf(label.text, label.size)).toBeLessThan(right + 0.001);
});

test("the dashes of a slowing tempo begin after the marks that stand before them", () => {
  // The long label starts at 0.9 of its bar, so the mark ends well to the right of the position
  // where the ramp begins.
  const items = drawn(
    withFields(song("w | w | w"), {
      "masterBars[0].tempoChanges": [{ position: 0.9, bpm: 120, isLinear: true, label: LONG }],
      "masterBars[2].tempoChanges": [{ position: 0.9, bpm: 60 }],
    }),
  );
  const word = text(items, "rit.");
  // Dashes are drawn at the same y as their word, which tells them from other horizontal lines.
  const dashes = items.filter(
    (item): item is LinePrimitive => item.kind === "line" && item.y === word.y && item.y2 === word.y,
  );
  expect(dashes.length).toBeGreaterThan(0);
  expect(Math.min(...dashes.map((dash) => dash.x))).toBeGreaterThan(word.x + word.size);
});

test("a text that runs on into the next bar stands over the techniques there", () => {
  // The text begins at the last beat of the first bar and reaches over the palm mutes that open
  // the second.
  const model = withFields(song("q q q q | q+isPalmMute q+isPalmMute q q"), {
    "tracks[0].showStandardNotation": false,
    "tracks[0].bars[0].voices[0].beats[3].text": LONG,
  });
  const items = drawn(model);
  expect(text(items, "P.M.").y - text(items, LONG).y).toBeGreaterThan(text(items, LONG).size);
});

test("the bracket of an ending stands over the marks of the next bar", () => {
  const items = drawn(
    withFields(song("|: w | w :| w"), {
      "masterBars[1].alternateEndings": [1],
      "masterBars[2].section": { text: "Coda" },
    }),
  );
  const ending = text(items, "1.");
  const section = text(items, "Coda");
  // More than one text size between the two means different rows, not just a slight offset.
  expect(section.y - ending.y).toBeGreaterThan(section.size);
});

test("a tempo mark stands clear of a fermata under it", () => {
  const items = drawn(withFields(song("w"), { "masterBars[0].fermata": [{ offset: 0, type: "short" }] }));
  const glyph = (name: string) =>
    items.find((item): item is GlyphPrimitive => item.kind === "glyph" && item.glyph === name)!;
  // The note sign is placed by the line it stands on, so the distance is taken from its foot down
  // towards the fermata.
  expect(glyph("fermataShortAbove").y - 1.364 - glyph("metNoteQuarterUp").y).toBeGreaterThan(0.3);
});
