/*
 * Pins down what parts two bars, at two levels. The first table measures a short notation string
 * and compares the kinds of parts chosen for its second bar, which covers the choice of sign and
 * its merging with the bar before. The later tests draw a whole song and pick lines, dots or
 * glyphs out of the flat list of primitives, so they also cover which line gives way to its
 * neighbour, and where and how long the rest are drawn.
 */
import type { BarLineStyle } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawn, measuredBars } from "../testing.ts";
import type { BarLineSpec } from "../types/measured.ts";

/**
 * No line at all reads as null and a spec without parts as an empty string, so the two stay apart.
 */
const partsOf = (spec: BarLineSpec | null) => spec?.parts.map((part) => part.kind).join(" ") ?? null;

/** The lines of the second bar: left inside a system, left at the head of one, right. */
const linesOf = (notation: string) => {
  const { left, leftAtSystemHead, right } = measuredBars(song(notation), "tab")[1]!.barLines;
  return [partsOf(left), partsOf(leftAtSystemHead), partsOf(right)];
};

// The right sign is settled in order: the bar's own line, a repeat or the last bar, free time, a
// double bar. Hence a repeat in free time ends thick, not dashed. The word "constructor" is a key
// that every object inherits, so it falls back to a thin line only while the lookup asks for own
// keys.
test.each<[string, string, (string | null)[]]>([
  ["a plain bar", "w | w | w", [null, "thin", "thin"]],
  [
    "a repeated bar",
    "w | : w : | w",
    ["thick thin repeatDots", "thick thin repeatDots", "repeatDots thin thick"],
  ],
  [
    "a repeat after a repeat shares its thick line",
    ": w : | : w | w",
    ["thin repeatDots", "thick thin repeatDots", "thin"],
  ],
  ["the last bar", "w | w", [null, "thin", "thin thick"]],
  ["the last bar with a line of its own", "w | +barLineRight=dotted w", [null, "thin", "dotted"]],
  ["a dashed line never merges", "w | +barLineLeft=dashed w | w", ["dashed", "dashed", "thin"]],
  ["free time", "w | +isFreeTime w | w", [null, "thin", "dashed"]],
  ["a repeat in free time", "w | +isFreeTime w : | w", [null, "thin", "repeatDots thin thick"]],
  ["a double bar", "w | +isDoubleBar w | w", [null, "thin", "thin thin"]],
  ["a word from elsewhere", "w | +barLineRight=constructor w | w", [null, "thin", "thin"]],
])("%s", (_, notation, expected) => expect(linesOf(notation)).toEqual(expected));

test("a repeat that opens a system follows clef and time signature", () => {
  const signs = drawn(song("piano: : 4/4 w : | w")).flatMap((item) => {
    if (item.kind === "line" && item.role === "barSeparator") return [{ x: item.x, name: "line" }];
    return item.kind === "glyph" ? [{ x: item.x, name: item.glyph }] : [];
  });
  // Primitives come in drawing order, so only sorting by x gives the reading order.
  const names = signs.toSorted((a, b) => a.x - b.x).map(({ name }) => name);
  expect(names.slice(0, 7).join(" ")).toBe("line gClef timeSig4 timeSig4 line line repeatDot");
});

test.each(["", "+isDoubleBar "])("a repeat inside a system stands for the thin lines before it", (sign) => {
  const lines = drawn(song(`piano: ${sign}w | : w : | w`)).flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item] : [],
  );
  // From the left: 0.16 opens the system, 0.5 and 0.16 begin the repeat, 0.16 and 0.5 end it, 0.16
  // and 0.5 close the last bar. A thin line left before the repeat would add another 0.16.
  const thicknesses = lines.toSorted((a, b) => a.x - b.x).map(({ thickness }) => thickness);
  expect(thicknesses).toEqual([0.16, 0.5, 0.16, 0.16, 0.5, 0.16, 0.5]);
});

// Dots are rects, which the line filter drops, hence 0 for "dotted": that case shows only that the
// plain line is gone.
test.each([
  ["dashed", 6],
  ["dotted", 0],
  ["tick", 1],
])("a %s line at the start of a bar stands for the plain one before it", (style, count) => {
  const lines = drawn(song(`piano: w | +barLineLeft=${style} w`)).filter(
    (item) => item.kind === "line" && item.role === "barSeparator",
  );
  // The other lines are those at both ends of the system.
  expect(lines).toHaveLength(1 + count + 2);
});

test("the thick line between two repeats stands apart from both thin ones", () => {
  const lines = drawn(song("piano: w : | : w : | w")).flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item] : [],
  );
  // The first bar's thick line serves both repeats, as the second bar leaves out its own.
  const thick = lines.find((line) => line.thickness === 0.5)!;
  const gaps = lines.flatMap((line) => {
    const gap = Math.abs(line.x - thick.x) - (line.thickness + thick.thickness) / 2;
    return line !== thick && gap < 2 ? [gap] : [];
  });
  expect(gaps).toEqual([expect.closeTo(0.4), expect.closeTo(0.4)]);
});

// Dots start half a gap below the top line and go on by whole gaps, so five lines get 4 and six
// get 5.
test("a dotted line has a dot in every space of a tablature", () => {
  const dots = drawn(song("+barLineRight=dotted w")).filter(
    (item) => item.kind === "rect" && item.width === item.height,
  );
  expect(dots).toHaveLength(4 + 5);
});

test.each<[BarLineStyle, number]>([
  ["short", 2],
  ["tick", 1],
])("a %s line is %s spaces long", (style, length) => {
  const lines = drawn(song(`piano: +barLineRight=${style} w`)).filter((item) => item.kind === "line");
  const vertical = lines.filter((item) => item.x === item.x2 && item.role === "barSeparator");
  expect(vertical.at(-1)!.y2 - vertical.at(-1)!.y).toBeCloseTo(length);
});

test.each([
  [1, 2],
  [2, 3],
])("bars are also parted on a staff of %i lines", (lineCount, length) => {
  const model = withFields(song("drums: w | w"), { "tracks[0].standardNotationLineCount": lineCount });
  const lines = drawn(model).flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item.y2 - item.y] : [],
  );
  // Precision 0 accepts anything within 0.5 of the length. An empty list would pass here, so the
  // count is checked too.
  expect(lines).toEqual(lines.map(() => expect.closeTo(length, 0)));
  expect(lines.length).toBeGreaterThan(2);
});
