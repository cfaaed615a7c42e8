import type { Bend, BendType, SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { glyphAdvance, type Primitive, type TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, widthOf } from "../testing.ts";

const bend = (type: BendType, ...points: readonly (readonly [number, number])[]) => ({
  type,
  points: points.map(([offset, quarterTones]) => ({ offset, quarterTones })),
});
const FULL = bend("bend", [0, 0], [60, 4]);

/** Notes of the first bar with bends, by their place in a voice of it. */
const bent = (
  model: SongModel,
  bends: Record<string, unknown>,
  shown: "tab" | "standard",
  voice = 0,
): SongModel =>
  withFields(model, {
    [`tracks[0].${shown === "tab" ? "showStandardNotation" : "showTablature"}`]: false,
    ...Object.fromEntries(
      Object.entries(bends).map(([place, value]) => {
        const [beat, note] = place.split(".");
        return [`tracks[0].bars[0].voices[${voice}].beats[${beat}].notes[${note}].bend`, value];
      }),
    ),
  });

const arrowHeads = (primitives: readonly Primitive[]) =>
  primitives.flatMap((item) => (item.kind === "path" && item.mode === "fill" ? [item.points] : []));
const values = (primitives: readonly Primitive[]) =>
  primitives.filter((item) => item.kind === "text" && /full|[¼½¾]/.test(item.text)) as Extract<
    Primitive,
    { kind: "text" }
  >[];

test.each<[BendType, readonly (readonly [number, number])[], string]>([
  [
    "bend",
    [
      [0, 0],
      [60, 4],
    ],
    "up full",
  ],
  [
    "bendRelease",
    [
      [0, 0],
      [30, 2],
      [60, 0],
    ],
    "up ½, down",
  ],
  [
    "prebend",
    [
      [0, 6],
      [60, 6],
    ],
    "up 1½",
  ],
  [
    "prebendRelease",
    [
      [0, 4],
      [60, 0],
    ],
    "up full, down",
  ],
  [
    "prebendRelease",
    [
      [0, 4],
      [30, 4],
      [60, 0],
    ],
    "up full, down",
  ],
  [
    "prebendBend",
    [
      [0, 2],
      [60, 5],
    ],
    "up ½, up 1¼",
  ],
])("a %s through %j shows: %s", (type, points, expected) => {
  const primitives = drawn(bent(song("w@3:7"), { "0.0": bend(type, ...points) }, "tab"));
  const labels = values(primitives);
  const arrows = arrowHeads(primitives).map(([tip, base]) => {
    const label = labels.find(({ x }) => x === tip!.x);
    return tip!.y < base!.y ? `up ${label?.text}` : "down";
  });
  expect(arrows.join(", ")).toBe(expected);
});

test.each([
  [4, 2, "full ½"],
  [2, 4, "½ full"],
  [4, 4, "full"],
])("strings bent together by %i and %i quarter tones share an arrow under %s", (upper, lower, expected) => {
  const [high, low] = [upper, lower].map((height) => bend("bend", [0, 0], [60, height]));
  const primitives = drawn(bent(song("w@2:8,3:7"), { "0.0": high, "0.1": low }, "tab"));
  expect(arrowHeads(primitives)).toHaveLength(1);
  const downwards = values(primitives).toSorted((a, b) => a.y - b.y);
  expect(downwards.map(({ text }) => text).join(" ")).toBe(expected);
  const curves = primitives.filter((item) => item.kind === "curve");
  expect(new Set(curves.map((curve) => curve.start.y)).size).toBe(2);
  expect(new Set(curves.map((curve) => curve.segments[0]!.to.y)).size).toBe(1);
});

test("on a staff with noteheads they do so as well", () => {
  const primitives = drawn(bent(song("w@2:8,3:7"), { "0.0": FULL, "0.1": FULL }, "standard"));
  expect(arrowHeads(primitives)).toHaveLength(1);
  expect(values(primitives).map(({ text }) => text)).toEqual(["full"]);
});

test.each([
  ["its notes", "e@4:5 e@5:7 q h", { "0.0": FULL, "1.0": FULL }, 0],
  ["another voice", "e@4:5 e@4:5 q h / w@4:3 ", { "0.0": FULL }, 1],
])("a beam stands above the bends of %s", (_, text, bends, voice) => {
  const primitives = drawn(bent(song(text), bends, "standard", voice));
  const beam = primitives.find(
    (item) => item.kind === "path" && item.mode === "fill" && item.points.length === 4,
  );
  const lowest = Math.max(...(beam?.kind === "path" ? beam.points.map(({ y }) => y) : []));
  for (const label of values(primitives)) expect(label.y - label.size / 2).toBeGreaterThan(lowest);
});

test("no stem runs through the value of a note that is bent before it sounds", () => {
  const prebend = bend("prebend", [0, 4], [60, 4]);
  const primitives = drawn(bent(song("h@5:3 h"), { "0.0": prebend }, "standard"));
  const [label] = values(primitives);
  const [, stem] = primitives
    .flatMap((item) => (item.kind === "line" && item.role === "main" && item.x === item.x2 ? [item.x] : []))
    .sort((a, b) => a - b);
  // The arrow is the first upright line.
  expect(label!.x + widthOf("full") / 2).toBeLessThan(stem!);
});

test("the small head of a bent pitch above the staff has ledger lines of its own", () => {
  const primitives = drawn(bent(song("w@1:15"), { "0.0": FULL }, "standard"));
  const ledgers = primitives.flatMap((item) =>
    item.kind === "line" && item.role === "staffLine" && item.x2 - item.x < 50 ? [item.x] : [],
  );
  expect(new Set(ledgers).size).toBe(2);
});

test("values of neighbouring bends do not cover each other", () => {
  const prebend = bend("prebend", [0, 4], [60, 4]);
  const labels = values(drawn(bent(song("t@3:7 t t t"), { "0.0": FULL, "1.0": prebend }, "tab")));
  expect(labels[1]!.x - labels[0]!.x).toBeGreaterThan(widthOf("full"));
});

test("a bend by a quarter tone rises visibly, and one held for a moment leaves no dash but what leads to its release", () => {
  const lines = (shape: Bend) => {
    const items = drawn(bent(song("q@1:7 q h"), { "0.0": shape }, "tab"), { width: 40 });
    const curve = items.find((item) => item.kind === "curve");
    const dashes = items.filter((item) => item.kind === "line" && item.role === "main" && item.y === item.y2);
    return { rise: curve?.kind === "curve" ? curve.start.y - curve.segments[0]!.to.y : 0, dashes };
  };
  expect(lines(bend("bend", [0, 0], [60, 1])).rise).toBeGreaterThan(0.9);
  expect(lines(bend("custom", [0, 0], [55, 4], [60, 4])).dashes).toEqual([]);
  expect(lines(bend("bendRelease", [0, 0], [25, 4], [35, 4], [60, 0])).dashes).toHaveLength(1);
});

test("no staff line crosses out a value", () => {
  const items = drawn(bent(song("w@4:2"), { "0.0": FULL }, "standard"));
  const [value] = values(items);
  const crossed = items.filter(
    (item) =>
      item.kind === "line" &&
      item.role === "staffLine" &&
      Math.abs(item.y - value!.y) < 0.35 * value!.size &&
      item.x < value!.x &&
      item.x2 > value!.x,
  );
  expect(crossed).toEqual([]);
});

test("a release over a tie keeps right of a stem that points up", () => {
  const release = bend("release", [0, 4], [60, 0]);
  const items = drawn(bent(song("h@4:2~ ~h"), { "0.0": FULL, "1.0": release }, "standard"));
  const curve = items.findLast((item) => item.kind === "curve" && item.mode === "stroke")!;
  const stems = items.flatMap((item) => (item.kind === "line" && item.thickness === 0.12 ? [item.x] : []));
  expect(curve.kind === "curve" && curve.start.x).toBeGreaterThan(Math.max(...stems));
});

test("a held bend goes on in dashes from a tie whose fret is not written", () => {
  const hold = bend("hold", [0, 4], [60, 4]);
  const primitives = drawn(bent(song("h@3:7~ ~h"), { "0.0": FULL, "1.0": hold }, "tab"));
  const tip = arrowHeads(primitives)[0]![0]!;
  const dashes = primitives.filter((item) => item.kind === "line" && item.y === tip.y && item.x > tip.x);
  expect(dashes.length).toBeGreaterThan(3);
  expect(arrowHeads(primitives)).toHaveLength(1);
});

test.each([
  ["a bend by a half step", bend("bend", [0, 0], [60, 2])],
  ["a release", bend("bendRelease", [0, 0], [20, 4], [40, 4], [60, 0])],
])("the small heads of %s stand clear of the notes around them", (_, shape) => {
  const model = bent(song("s@3:7 s s s s s s s s s s s s s s s"), { "0.0": shape }, "standard");
  const primitives = drawn(model, { layoutMode: "horizontal", width: 10 });
  const signs = primitives.filter(
    (item) => item.kind === "glyph" && /^(notehead|accidental)/.test(item.glyph),
  );
  const spans = signs
    .flatMap((item) => (item.kind === "glyph" ? [item] : []))
    .map(({ x, glyph, size }) => ({ x, end: x + glyphAdvance(glyph) * size }))
    .sort((a, b) => a.x - b.x);
  expect(spans.length).toBeGreaterThan(16);
  for (const [index, { x }] of spans.entries()) {
    if (index > 0) expect(x).toBeGreaterThan(spans[index - 1]!.end);
  }
});

test("the small head of a held bend stands under its arrow, its ledger lines off the bar line", () => {
  const held = bend("bend", [0, 0], [15, 4], [60, 4]);
  const primitives = drawn(bent(song("h. q@1:15"), { "1.0": held }, "standard"));
  const tip = arrowHeads(primitives)[0]![0]!;
  const small = primitives.find(
    (item) => item.kind === "glyph" && item.glyph === "noteheadBlack" && item.size === 0.75,
  );
  expect(small?.kind === "glyph" && small.x + (1.18 * 0.75) / 2).toBeCloseTo(tip.x);
  const ledgerEnds = primitives.flatMap((item) =>
    item.kind === "line" && item.x < tip.x && item.x2 > tip.x && item.x2 - item.x < 5 ? [item.x2] : [],
  );
  const barLines = primitives.flatMap((item) =>
    item.role === "barSeparator" && "x" in item ? [item.x] : [],
  );
  expect(ledgerEnds.length).toBeGreaterThan(0);
  for (const barLine of barLines.filter((x) => x > tip.x)) {
    expect(barLine - Math.max(...ledgerEnds)).toBeGreaterThan(0.2);
  }
});

test.each([
  ["soon", [5, 10]],
  ["late", [50, 55]],
])("small heads of a bend that moves %s stand apart from each other and from their note", (_, [up, down]) => {
  const shape = bend("bendRelease", [0, 0], [up!, 4], [down!, 0]);
  const primitives = drawn(bent(song("h.@3:7 q"), { "0.0": shape }, "standard"));
  const heads = primitives
    .flatMap((item) => (item.kind === "glyph" && item.glyph.startsWith("notehead") ? [item] : []))
    .sort((a, b) => a.x - b.x);
  expect(heads).toHaveLength(4);
  for (const [index, { x }] of heads.entries()) {
    const before = heads[index - 1];
    if (before) expect(x).toBeGreaterThan(before.x + glyphAdvance(before.glyph) * before.size);
  }
});

test.each([
  ["however near", 20, 1],
  ["or far", 60, 2],
])("the curve of a bend leaves out the accidental of its small head, %s it is", (_, width, pieces) => {
  const model = bent(song("h@4:9 h"), { "0.0": FULL }, "standard");
  const primitives = drawn(model, { layoutMode: "horizontal", width });
  const sharp = primitives.find((item) => item.kind === "glyph" && item.glyph === "accidentalSharp");
  const curves = primitives.filter((item) => item.kind === "curve");
  if (sharp?.kind !== "glyph") throw new Error("no accidental");
  const right = sharp.x + glyphAdvance("accidentalSharp") * sharp.size;
  expect(curves).toHaveLength(pieces);
  for (const { start, segments } of curves) {
    expect(start.x >= right || segments[0]!.to.x <= sharp.x).toBe(true);
  }
});

test("the curve of a dotted note begins behind the dot", () => {
  const primitives = drawn(bent(song("h.@2:8 q"), { "0.0": FULL }, "standard"));
  const dot = primitives.find((item) => item.kind === "glyph" && item.glyph === "augmentationDot");
  const curve = primitives.find((item) => item.kind === "curve");
  expect(curve!.start.x).toBeGreaterThan((dot as { readonly x: number }).x + glyphAdvance("augmentationDot"));
});

test("the arrow of a bent fret passes beside the frets above it", () => {
  const primitives = drawn(bent(song("h@1:5,2:5,3:5"), { "0.2": bend("prebend", [0, 4], [60, 4]) }, "tab"));
  const frets = primitives.flatMap((item) => (item.kind === "text" && item.text === "5" ? [item.x] : []));
  const [arrow] = arrowHeads(primitives);
  expect(arrow![0]!.x).toBeGreaterThan(Math.max(...frets) + widthOf("5", 1.4));
});

test.each([
  ["a bend and its release", "q@3:17", "bendRelease", [0, 30, 60], [0, 4, 0]],
  ["those of an artificial harmonic", "q@3:17+harmonic=artificial", "bendRelease", [0, 30, 60], [0, 4, 0]],
  ["a note that is struck bent", "q@3:17", "prebendRelease", [0, 60], [4, 0]],
] as const)("between close frets, the arrows of %s stand apart", (_, first, type, offsets, values) => {
  const shape = bend(type, ...offsets.map((offset, index) => [offset, values[index]!] as const));
  const model = bent(song(`${first} q@3:9 q q`), { "0.0": shape }, "tab");
  const primitives = drawn(model, { layoutMode: "horizontal", width: 10 });
  const [up, down] = arrowHeads(primitives).map((points) => points.map(({ x }) => x));
  const [fret, next] = ["17", "9"].map(
    (text) => primitives.find((item) => item.kind === "text" && item.text === text) as TextPrimitive,
  );
  expect(Math.min(...down!)).toBeGreaterThan(Math.max(...up!, fret!.x + widthOf("17", 1.4)) - 0.1);
  expect(Math.max(...down!)).toBeLessThan(next!.x);
});

test("the arrow of a bent grace note rises beside its fret, not through it", () => {
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 2, fret: 8, bend: FULL }] };
  const fields = {
    "tracks[0].bars[0].voices[0].beats[1].grace": grace,
    "tracks[0].showStandardNotation": false,
  };
  const model = withFields(song("q@2:5 q@2:9 q q"), fields);
  const primitives = drawn(model, { layoutMode: "horizontal", width: 10 });
  const fret = primitives.find((item) => item.kind === "text" && item.text === "8") as TextPrimitive;
  const [arrow] = arrowHeads(primitives);
  expect(arrow![0]!.x).toBeGreaterThan(fret.x + widthOf("8", fret.size) + 0.3);
});

