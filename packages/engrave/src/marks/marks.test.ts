import type { BarModel, SustainPedal, TrackModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { type GlyphPrimitive, glyphAdvance, type LinePrimitive, type TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { measureNavigation } from "../marks/navigation.ts";
import { measureSection } from "../marks/section.ts";
import { measureSustainPedal, sustainPedalCarry } from "../marks/sustain-pedal.ts";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { defaultEngraveOptions } from "../options.ts";
import { drawn, drawnGlyphs, effectContext, expectSameDocument, widthOf } from "../testing.ts";
import type { EngraveSession } from "../types/document.ts";

const metrics = DEFAULT_ENGRAVE_METRICS;
type Fields = Parameters<typeof withFields>[1];
const textsOf = (notation: string, fields: Fields): readonly TextPrimitive[] =>
  drawn(withFields(song(notation), fields)).filter((item) => item.kind === "text");

test("a fermata stands clear of the staff, over the middle of its note, if a beat begins there", () => {
  const withFermata = (offset: number, type = "medium") =>
    withFields(song("h h"), {
      barNumberDisplay: "hide",
      "masterBars[0].fermata": [{ offset, type }],
    });
  const model = withFermata(1920);
  const [fermata] = drawnGlyphs(model, "fermataAbove");
  const [, head] = drawnGlyphs(model, "noteheadHalf");
  expect(fermata!.x + 2.42 / 2).toBeCloseTo(head!.x + 1.18 / 2);
  const staffLines = drawn(model).filter((item) => item.role === "staffLine") as LinePrimitive[];
  const staffTop = Math.min(...staffLines.map((line) => line.y));
  expect(staffTop - (fermata!.y + 0.012)).toBeCloseTo(metrics.effectBandPadding);
  expect(drawnGlyphs(withFermata(960), "fermataAbove")).toEqual([]);
  expect(drawnGlyphs(withFermata(0, "toString"), "fermataAbove")).toEqual([]);
});

test.each([
  [{ text: " Verse " }, "Verse"],
  [{ text: "", marker: "A" }, "[A]"],
  [{ text: "Verse", marker: "A" }, "[A] Verse"],
  [{ text: " ", marker: "" }, undefined],
])("section %j reads %s", (section, text) => expect(measureSection(section, metrics)?.text).toBe(text));

test("a bar lists the places to jump to apart from the jumps", () => {
  const { targets, jumps, height } = measureNavigation(["fine", "segno", "coda", "daCoda"], metrics);
  expect(targets).toEqual([["segno"], ["coda"]]);
  expect(jumps).toEqual(["Fine", "To Coda"]);
  expect(height).toBeCloseTo((3.144 + 4.224) * 0.6 + 2 * 0.4);
});

test("of two jumps the one listed last stands nearer to the staff; both end at the bar line", () => {
  const [fine, coda] = textsOf("w | w", { "masterBars[0].directions": ["fine", "daCoda"] }).filter((item) =>
    ["Fine", "To Coda"].includes(item.text),
  );
  const sorted = [fine!, coda!].sort((a, b) => a.y - b.y);
  expect(sorted.map((item) => item.text)).toEqual(["Fine", "To Coda"]);
  expect(fine!.x).toBe(coda!.x);
});

test("the song's tempo shows at the start, before a change in the first bar", () => {
  const items = textsOf("w", {
    tempoBpm: 96,
    tempoLabel: "Slowly",
    "masterBars[0].tempoChanges": [{ position: 0.5, bpm: 132.5 }],
  });
  expect(items.map((item) => item.text)).toEqual(expect.arrayContaining(["Slowly", " = 96", " = 132.5"]));
});

test("an ending is closed where the repeat ends, and the next one begins a little later", () => {
  const fields = { "masterBars[1].alternateEndings": [1, 2], "masterBars[2].alternateEndings": [3] };
  const labels = textsOf("|: w | w :| w", fields).filter((item) => /^\d\. /.test(item.text));
  expect(labels.map((item) => item.text)).toEqual(["1. 2. ", "3. "]);
  const lines = drawn(withFields(song("|: w | w :| w"), fields)).filter((item) => item.kind === "line");
  const top = Math.min(...lines.map((line) => line.y));
  const [first, second] = lines.filter((line) => line.y === top && line.y2 === top);
  expect(second!.x - first!.x2).toBeCloseTo(metrics.voltaPadding);
  expect(lines.filter((line) => line.y === top && line.y2 > top)).toHaveLength(4);
});

test.each([
  ["pressed and released", "0.25d 0.75u", ["0.25-0.75 Ped. ]"]],
  ["pressed again", "0.25d 0.5d 0.75u", ["0.25-0.5 Ped.", "0.5-0.75 Ped. ]"]],
  ["still held at the end, in any order", "0.5d 0.25u 0d", ["0-0.25 Ped. ]", "0.5-1 Ped."]],
])("a pedal %s", (_, events, expected) => {
  const sustainPedals = events.split(" ").map(
    (event): SustainPedal => ({
      position: Number.parseFloat(event),
      type: event.endsWith("d") ? "down" : "up",
    }),
  );
  const { segments } = measureSustainPedal(sustainPedals, false, effectContext("standard"), metrics);
  expect(
    segments.map(
      ({ from, to, startsHere, endsHere }) =>
        `${from}-${to}${startsHere ? " Ped." : ""}${endsHere ? " ]" : ""}`,
    ),
  ).toEqual(expected);
});

test("a pedal stays down over the next bars, its line unbroken", () => {
  const model = withFields(song("w | w | w"), {
    "tracks[0].bars[0].sustainPedals": [{ position: 0, type: "down" }],
  });
  expect(
    sustainPedalCarry(model.tracks[0]!.bars.map((bar) => bar.sustainPedals))?.map(({ isDown }) => isDown),
  ).toEqual([false, true, true]);
  const lines = drawn(model).filter(
    (item): item is LinePrimitive => item.kind === "line" && item.thickness === 0.16 && item.y === item.y2,
  );
  expect(lines).toHaveLength(3);
  expect(lines[1]!.x).toBeCloseTo(lines[0]!.x2);
  expect(lines[2]!.x).toBeCloseTo(lines[1]!.x2);
});

test("a pedal that is still held begins a new line behind the clef", () => {
  const model = withFields(song("piano: w | w | w"), {
    "tracks[0].bars[0].sustainPedals": [{ position: 0, type: "down" }],
  });
  const items = drawn(model, { width: 30 });
  const clefs = items.filter((item) => item.kind === "glyph" && item.glyph === "gClef") as GlyphPrimitive[];
  const lines = items.filter(
    (item): item is LinePrimitive => item.kind === "line" && item.thickness === 0.16 && item.role === "main",
  );
  expect(clefs.length).toBeGreaterThan(1);
  expect(lines.at(-1)!.x).toBeGreaterThan(clefs.at(-1)!.x + glyphAdvance("gClef"));
});

test.each([
  ["under a long note", 0.5, 0.5],
  ["at the end of the bar, before its line", 0.99, 0.9],
])("a pedal change %s stands in its bar, its line behind the word", (_, position, least) => {
  const sustainPedals = [
    { position: 0, type: "down" },
    { position, type: "down" },
  ];
  const model = withFields(song("piano: w | w"), { "tracks[0].bars[0].sustainPedals": sustainPedals });
  const items = drawn(model);
  const [first, second] = items.filter(
    (item): item is TextPrimitive => item.kind === "text" && item.text === "Ped.",
  );
  const barLine = items
    .flatMap((item) => (item.kind === "line" && item.role === "barSeparator" ? item.x : []))
    .sort((a, b) => a - b)[1]!;
  const end = second!.x + widthOf("Ped.");
  expect(end).toBeLessThan(barLine);
  expect(second!.x - first!.x).toBeGreaterThan((least - 0.1) * (barLine - first!.x));
  const lines = items.filter(
    (item) =>
      item.kind === "line" &&
      item.thickness === 0.16 &&
      item.y === item.y2 &&
      Math.abs(item.y - second!.y) < 0.1,
  );
  for (const { x, x2 } of lines as LinePrimitive[]) expect(x2 < second!.x || x > end).toBe(true);
});

test("a piano's pedal stands under its lower staff, whichever of the two has it", () => {
  const piano = (upper: boolean) =>
    withFields(song("piano: w@C5 | w\npiano: w@C3 | w"), {
      "tracks[1].staffOfPrevious": true,
      [`tracks[${upper ? 0 : 1}].bars[0].sustainPedals`]: [{ position: 0, type: "down" }],
    });
  expect(drawn(piano(true))).toEqual(drawn(piano(false)));
});

test("a staff that is drawn again notices pedals that come to it or go to another", () => {
  const options = defaultEngraveOptions({ width: 400 });
  const model = withFields(song("piano: w@C5 | w\npiano: w@C3 | w"), { "tracks[1].staffOfPrevious": true });
  const [upper, lower] = model.tracks as [TrackModel, TrackModel];
  const [first, second] = upper.bars as [BarModel, BarModel];
  const pressed: BarModel = { ...first, sustainPedals: [{ position: 0, type: "down" }] };
  const changed = { ...model, tracks: [{ ...upper, bars: [pressed, second] }, lower] };
  let session: EngraveSession | undefined;
  for (const [view, visibleTracks] of [
    [model, [0, 1]],
    [changed, [0, 1]],
    [changed, [0]],
    [changed, [0, 1]],
  ] as const) {
    const result = engrave(view, { ...options, visibleTracks }, session);
    expectSameDocument(result.document, engrave(view, { ...options, visibleTracks }).document);
    session = result.session;
  }
});
