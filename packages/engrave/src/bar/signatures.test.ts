import type { Clef, Ottava } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { glyphMetrics } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions } from "../options.ts";
import { drawn, drawnGlyphs, measuredBars, primitivesOf } from "../testing.ts";
import type { ClefContext } from "../types/context.ts";
import { measureCourtesyKeySignature, measureStandardPrefix } from "./signatures.ts";

const context = (fields: Partial<ClefContext>): ClefContext => ({
  clef: "g2",
  clefOttava: undefined,
  previousClef: "g2",
  previousClefOttava: undefined,
  keySignature: 0,
  previousKeySignature: 0,
  nextKeySignature: 0,
  pitch: { tuning: undefined, capo: 0, transposition: 0, displayTransposition: 0 },
  ...fields,
});

const keyOf = ({ accidentals }: { accidentals: readonly { glyph: string; steps: number }[] }) =>
  accidentals.map(({ glyph, steps }) => `${glyph.replace("accidental", "")} ${steps}`).join(", ");

test.each<[Clef, Ottava | undefined, string, object | null]>([
  ["g2", undefined, "gClef", null],
  ["g2", "8vb", "gClef8vb", null],
  ["c4", "15ma", "cClef", { glyph: "clef15", above: true }],
  ["neutral", "8vb", "unpitchedPercussionClef1", { glyph: "clef8", above: false }],
  ["constructor" as Clef, undefined, "gClef", null],
])("clef %s with ottava %s", (clef, clefOttava, glyph, ottava) => {
  expect(measureStandardPrefix(context({ clef, clefOttava }), 5).clef).toMatchObject({ glyph, ottava });
});

test.each<[string, Partial<ClefContext>, string]>([
  ["sharps", { keySignature: 3 }, "Sharp 0, Sharp 3, Sharp -1"],
  ["flats under a bass clef", { keySignature: -2, clef: "f4" }, "Flat 6, Flat 3"],
  ["from sharps to a flat: no naturals", { keySignature: -1, previousKeySignature: 3 }, "Flat 4"],
  ["back to C: naturals alone", { previousKeySignature: 2 }, "Natural 0, Natural 3"],
])("key signature: %s", (_, fields, expected) => {
  expect(keyOf(measureStandardPrefix(context(fields), 5).keySignature)).toBe(expected);
});

test("inside a system only a change is shown, and a new clef repeats the key", () => {
  const shown = (fields: Partial<ClefContext>) => {
    const prefix = measureStandardPrefix(context({ previousKeySignature: 2, keySignature: 2, ...fields }), 5);
    expect(prefix.widthAtSystemHead).toBeCloseTo(prefix.clef.width + prefix.keySignature.width);
    return [prefix.clefInSystem, prefix.keySignatureInSystem];
  };
  expect(shown({})).toEqual([false, false]);
  expect(shown({ keySignature: 1 })).toEqual([false, true]);
  expect(shown({ previousClef: "f4" })).toEqual([true, true]);
  expect(shown({ previousClefOttava: "8vb" })).toEqual([true, true]);
});

test("a new key is announced at the end of the bar before", () => {
  const courtesy = (next: number | undefined) =>
    measureCourtesyKeySignature(context({ keySignature: 1, nextKeySignature: next }));
  expect(courtesy(undefined)).toBeNull();
  expect(courtesy(1)).toBeNull();
  expect(keyOf(courtesy(0)!)).toBe("Natural 0");
});

test("clefs stand under each other at the start of a line, also a new one beside a key", () => {
  const model = withFields(song("piano: w | w\npiano: w | w\ndrums: w | w"), {
    systemBreaks: [1],
    "tracks[0].bars[0].keySignature": { accidentals: 4, mode: "major" },
    "tracks[1].bars[0].clef": "f4",
  });
  const clefs = drawnGlyphs(model, "gClef", "fClef", "unpitchedPercussionClef1");
  expect(clefs.map(({ glyph }) => glyph[0]).join("")).toBe("gfuggu");
  for (const line of [clefs.slice(0, 3), clefs.slice(3)]) {
    expect(new Set(line.map(({ x }) => x)).size).toBe(1);
  }
  expect(clefs[3]!.x).toBeLessThan(clefs[0]!.x + 0.1);
});

