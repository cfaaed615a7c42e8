/*
 * Checks the marks laid over the score: the cursor, the selected range, the bars whose voices
 * don't fill them, and the system breaks. Tests write a song as text, pass it through `marksOf`,
 * and compare the marks with the primitives or the hit index of the very document they were
 * computed from. Expected places are thus relations, such as a cursor centred on a stem, and few
 * depend on exact pixels. Bar fill marks leave out the cursor's own bar, so where a test puts the
 * cursor decides which marks it gets.
 */
import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { type CursorPosition, collapseTo, type SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { placedPrimitives } from "@quavrelle/paint";
import { expect, test } from "vitest";
import {
  isInsideScoreContent,
  type OverlayRect,
  systemDocumentRect,
  tabsOverlayGeometry,
} from "./overlay-geometry.ts";
import { horizontalBounds, verticalBounds } from "./primitive-bounds.ts";

/**
 * Engraves the song and returns its marks together with the document. Without a focus the
 * selection is collapsed, which gives a cursor but no range. The area is the whole document, so no
 * mark is dropped for lying outside it, and `String` as the description makes labels show bare
 * ticks.
 */
function marksOf(
  model: SongModel,
  anchor: CursorPosition,
  focus = anchor,
  width = 700,
  describeDelta: (ticks: number) => string = String,
) {
  const { document } = engrave(model, defaultEngraveOptions({ width }));
  const marks = tabsOverlayGeometry(document, {
    song: model,
    selection: { anchor, focus },
    showBarFillMarks: true,
    showSystemBreakMarks: true,
    area: { x: 0, y: 0, ...document.documentSize },
    describeDelta,
  });
  return { ...marks, document };
}

test("voices that do not fill their bar share one mark, except in the cursor's bar", () => {
  // A quarter is 960 ticks and a bar 3840. In the first track's second bar one voice lacks 2880
  // and the other, five quarters long, has 960 too much; one voice over is enough to make the
  // whole mark "over". The first bar is left out for the cursor's track only, so the piano's is
  // still marked.
  const { barFill } = marksOf(song("q | q / q q q h | q | w\npiano: q | w | w | w"), at(0));
  expect(barFill.map(({ status, label }) => [status, label])).toEqual([
    ["over", "-2880 V2 960"],
    ["short", "-2880"],
    ["short", "-2880"],
  ]);
});

test("badges cover neither music nor one another", () => {
  const short = Array(12).fill("e@1:20 e@1:3").join(" | ");
  const { barFill, document } = marksOf(song(`${short}\nbass: ${short}`), at(0), at(0), 500);
  const badges = barFill.flatMap(({ badge }) => badge ?? []);
  expect(badges.length).toBeGreaterThan(12);
  const ink = document.systems.flatMap((system) =>
    placedPrimitives(system.segments).flatMap((primitive) => {
      // Badges may lie on staff lines, so these don't count as music.
      if (primitive.role === "staffLine") return [];
      const { left, right } = horizontalBounds(primitive);
      const { top, bottom } = verticalBounds(primitive);
      // Primitives are placed relative to their system, badges in document pixels, so the system's
      // origin is added to the height.
      return { x: left, y: top + system.originY, w: right - left, h: bottom - top };
    }),
  );
  // The list of others contains the badge itself, which the identity check skips. Strict
  // comparisons let rectangles touch.
  const isCovered = (a: OverlayRect, b: OverlayRect) =>
    a !== b && a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
  expect(badges.filter((badge) => [...ink, ...badges].some((other) => isCovered(badge, other)))).toEqual([]);
});

test("where words find no room, a part of a whole note says how much a bar lacks", () => {
  const bars = Array(12).fill("q@6:3 q@5:2 q@4:0").join(" | ");
  const { barFill } = marksOf(song(bars), at(0), at(0), 700, () => "−Dotted Quarter Note");
  // Three quarters lack 960 of 3840 ticks. The common divisor is 960, which leaves 1/4, with a
  // true minus sign and not a hyphen.
  expect(new Set(barFill.map(({ label }) => label))).toContain("−1/4");
  expect(barFill.filter(({ badge }) => !badge)).toEqual([]);
});

test("a badge has room for its text, whose characters may be as wide as they are high", () => {
  // The cursor is in the full second bar, as the short first one would otherwise have no mark.
  const widthOf = (text: string) =>
    marksOf(song("q | w"), at(1), at(1), 700, () => text).barFill[0]!.badge!.w;
  // Seven characters must take more than 70 and six fewer than 60, which no fixed width for each
  // character, with or without padding, can satisfy.
  expect(widthOf("付点2 分音符")).toBeGreaterThan(70);
  expect(widthOf("Blanca")).toBeLessThan(60);
});

test("the cursor has a string on tablature only", () => {
  const band = song("w\npiano: w");
  expect(marksOf(band, at(0)).cursor?.stringBand).toBeDefined();
  expect(marksOf(band, at(0, 0, 1)).cursor).toEqual({ beatRect: expect.anything() });
});

test("the cursor on a chord that only sounds on stands around its stem", () => {
  const { cursor, document } = marksOf(song("q@1:3,2:5~ ~q q q | w"), at(0, 1));
  const { x, w } = cursor!.beatRect;
  // Stems are found as vertical lines strictly inside the cursor's rectangle.
  const stems = placedPrimitives(document.systems[0]!.segments).flatMap((item) =>
    item.kind === "line" && item.x === item.x2 && item.x > x && item.x < x + w ? [item.x] : [],
  );
  expect(stems).toContainEqual(expect.closeTo(x + w / 2));
  expect(w).toBeLessThan(10);
});

test.each([
  ["a whole rest", "rw | q rq rh | w", at(0), "restWhole"],
  ["a rest among notes", "rw | q rq rh | w", at(1, 1), "restQuarter"],
  ["the sign for all rests of a silent bar", "3/4 rh rq | h.", at(0), "restWhole"],
  ["the sign of a bar without beats", "w | | w", at(1), "restWhole"],
])("the cursor stands around %s", (_, notation, place, glyph) => {
  const { document, cursor } = marksOf(song(notation), place);
  const rests = placedPrimitives(document.systems[0]!.segments).flatMap((item) =>
    item.kind === "glyph" && item.glyph === glyph ? [item] : [],
  );
  const { x, w } = cursor!.beatRect;
  const { left, right } = horizontalBounds(rests[0]!);
  // With 0 digits the centres may differ by less than half a pixel.
  expect(x + w / 2).toBeCloseTo((left + right) / 2, 0);
});

// Bars 1 to 4 are drawn as one. `barPlacement` takes the last drawn bar whose index isn't above
// the one asked for, so bars 2 to 4 all lead to where bar 1 stands, even bar 3, which has no
// beats.
test("in every bar of a multi-bar rest the cursor stands on its sign", () => {
  const model = { ...song("w | rw | rq rq rh | | rw | w"), perTrackMultiBarRest: [0] };
  const { document } = marksOf(model, at(0));
  const sign = placedPrimitives(document.systems[0]!.segments).flatMap((item) =>
    item.kind === "glyph" && item.glyph.startsWith("restHBar") ? [item.x] : [],
  );
  for (const place of [at(1), at(2), at(2, 2), at(3), at(4)]) {
    const { x, w } = marksOf(model, place).cursor!.beatRect;
    expect(x).toBeGreaterThan(Math.min(...sign));
    expect(x + w).toBeLessThan(Math.max(...sign) + 9);
  }
  expect(marksOf(model, at(3)).cursor).not.toBeNull();
});

test("an empty voice has a cursor at the start of its bar", () => {
  const { cursor, document } = marksOf(song("w | | w"), at(1));
  const bar = document.hitIndex.systems[0]!.bars[1]!;
  expect(cursor!.beatRect.x).toBeGreaterThan(bar.x);
  expect(cursor!.beatRect.x + cursor!.beatRect.w).toBeLessThan(bar.end);
  const [string, next] = [3, 4].map(
    (number) => marksOf(song("w | | w"), { ...at(1), string: number }).cursor!.stringBand!,
  );
  // Bands of neighbouring strings adjoin without gap or overlap, the higher number below.
  expect(next!.y).toBeCloseTo(string!.y + string!.h);
});

// The beat index equals the number of beats, one past the last. The cursor is then two line gaps
// wide and centred in the remaining room: if the last beat ended at 100, the bar at 140 and the
// gap were 9, it would reach from 111 to 129.
test.each([
  ["of a bar that lacks time", "h q | w", 1],
  ["of an upbeat in a full line", `+isAnacrusis e${" | w".repeat(40)}`, 0],
])("behind the last beat %s the cursor stands between that and the bar line", (_, text, beat) => {
  const model = withFields(song(text), { "tracks[0].showStandardNotation": false });
  const last = marksOf(model, at(0, beat)).cursor!.beatRect;
  const { cursor, document } = marksOf(model, at(0, beat + 1));
  expect(cursor!.beatRect.x).toBeGreaterThan(last.x + last.w);
  expect(cursor!.beatRect.x + cursor!.beatRect.w).toBeLessThan(document.hitIndex.systems[0]!.bars[0]!.end);
});

test("in a voice that the bar lacks, the cursor stands where the bar's music begins", () => {
  const model = song("w | q q h");
  // The second place names a voice that bar 1 doesn't have. It counts as having no beats, so its
  // moment is 0, where the first voice's first beat begins.
  const [own, beside] = [at(1), at(1, 0, 0, 1)].map((place) => marksOf(model, place).cursor!.beatRect);
  expect([beside!.x, beside!.w]).toEqual([own!.x, own!.w]);
});

test("within a rest the cursor stands on the beat that begins at that moment, also of another track", () => {
  const model = song("q q h / rw\nbass: rw");
  const beat = marksOf(model, at(0, 1)).cursor!.beatRect;
  for (const silence of [at(0, 0, 0, 1), at(0, 0, 1)]) {
    // 960 ticks into the whole rest is the moment at which the second quarter begins. Any offset
    // other than 0 skips the rest's own geometry and looks for a beat at that moment.
    const { x, w } = marksOf(model, { ...silence, offset: 960 }).cursor!.beatRect;
    expect([x, w]).toEqual([beat.x, beat.w]);
  }
});

test("a range is marked system by system, a single place not at all", () => {
  const long = song(Array(30).fill("q q q q").join(" | "));
  expect(marksOf(long, at(0)).range).toEqual([]);
  // The anchor lies behind the focus, so this also covers putting the ends in order.
  const { range, document } = marksOf(long, at(29, 3), at(0, 1));
  expect(range).toHaveLength(document.systems.length);
});

test("system breaks are marked at the end of the bar before them", () => {
  const model = { ...song("w | w | w | w\npiano: w | w | w | w"), systemBreaks: [2] };
  const { systemBreaks, document } = marksOf(model, at(0));
  const [first, second] = document.systems;
  expect(second?.firstBar).toBe(2);
  // The break is stored as the bar that begins the new system, 2, and marked at the end of bar 1.
  // Two tracks still give a single mark.
  expect(systemBreaks).toEqual([
    expect.objectContaining({ x: document.hitIndex.systems[0]!.bars[1]!.end, w: 0 }),
  ]);
  expect(systemDocumentRect(document, 3)).toMatchObject({ x: 0, y: second!.y, height: second!.height });
  expect(isInsideScoreContent(document, first!.originY + 1)).toBe(true);
  expect(isInsideScoreContent(document, second!.y + second!.height + 1)).toBe(false);
});

test("without a document there are no marks", () => {
  const model = song("w");
  const area = { x: 0, y: 0, width: 700, height: 500 };
  const input = { song: model, selection: collapseTo(at(0)), area, describeDelta: String };
  // Both switches are on, so the missing document alone is what leaves the result empty.
  const switches = { showBarFillMarks: true, showSystemBreakMarks: true };
  expect(tabsOverlayGeometry(null, { ...input, ...switches }).cursor).toBeNull();
});
