import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { type GlyphPrimitive, glyphMetrics, type LinePrimitive, type TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { glyphInk } from "../draw.ts";
import { drawn, drawnGlyphs, measuredBars, widthOf } from "../testing.ts";
import type { StaffKind } from "../types/context.ts";
import { ABOVE_BANDS, BELOW_BANDS } from "../types/marks.ts";

/** What the first bar shows around a staff, as "symbol at band". */
const symbolsOf = (model: SongModel, kind: StaffKind): readonly string[] =>
  measuredBars(model, kind)[0]!.effects.bands.map(({ side, band, symbol }) => {
    const name = side === "above" ? ABOVE_BANDS[band] : BELOW_BANDS[band];
    return `${symbol.kind === "text" ? symbol.text : symbol.glyph} at ${name}`;
  });

test.each([
  ["a pick stroke", "w+pickStroke=up", "tab", "stringsUpBow at pickStroke"],
  ["a volume swell", "w+fade=volumeSwell", "tab", "guitarVolumeSwell at fade"],
  ["an open wah", "w+wah=open", "standard", "guitarOpenPedal at wah"],
  ["a golpe of the thumb", "w+golpe=thumb", "standard", "guitarGolpe at golpeThumb"],
  ["a golpe of a finger", "w+golpe=finger", "standard", "guitarGolpe at golpe"],
  ["an upper mordent", "w+ornament=upperMordent", "standard", "ornamentShortTrill at ornament"],
  ["a string number", "w@3:5+showStringNumber", "standard", "guitarString3 at stringNumber"],
  ["a dynamic", "w+dynamics=mf", "standard", "dynamicMF at dynamics"],
] as const)("%s stands on one staff of two", (_, notation, kind, expected) => {
  const other = kind === "tab" ? "standard" : "tab";
  expect(symbolsOf(song(notation), kind)).toEqual([expected]);
  expect(symbolsOf(song(notation), other)).toEqual([]);
  const hidden = kind === "tab" ? "showTablature" : "showStandardNotation";
  expect(symbolsOf(withFields(song(notation), { [`tracks[0].${hidden}`]: false }), other)).toEqual([
    expected,
  ]);
});

test.each([
  ["a chord", "w@1:0,3:2+showStringNumber"],
  ["two voices", "w@1:0+showStringNumber / w@3:2+showStringNumber"],
])("the numbers of several strings are stacked like the strings: %s", (_, notation) => {
  const numbers = drawnGlyphs(song(notation), "guitarString1", "guitarString3").toSorted((a, b) => a.y - b.y);
  expect(numbers.map(({ glyph }) => glyph)).toEqual(["guitarString1", "guitarString3"]);
  expect(numbers[1]!.y - numbers[0]!.y).toBeGreaterThan(2.156 * 0.7);
});

test("slapping goes before popping and tapping, and stands on both staves", () => {
  const model = song("h+slap+tap h+tap+isTapping");
  const expected = ["S at tap", "T at tap", "guitarLeftHandTapping at leftHandTap"];
  expect(symbolsOf(model, "standard")).toEqual(expected);
  expect(symbolsOf(model, "tab")).toEqual(expected);
});

test.each([
  ["only where the level changes", "q+dynamics=mf q+dynamics=mf q+dynamics=p q", ["MF", "Piano", "Forte"]],
  ["also where a later bar is forte again", "w+dynamics=p | w+dynamics=p | q q h", ["Piano", "Forte"]],
  ["but not for the forte that a song begins with", "q q+dynamics=f h", []],
  ["nor where a soft note only goes on sounding", "h+dynamics=p~ ~h | w", ["Piano", "Forte"]],
  ["never at a rest", "rh+dynamics=mf h+dynamics=mf", ["MF"]],
  ["once for two voices that change together", "w+dynamics=mf / w+dynamics=mf", ["MF"]],
  ["for a melody and what softly accompanies it", "w+dynamics=mf / w+dynamics=mp", ["MF", "MP"]],
  [
    "once where both change and it stays a little softer",
    "h+dynamics=mf h+dynamics=p / h+dynamics=mp h+dynamics=pp",
    ["MF", "MP", "Piano"],
  ],
  ["for the melody, too, where only the other voice names a level", "w / w+dynamics=p", ["Forte", "Piano"]],
  [
    "not for a new voice that plays as loud as the first",
    "w+dynamics=p | w / w+dynamics=f | w",
    ["Piano", "Forte"],
  ],
  [
    "behind a hairpin, also when it is the old one",
    "q+crescendo=crescendo q+crescendo=crescendo h",
    ["Forte"],
  ],
  [
    "so, too, in the next bar, after a rest",
    "w+dynamics=p+crescendo=crescendo | rh h+dynamics=p",
    ["Piano", "Piano"],
  ],
  ["not between two hairpins", "q+crescendo=crescendo q+crescendo=decrescendo h", ["Forte"]],
  ["for each voice that stands out", "w+dynamics=p / w+dynamics=mp", ["Piano", "MP"]],
  ["where only the accompaniment changes", "w+dynamics=mf / h+dynamics=mf h+dynamics=p", ["MF", "Piano"]],
  [
    "for both voices where that of one would be taken for both",
    "q+dynamics=p q+dynamics=f h+dynamics=f / q+dynamics=p q+dynamics=p h+dynamics=mf",
    ["Piano", "Forte", "Piano", "Forte", "MF"],
  ],
  ["not again in the next bar", "w+dynamics=mf | w+dynamics=mf", ["MF"]],
  ["never for a word that names no level", "w+dynamics=constructor", []],
])("dynamics are written %s", (_, notation, levels) => {
  const shown = measuredBars(song(notation), "standard").flatMap((bar) => bar.effects.bands);
  expect(shown.map(({ symbol }) => symbol.kind === "glyph" && symbol.glyph)).toEqual(
    levels.map((level) => `dynamic${level}`),
  );
});

test("a left hand writes its first level where the right one has just come to another", () => {
  const piano = song("piano: q h.+dynamics=ff\nstaff: h h+dynamics=f");
  expect(drawnGlyphs(piano, "dynamicFF", "dynamicForte")).toHaveLength(2);
});

test("a left hand comes out of a hairpin as loud as the right one that leads it", () => {
  const piano = song("piano: w+dynamics=p | w+dynamics=p\nstaff: h h+crescendo=crescendo | w");
  expect(drawnGlyphs(piano, "dynamicForte")).toEqual([]);
});

test("a voice that has named no level is measured like one that is forte", () => {
  const second = "w+dynamics=mf / w+dynamics=mp";
  const named = measuredBars(song(`w+dynamics=f / w+dynamics=mf | ${second}`), "standard")[1]!;
  const unnamed = measuredBars(song(`w / w+dynamics=mf | ${second}`), "standard")[1]!;
  expect(unnamed.effects.bands).toEqual(named.effects.bands);
});

test("levels that change on every sixteenth take no room from the notes: what doesn't fit is left out", () => {
  const drums = (levels: readonly string[]) =>
    song(`drums: ${Array.from({ length: 16 }, (_, index) => `s@1${levels[index % 2]}`).join(" ")}`);
  const model = drums(["+dynamics=pp", "+dynamics=f"]);
  const widthOf = (song: SongModel) => measuredBars(song, "percussion")[0]!.minWidth;
  expect(widthOf(model)).toBe(widthOf(drums(["", ""])));
  const levels = drawn(model, { width: 60 }).filter(
    (item): item is GlyphPrimitive => item.kind === "glyph" && /^dynamic/.test(item.glyph),
  );
  expect(levels.length).toBeGreaterThan(4);
  expect(levels.length).toBeLessThan(16);
  for (const [index, level] of levels.entries()) {
    const next = levels[index + 1];
    if (!next) continue;
    expect(glyphInk(next).left).toBeGreaterThan(glyphInk(level).right + 0.2);
    expect(next.glyph).not.toBe(level.glyph);
  }
});

test("levels share a baseline and never meet, also where two voices change at once", () => {
  const model = song("s+dynamics=ppp s+dynamics=f e q h / q+dynamics=fff q h");
  const [soft, strong, other] = drawnGlyphs(model, "dynamicPPP", "dynamicForte", "dynamicFFF").toSorted(
    (a, b) => a.y - b.y || a.x - b.x,
  );
  expect(strong).toMatchObject({ glyph: "dynamicForte", y: soft!.y });
  expect(strong!.x).toBeGreaterThan(soft!.x + 4.288);
  const middleOf = ({ x, glyph }: GlyphPrimitive) => {
    const { bbox } = glyphMetrics(glyph);
    return x + (bbox.x0 + bbox.x1) / 2;
  };
  expect(middleOf(other!)).toBeCloseTo(middleOf(soft!));
  expect(other!.y).toBeGreaterThan(soft!.y + 2);
});

test("marks stand over the notes of a chord, not over its accidentals", () => {
  const [number, ...heads] = drawnGlyphs(
    song("piano: w\nguitar: w@3:1,4:1,5:4+dynamics=p"),
    "dynamicPiano",
    "accidentalSharp",
    "noteheadWhole",
  ).toSorted((a, b) => Number(b.glyph === "dynamicPiano") - Number(a.glyph === "dynamicPiano"));
  const head = heads.findLast(({ glyph }) => glyph === "noteheadWhole")!;
  expect(Math.abs(number!.x - head.x)).toBeLessThan(0.5);
});

test("marks stand over the frets, also where a head had to go to the other side of the stem", () => {
  const model = song("h@1:3,2:6+dynamics=p h@1:3,2:6+beamDirection=up+dynamics=mf");
  const levels = drawnGlyphs(model, "dynamicPiano", "dynamicMF");
  const frets = drawn(model).filter((item) => item.kind === "text" && item.text === "3");
  expect(frets).toHaveLength(2);
  for (const [index, { glyph, x }] of levels.entries()) {
    const { bbox } = glyphMetrics(glyph);
    expect(x + (bbox.x0 + bbox.x1) / 2).toBeCloseTo(
      (frets[index] as TextPrimitive).x + widthOf("3", 1.4) / 2,
    );
  }
});

test("the band of the string numbers has room for all that are stacked", () => {
  const model = song("w@2:1,3:0+showStringNumber");
  expect(measuredBars(model, "standard")[0]!.effects.above[12]).toBeCloseTo(2 * (2.156 * 0.7 + 0.4));
});

test("the strokes of a tremolo cross the stem, up or down, also on the tablature", () => {
  const model = song("q@1:5+tremoloPicking=thirtySecond q@6:3+tremoloPicking=eighth h");
  const stems = drawn(model).filter(
    (item): item is LinePrimitive => item.kind === "line" && item.thickness === 0.12,
  );
  const strokes = drawnGlyphs(model, "tremolo1", "tremolo3");
  expect(strokes).toHaveLength(4);
  for (const { x, y } of strokes) {
    const stem = stems.find((line) => Math.abs(line.x - x) < 1e-9)!;
    expect(y).toBeCloseTo((stem.y + stem.y2) / 2);
  }
});

test.each([
  ["", "one voice"],
  ["h h / ", "the lower voice"],
  ["w+tremoloPicking=eighth / ", "the lower voice under another tremolo"],
])("under a tablature, half notes have a short stem from which the tremolo of %s%s hangs", (upper) => {
  const tablature = withFields(song(`${upper}h@6:3+tremoloPicking=thirtySecond h@6:3`), {
    "tracks[0].showStandardNotation": false,
  });
  const [stem] = drawn(tablature).filter(
    (item): item is LinePrimitive => item.kind === "line" && item.thickness === 0.12,
  );
  const [strokes, ...others] = drawnGlyphs(tablature, "tremolo3");
  expect(others).toEqual([]);
  const { top, bottom } = glyphInk(strokes!);
  expect(stem!.y2 - stem!.y).toBeCloseTo(1.75);
  expect(top - stem!.y).toBeGreaterThan(1);
  expect(top).toBeLessThan(stem!.y2);
  expect(bottom - stem!.y).toBeLessThan(3.6);
});

test("the strokes of a chord's tremolo stand outside its heads", () => {
  const model = song("h@6:0,5:2,4:2+tremoloPicking=thirtySecond h");
  const [strokes] = drawnGlyphs(model, "tremolo3");
  const highest = Math.min(
    ...drawnGlyphs(model, "noteheadHalf")
      .slice(0, 3)
      .map(({ y }) => y),
  );
  expect(strokes!.y + glyphMetrics("tremolo3").bbox.y1).toBeLessThan(highest);
});

test.each([
  ["down", 1, -1],
  ["up", 1, 1],
  ["arpeggioDown", 2, -1],
  ["arpeggioUp", 2, 1],
])("the arrow of a strum %s is drawn on %i staves and points with the notes", (direction, count, way) => {
  const model = withFields(song("w@5:3,4:2,3:0,2:1"), {
    "tracks[0].bars[0].voices[0].beats[0].strum": { direction, speed: "fast" },
  });
  const items = drawn(model);
  const heads = items.filter((item) => item.kind === "path" && item.mode === "fill" && item.thickness === 0);
  expect(heads).toHaveLength(count);
  for (const head of heads) {
    const [tip, left, right] = head.kind === "path" ? head.points : [];
    expect(Math.sign(tip!.y - left!.y)).toBe(way);
    expect(left!.y).toBe(right!.y);
  }
  expect(items.filter((item) => item.kind === "curve")).toHaveLength(direction.startsWith("a") ? 2 : 0);
});