test("drums have the neutral clef, or the one that was chosen", () => {
  const model = withFields(song("drums: w | w"), { "tracks[0].bars[1].clef": "f4" });
  expect(drawnGlyphs(model, "unpitchedPercussionClef1", "fClef").map(({ glyph }) => glyph)).toEqual([
    "unpitchedPercussionClef1",
    "fClef",
  ]);
});

test("a new metre is announced at the end of the line before", () => {
  const metres = (width: number) =>
    drawn(song("piano: w | w | 3/4 h."), { width }).filter(
      (item) => item.kind === "glyph" && item.glyph === "timeSig3",
    );
  expect(metres(400)).toHaveLength(1);
  expect(metres(30)).toHaveLength(2);
});

test("only a bar that closes a system makes room for the next key", () => {
  const model = withFields(song("w | w"), {
    "tracks[0].bars[1].keySignature": { accidentals: 4, mode: "major" },
  });
  const [first, second] = measuredBars(model, "standard");
  expect(first!.courtesyWidth).toBeGreaterThan(4);
  expect(second!.courtesyWidth).toBe(0);
});

test("a system is high enough for clefs and for keys that change in it", () => {
  const model = withFields(song("piano: q@C4 q@E4 q@G4 q@C4 | w@E4"), {
    barNumberDisplay: "hide",
    "tracks[0].bars[1].keySignature": { accidentals: 4, mode: "major" },
  });
  const { document } = engrave(model, defaultEngraveOptions({ width: 800 }));
  const [system] = document.systems;
  const reach = primitivesOf(document).flatMap((item) => {
    if (item.kind !== "glyph") return [];
    const { bbox } = glyphMetrics(item.glyph);
    return [item.y + bbox.y0 * item.size, item.y + bbox.y1 * item.size];
  });
  expect(Math.min(...reach)).toBeGreaterThanOrEqual(system!.y - system!.originY - 1e-9);
  expect(Math.max(...reach)).toBeLessThanOrEqual(system!.y - system!.originY + system!.height + 1e-9);
});

const signatureOf = (notation: string, bar = 0) => {
  const measured = measuredBars(song(notation), "tab")[bar]!;
  return measured.timeSignature && { ...measured.timeSignature, width: undefined };
};

test.each([
  ["4/4 +timeSignatureCommon w", "common", false],
  ["2/2 +timeSignatureCommon w", "cut", false],
  ["3/4 +timeSignatureCommon h.", "digits", false],
  ["4/4 +timeSignatureCommon +isFreeTime w", "common", true],
])("%s is written as %s", (notation, symbol, parenthesized) => {
  expect(signatureOf(notation)).toMatchObject({ symbol, parenthesized, scale: 1 });
});

test("a signature that goes on is not repeated", () => {
  expect(signatureOf("3/4 h. | h.", 1)).toBeNull();
});

test("digits shrink with the staff, but stay readable on a single line", () => {
  expect(signatureOf("bass: 3/4 h.")).toMatchObject({ scale: 0.75, numerator: "3", denominator: "4" });
  const single = withFields(song("drums: 3/4 h."), { "tracks[0].standardNotationLineCount": 1 });
  expect(measuredBars(single, "percussion")[0]!.timeSignature).toMatchObject({ scale: 1 });
});

test("the denominator stands centred under a wider numerator", () => {
  const glyphs = drawnGlyphs(song("piano: 12/8 w."), "timeSig1", "timeSig2", "timeSig8");
  const [one, two, eight] = glyphs;
  expect(one!.y).toBe(two!.y);
  expect(eight!.y - one!.y).toBe(2);
  expect(eight!.x).toBeGreaterThan(one!.x);
  expect(eight!.x).toBeLessThan(two!.x);
});

test("a 4/4 that has been in force for long is written where it becomes a C, and once", () => {
  const model = song("w | w | +timeSignatureCommon w | +timeSignatureCommon w");
  expect(drawnGlyphs(model, "timeSigCommon")).toHaveLength(2);
});
