import type { NoteModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import type { LinePrimitive, TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { drawn } from "../testing.ts";
import { fretRunWidth, fretsOf, fretTextWidth, sideBySide } from "./frets.ts";

const textsOf = (fields: Partial<NoteModel>, beatIndex = 1, display: "barHead" | "hidden" = "barHead") =>
  fretsOf(
    { duration: "quarter", notes: [{ string: 2, fret: 5, ...fields } as NoteModel] },
    beatIndex,
    display,
  ).map(({ text, suffix }) => text + (suffix ?? ""));

const bend = (type: string) => ({ type, points: [] }) as unknown as NonNullable<NoteModel["bend"]>;

test.each<[string, Partial<NoteModel>, string]>([
  ["a fret", {}, "5"],
  ["a dead note", { isDead: true }, "x"],
  ["a ghost note", { isGhost: true }, "(5)"],
  ["a dead ghost note", { isGhost: true, isDead: true }, "(x)"],
  ["a natural harmonic from the editor", { harmonic: { type: "natural" } }, "<5>"],
  ["a natural harmonic from a file", { harmonic: { type: "natural", artificialKey: 2.45 } }, "<2.4>"],
  ["an artificial harmonic", { harmonic: { type: "artificial", artificialKey: 12 } }, "5<17>"],
  ["an artificial harmonic from the editor", { harmonic: { type: "artificial" } }, "5<17>"],
  ["a tapped harmonic", { harmonic: { type: "tap", artificialKey: 12 } }, "5<17>"],
  ["a pinch harmonic", { harmonic: { type: "pinch", artificialKey: 12 } }, "5"],
  ["a trill", { trill: { fret: 7, speed: "sixteenth" } } as Partial<NoteModel>, "5(7)"],
  ["a tied note that is bent on", { tiedToPrevious: true, bend: bend("bend") }, "(5)"],
])("%s", (_, fields, text) => expect(textsOf(fields)).toEqual([text]));

test("a tied note shows at the head of its bar alone, and only if wanted", () => {
  const tied = { tiedToPrevious: true } as const;
  expect([textsOf(tied, 0), textsOf(tied, 1), textsOf(tied, 0, "hidden")]).toEqual([["(5)"], [], []]);
});

test("widths go by the kind of each character", () => {
  const metrics = DEFAULT_ENGRAVE_METRICS;
  expect(fretTextWidth("<12>", metrics)).toBeCloseTo(3.556);
  expect(fretRunWidth({ string: 1, text: "5", suffix: "(7)" }, metrics)).toBeCloseTo(
    0.868 + 0.868 + 1.4 * (0.4 + 0.62 + 0.4) * 0.75,
  );
});

test.each([
  ["different ones stand side by side", ["5", "3"], [0, 1.468]],
  ["of three voices, too", ["5", "3", "7"], [0, 1.468, 2 * 1.468]],
  ["two that are the same lie on the same place", ["5", "3", "(5)"], [0.56, 0.56 + 1.468, 0.56]],
  ["the same fret lies on itself", ["5", "<5>"], [undefined, undefined]],
])("frets of voices that meet on a string: %s", (_, texts, lefts) => {
  const metrics = DEFAULT_ENGRAVE_METRICS;
  const voices = texts.map((text) => [{ string: 1, text, suffix: undefined }]);
  const axisWidth = Math.max(...texts.map((text) => fretTextWidth(text, metrics)));
  const found = sideBySide(voices, axisWidth, metrics).flat();
  for (const [index, { beside }] of found.entries()) {
    if (lefts[index] === undefined) expect(beside).toBeUndefined();
    else expect(beside!.left).toBeCloseTo(lefts[index]);
  }
});

test("a harmonic stands in the middle of its hole in the string's line, however wide a font makes its brackets", () => {
  const model = withFields(song("w@1:12+harmonic=natural"), { "tracks[0].showStandardNotation": false });
  const items = drawn(model);
  const texts = items.filter(
    (item): item is TextPrimitive => item.kind === "text" && /^(<|12|>)$/.test(item.text),
  );
  const [before, behind] = items.filter(
    (item): item is LinePrimitive =>
      item.kind === "line" && item.role === "staffLine" && item.y === texts[0]!.y,
  );
  const [left, middle, right] = texts.map(({ x }) => x);
  expect(texts.map(({ text, anchor }) => [text, anchor])).toEqual([
    ["<", "middle"],
    ["12", "middle"],
    [">", "middle"],
  ]);
  expect(middle).toBeCloseTo((before!.x2 + behind!.x) / 2);
  expect(left! - before!.x2).toBeCloseTo(behind!.x - right!);
});

test("frets of one beat are centred on the widest", () => {
  const [low, high] = song("q@1:12,2:3")
    .tracks[0]!.bars[0]!.voices[0]!.beats.flatMap((beat) => fretsOf(beat, 0, "barHead"))
    .map((fret) => fretTextWidth(fret.text, DEFAULT_ENGRAVE_METRICS));
  expect(low! / high!).toBeCloseTo(2);
});
