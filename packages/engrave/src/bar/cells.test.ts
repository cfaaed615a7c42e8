import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawn, drawnGlyphs, measuredBars } from "../testing.ts";

/** Steps of glyphs on the first staff, whose top line is at `top`. */
const stepsOf = (notation: string, name: Parameters<typeof drawnGlyphs>[1]) => {
  const model = song(notation);
  const top = Math.min(
    ...drawn(model).flatMap((item) =>
      item.kind === "line" && item.role === "staffLine" && item.x2 - item.x > 50 ? item.y : [],
    ),
  );
  return drawnGlyphs(model, name).map((item) => Math.round((item.y - top) * 2));
};

const ledgerCount = (notation: string) =>
  drawn(song(notation)).filter((item) => item.kind === "line" && item.role === "staffLine").length - 5;

test.each([
  ["a head above the staff, on a space", "piano: w@B5", 1],
  ["a head below the staff, on a line", "piano: w@A3", 2],
  ["middle C", "piano: w@C4", 1],
  ["the space under the staff", "piano: w@D4", 0],
])("ledger lines of %s", (_, notation, count) => expect(ledgerCount(notation)).toBe(count));

test("a ledger line is as long as the heads that need it", () => {
  const widthsOf = (notation: string) =>
    drawn(song(notation)).flatMap((item) =>
      item.kind === "line" && item.role === "staffLine" && item.x2 - item.x < 50 ? [item.x2 - item.x] : [],
    );
  const [one, two] = [1.18 + 0.8, 2 * 1.18 + 0.8];
  expect(widthsOf("piano: h@A5,G5")).toEqual([expect.closeTo(one)]);
  expect(widthsOf("piano: h@A5,B5")).toEqual([expect.closeTo(two)]);
  expect(widthsOf("piano: h@B5,C6")).toEqual([expect.closeTo(two), expect.closeTo(one)]);
});

test("the ledger lines of close notes don't join", () => {
  const crowded = song(`piano: ${"x@C4 ".repeat(64)}`);
  const ledgers = drawn(crowded, { width: 10, layoutMode: "horizontal" }).flatMap((item) =>
    item.kind === "line" && item.role === "staffLine" && item.x2 - item.x < 3 ? [item] : [],
  );
  expect(ledgers).toHaveLength(64);
  for (const [index, { x2 }] of ledgers.slice(0, -1).entries()) {
    expect(ledgers[index + 1]!.x - x2).toBeGreaterThan(0.1);
  }
});

test("ledger lines lie beneath all heads of their bar", () => {
  const items = drawn(song("piano: h@C4 h@C4"));
  const lastLedger = items.findLastIndex((item) => item.kind === "line" && item.role === "staffLine");
  expect(items.findIndex((item) => item.kind === "glyph" && item.glyph === "noteheadHalf")).toBeGreaterThan(
    lastLedger,
  );
});

test.each([
  ["a head in a space", "piano: h.@C5", [3]],
  ["a head on a line: above it", "piano: h.@B4", [3]],
  ["neighbours: each in a space", "piano: h.@B4,C5", [3, 5]],
  ["a rest", "piano: rh.", [3]],
])("dots of %s", (_, notation, steps) => expect(stepsOf(notation, "augmentationDot")).toEqual(steps));

test("no line of the staff runs through a finger", () => {
  const left = "tracks[0].bars[0].voices[0].beats[0].notes[0].fingering";
  const model = withFields(song("piano: h@B4 h"), { [left]: { left: "index" } });
  const [finger] = drawnGlyphs(model, "fingering1");
  const at = finger!.x + 0.3;
  const crossing = drawn(model).filter(
    (item) =>
      item.kind === "line" &&
      item.role === "staffLine" &&
      item.x < at &&
      item.x2 > at &&
      Math.abs(item.y - (finger!.y - 0.6)) < 0.5,
  );
  expect(crossing).toEqual([]);
});

test("dots stand behind the heads of all voices", () => {
  const items = drawnGlyphs(song("piano: h.@B4 q / h@A4 h"), "noteheadHalf", "augmentationDot");
  const [dot] = items.filter((item) => item.glyph === "augmentationDot");
  const heads = items.filter((item) => item.glyph === "noteheadHalf").slice(0, 2);
  expect(dot!.x).toBeGreaterThan(Math.max(...heads.map((head) => head.x)) + 1.18);
});

test("articulations stand beyond the heads, away from the stem", () => {
  const up = drawnGlyphs(song("piano: h@F4,A4+isStaccato"), "noteheadHalf", "articStaccatoBelow");
  expect(up.at(-1)!.y).toBeGreaterThan(Math.max(...up.slice(0, 2).map((item) => item.y)) + 0.5);
  expect(drawnGlyphs(song("piano: h@D5+isStaccato"), "articStaccatoAbove")).toHaveLength(1);
});

test.each([
  ["piano: h@D5+isStaccato", "articStaccatoAbove", [-1]],
  ["piano: h@C5+accent=tenuto", "articTenutoAbove", [1]],
  ["piano: h@A4+isStaccato", "articStaccatoBelow", [7]],
] as const)("a small articulation stands in a space: %s", (notation, name, steps) =>
  expect(stepsOf(notation, name)).toEqual(steps),
);

