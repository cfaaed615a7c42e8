import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, measuredBars } from "../testing.ts";
import type { StaffKind } from "../types/context.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { stackedBarMinWidth } from "./columns.ts";

const FIRST_BEAT = "tracks[0].bars[0].voices[0].beats[0]";

const columnsOf = (source: string | SongModel, kind: StaffKind = "tab") =>
  measuredBars(typeof source === "string" ? song(source) : source, kind)[0]!.columns;

test("what starts together shares a column, which lasts until the next one", () => {
  const columns = columnsOf("q q h / h q. e");
  expect(columns.map(({ tick, ticks, cells }) => [tick, ticks, cells.length])).toEqual([
    [0, 960, 2],
    [960, 960, 1],
    [1920, 1440, 2],
    [3360, 480, 1],
  ]);
});

test("beats after a septuplet still meet those of the other voice", () => {
  expect(columnsOf("7(e e e e e e e) h / h h").at(-1)).toMatchObject({ tick: 1920, cells: [{}, {}] });
});

test.each([
  ["a bar that lacks time", "q q", 2880],
  ["one that holds too much", "w q", 960],
  ["one whose last note crosses its end", "h. h", 1920],
  ["a silent bar, whatever its metre", "3/4 rw", 2880],
  ["an upbeat", "+isAnacrusis q q", 960],
  ["an upbeat shorter than a beat, behind which the cursor can stand", "+isAnacrusis e", 960],
  ["one in which another staff plays on", "+isAnacrusis q\npiano: h", 1920],
  ["one in which another staff rests", "+isAnacrusis q\npiano: rw", 960],
  ["one that is silent", "+isAnacrusis rw\npiano: rw", 3840],
])("room for the last beat: %s", (_, text, ticks) => {
  expect(columnsOf(text).at(-1)!.ticks).toBe(ticks);
});

test("a rest stands at its beat of an upbeat, under the notes of other staves", () => {
  const items = drawn(song("piano: +isAnacrusis q | w\npiano: rq | w"));
  const [note, rest] = ["noteheadBlack", "restQuarter"].map((name) =>
    items.flatMap((item) => (item.kind === "glyph" && item.glyph === name ? [item.x] : [])),
  );
  expect(Math.abs(rest![0]! - note![0]!)).toBeLessThan(0.5);
});

test("grace notes have columns of their own before the beat, which never stretch", () => {
  const notes = [{ string: 1, fret: 2 }];
  const model = withFields(song("q q h"), {
    [`${FIRST_BEAT}.grace`]: { duration: "sixteenth", onBeat: false, notes, run: [{ notes }] },
  });
  expect(
    columnsOf(model)
      .slice(0, 3)
      .map(({ tick, ticks, isGrace, graceIndex }) => [tick, ticks, isGrace, graceIndex]),
  ).toEqual([
    [0, 0, true, 0],
    [0, 0, true, 1],
    [0, 960, false, 0],
  ]);
});

test.each<[string, string, StaffKind, number]>([
  ["a short fret", "w@1:7", "tab", 2.4],
  ["a fret in parentheses", "w@1:12+isGhost", "tab", 3.256],
  ["a dotted rest", "rh.", "tab", 3.2],
  ["a sharp with its note, clear of the next", "q@2:2", "standard", 1.196 + 1.18 + 0.4],
])("%s takes %s", (_, notation, kind, width) => {
  expect(columnsOf(notation, kind)[0]!.width).toBeCloseTo(width, 2);
});

test("a flag keeps the next note off where two staves share a narrow bar", () => {
  const primitives = drawn(song("s@3:0 h@1:3 q.. "), { layoutMode: "horizontal", width: 10 });
  const xOf = (name: GlyphName) =>
    primitives.flatMap((item) => (item.kind === "glyph" && item.glyph === name ? [item.x] : []))[0]!;
  expect(xOf("noteheadHalf")).toBeGreaterThan(xOf("flag16thUp") + glyphAdvance("flag16thUp"));
});

test("a strum stands before its beat", () => {
  const model = withFields(song("w"), { [`${FIRST_BEAT}.strum`]: { direction: "up" } });
  expect(columnsOf(model)[0]).toMatchObject({ leading: expect.closeTo(1.312), width: expect.closeTo(3.712) });
});

test.each([
  ["a tie, which may reach over its notes", "h~ ~h", 0.6],
  ["a hammer-on", "h@1:0+hammerPullToNext h@1:3", 0.6],
  ["one from a chord", "h@1:0,2:1+hammerPullToNext h@1:3", 1.7],
  ["one to a chord", "h@1:0+hammerPullToNext h@1:3,2:3", 1.7],
  ["a slide", "h@1:0+slide=shift h@1:3", 1.7],
  ["a slide that ends at an accidental", "h@1:0+slide=shift h@1:2", 1.3],
  ["a plain note", "h@1:0 h@1:3", 0],
])("room after a note, so that what leads on can be seen: %s", (_, notation, width) => {
  expect(columnsOf(notation, "standard")[0]!.cells[0]!.linkWidth).toBeCloseTo(width);
});

test("a bar without beats is as wide as a whole rest, and stretches like one", () => {
  const model = withFields(song("3/4 h."), { "tracks[0].bars[0].voices": [{ beats: [] }] });
  const bar = measuredBars(model, "tab")[0]!;
  expect(bar).toMatchObject({ columns: [], emptyBarRest: true, weight: expect.closeTo(Math.sqrt(2880)) });
  expect(bar.minWidth).toBeCloseTo(bar.leftPad + 3 + 2.4 + bar.rightPad);
});

test("staves that start and end together need the widest pads on both sides", () => {
  const bar = (leftPad: number, rightPad: number) => ({ leftPad, rightPad, minWidth: 10 }) as MeasuredBar;
  expect(stackedBarMinWidth([bar(4, 1), bar(1, 3)])).toBe(13);
  expect(stackedBarMinWidth([bar(4, 1)])).toBe(10);
});