test("strings that begin bent move in one line", () => {
  const release = bend("release", [0, 4], [60, 0]);
  const struck = bend("prebendRelease", [0, 4], [60, 0]);
  const model = bent(
    song("h@2:5,3:7~ ~h"),
    { "0.0": struck, "0.1": struck, "1.0": release, "1.1": release },
    "tab",
  );
  expect(drawn(model).filter((item) => item.kind === "curve")).toHaveLength(2);
});

test("a bend or slide on an artificial harmonic begins behind the fret that sounds", () => {
  const model = bent(
    song("h@3:7+harmonic=artificial h@3:7+harmonic=artificial+slide=shift | w@3:9"),
    { "0.0": FULL },
    "tab",
  );
  const primitives = drawn(model);
  const sounding = primitives.flatMap((item) => (item.kind === "text" && item.text === "19" ? [item.x] : []));
  const [curve] = primitives.flatMap((item) => (item.kind === "curve" ? [item.start.x] : []));
  const slides = primitives.flatMap((item) =>
    item.kind === "line" && item.y !== item.y2 && item.x !== item.x2 ? [item.x] : [],
  );
  expect(sounding).toHaveLength(2);
  expect(curve).toBeGreaterThan(sounding[0]! + 1.3);
  expect(slides).toEqual([expect.toSatisfy((x: number) => x > sounding[1]! + 1.3)]);
});

test("rhythm slashes show no bends", () => {
  const shown = { "tracks[0].showStandardNotation": false, "tracks[0].showSlash": true };
  const model = withFields(bent(song("q@1:8 q h"), { "0.0": FULL }, "tab"), shown);
  expect(values(drawn(model)).map(({ text }) => text)).toEqual(["full"]);
});