test("parentheses close after a displaced head", () => {
  const items = drawnGlyphs(song("piano: h@F4,G4+isGhost"), "noteheadHalf", "noteheadParenthesisRight");
  const rightOf = (glyph: string) =>
    Math.max(...items.filter((item) => item.glyph === glyph).map((item) => item.x));
  expect(rightOf("noteheadParenthesisRight")).toBeGreaterThan(rightOf("noteheadHalf") + 1);
});

test("parentheses stand close around their own head, also where others of the chord are displaced", () => {
  const model = withFields(song("drums: h@0,1,3"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[2].isGhost": true,
  });
  const [left, right] = drawnGlyphs(model, "noteheadParenthesisLeft", "noteheadParenthesisRight");
  expect(right!.x - left!.x).toBeLessThan(2.5);
});

test("the picture of a cymbal stands over the staff, hardly wider than its head", () => {
  const snare = "tracks[0].percussionArticulations[3]";
  const model = withFields(song("drums: q@3"), {
    [`${snare}.techniqueSymbol`]: "PictEdgeOfCymbal",
    [`${snare}.techniqueSymbolPlacement`]: "above",
  });
  const [picture, head] = drawnGlyphs(model, "pictEdgeOfCymbal", "noteheadBlack").toSorted(
    (a, b) => a.y - b.y,
  );
  expect(head!.y - picture!.y).toBeGreaterThan(1.5);
  expect(picture!.size).toBeLessThan(0.5);
});

test("a note that starts bent shows the fretted pitch before it, small and in parentheses", () => {
  const points = [
    { offset: 0, quarterTones: 4 },
    { offset: 60, quarterTones: 4 },
  ];
  const model = withFields(song("w@1:0"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[0].bend": { type: "prebend", points },
  });
  const [left, small, right] = drawnGlyphs(
    model,
    "noteheadParenthesisLeft",
    "noteheadBlack",
    "noteheadParenthesisRight",
  );
  expect(small).toMatchObject({ size: 0.75, y: left!.y });
  expect(right!.x).toBeGreaterThan(small!.x);
});

test.each([
  ["on a line, behind its flag", "G4", true],
  ["in a space, below the flag", "F4", false],
])("the dot of a lone eighth %s", (_, pitch, isBehind) => {
  const model = song(`piano: e.@${pitch} rs q h`);
  const [[flag], [dot]] = [drawnGlyphs(model, "flag8thUp"), drawnGlyphs(model, "augmentationDot")];
  expect(dot!.x > flag!.x + 1).toBe(isBehind);
});

test.each([
  ["stem", "q@6:3~ ~h.", 0.4],
  ["flag", "q@6:3~ ~e. rs h", 1.6],
  ["stem, over its beam", "q@6:3~ ~e. s@6:4 h", 0.4],
])("on tablature, the dot of a tied note without a number stands beside its %s", (_, notation, distance) => {
  const model = withFields(song(notation), { "tracks[0].showStandardNotation": false });
  const [dot, ...others] = drawnGlyphs(model, "augmentationDot");
  const stems = drawn(model).flatMap((item) =>
    item.kind === "line" && item.x === item.x2 && item.y > 7.6 ? [item] : [],
  );
  const stem = stems[1]!;
  expect(others).toEqual([]);
  expect(dot!.x - stem.x).toBeCloseTo(distance, 1);
  expect(dot!.y).toBeGreaterThan(stem.y + 0.2);
  expect(dot!.y).toBeLessThan(stem.y2 - 0.7);
});

test("dead slaps show their rhythm under the tablature, although files write them as rests", () => {
  const slap = { duration: "eighth", dots: 1, isRest: true, deadSlapped: true, notes: [] };
  const beats = [slap, { ...slap, duration: "sixteenth", dots: undefined }, { duration: "half", notes: [] }];
  const model = withFields(song("w"), {
    "tracks[0].showStandardNotation": false,
    "tracks[0].bars[0].voices[0].beats": beats,
  });
  const beams = drawn(model).filter((item) => item.kind === "path" && item.mode === "fill");
  expect(beams).toHaveLength(2);
  expect(drawnGlyphs(model, "augmentationDot")).toHaveLength(1);
  expect(drawnGlyphs(model, "rest8th", "rest16th")).toEqual([]);
});

test.each([
  ["a tablature keeps room for its stems", "h h", "tab", { above: 0, below: 4.9 }],
  ["and for the numbers of tuplets", "3(h h h)", "tab", { above: 0, below: 6.8 }],
  ["and for all flags of a lone note", "x", "tab", { above: 0, below: 0.9 + 3.5 + 1.5 }],
  ["whole notes have none", "w", "tab", { above: 0, below: 0 }],
  ["a high note's stem still reaches the middle line", "piano: h@E6", "standard", { above: 3.5, below: 0 }],
] as const)("%s", (_, notation, kind, { above, below }) => {
  const { verticalExtent } = measuredBars(song(notation), kind)[0]!;
  expect(verticalExtent.above[0]).toBeCloseTo(above);
  expect(verticalExtent.below[0]).toBeCloseTo(below, 1);
});

test("a tablature keeps room for the stem of a grace note before a whole note", () => {
  const grace = { duration: "sixteenth", type: "beforeBeat", notes: [{ string: 1, fret: 3 }] };
  const model = withFields(song("w"), { "tracks[0].bars[0].voices[0].beats[0].grace": grace });
  const [bar] = measuredBars(model, "tab");
  expect(bar!.verticalExtent.below[0]).toBeGreaterThan(0.9 + 0.75 * 3.5);
});
