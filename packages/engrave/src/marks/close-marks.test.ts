import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import type { GlyphName } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { glyphInk } from "../draw.ts";
import { curveMiddle } from "../links/arcs.ts";
import { drawn, drawnGlyphs } from "../testing.ts";

const inkOf = (model: SongModel, name: GlyphName) => glyphInk(drawnGlyphs(model, name)[0]!);
const textY = (model: SongModel, value: string) =>
  drawn(model).flatMap((item) => (item.kind === "text" && item.text === value ? [item.y] : []))[0]!;
const trill = (fret: number) => ({ fret, speed: "sixteenth" });

test("an ornament stands close over its note, also where another note makes room for far higher ones", () => {
  const model = song("q@2:5+ornament=turn q@1:20 h");
  const [head] = drawnGlyphs(model, "noteheadBlack");
  const distance = head!.y - inkOf(model, "ornamentTurn").bottom;
  expect(distance).toBeGreaterThan(0.5);
  expect(distance).toBeLessThan(2);
});

test("ornaments and trills keep off the number and the beam of a tuplet", () => {
  const turn = song("3(e@4:2 e@4:2+ornament=turn e@4:2) q@1:20 h");
  expect(inkOf(turn, "ornamentTurn").bottom).toBeLessThan(textY(turn, "3") - 0.6);
  const trilled = withFields(song("3(e@4:2 e e) q@1:20 h"), {
    "tracks[0].bars[0].voices[0].beats[1].notes[0].trill": trill(4),
  });
  expect(inkOf(trilled, "ornamentTrill").bottom).toBeLessThan(textY(trilled, "3") - 0.6);
});

test("an ornament keeps off the letter of the slur that ends at its note", () => {
  const model = song("e@1:5+hammerPullToNext e@1:7+ornament=turn q@1:20 h");
  expect(inkOf(model, "ornamentTurn").bottom).toBeLessThan(textY(model, "H") - 0.4);
});

test("each trill stands over its own note and those tied to it, but not below what is nearer to them", () => {
  const trilled = (notation: string) =>
    withFields(song(notation), {
      "tracks[0].bars[0].voices[0].beats[0].notes[0].trill": trill(6),
      "tracks[0].bars[0].voices[0].beats[1].notes[0].trill": trill(7),
    });
  const free = trilled("q@2:5 q@1:5 q@1:20 q");
  const heads = drawnGlyphs(free, "noteheadBlack");
  const [first, second, ...underneath] = drawnGlyphs(free, "ornamentTrill");
  for (const [index, sign] of [first!, second!].entries()) {
    const distance = heads[index]!.y - glyphInk(sign).bottom;
    expect(distance).toBeGreaterThan(0.5);
    expect(distance).toBeLessThan(2);
  }
  const [from, to] = underneath.map(({ x }) => x);
  const waves = drawnGlyphs(free, "wiggleTrill").filter(({ x, y }) => y === underneath[0]!.y && x < to!);
  expect(waves[0]!.x).toBeGreaterThan(from!);
  expect(glyphInk(waves.at(-1)!).right).toBeLessThan(to!);
  const tied = withFields(trilled("h@2:5 h@2:5~ | ~w"), {
    "tracks[0].bars[1].voices[0].beats[0].notes[0].trill": trill(7),
    "tracks[0].showTablature": false,
  });
  expect(drawnGlyphs(tied, "ornamentTrill")).toHaveLength(2);
  const tapped = trilled("q@2:5+tap q@1:5 q@1:20 q");
  expect(inkOf(tapped, "ornamentTrill").bottom).toBeLessThan(textY(tapped, "T") - 0.6);
});

test("a trill stands clear of the tie into the next bar", () => {
  const model = withFields(song("w@1:3~ | ~w"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[0].trill": trill(5),
    "tracks[0].showTablature": false,
  });
  const tie = drawn(model).find((item) => item.kind === "curve")!;
  expect(inkOf(model, "wiggleTrill").bottom).toBeLessThan(curveMiddle(tie).y);
});
