import { song, withFields } from "@quavrelle/model/testing";
import { type GlyphPrimitive, glyphAdvance, placedPrimitives } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions } from "../options.ts";
import { drawn, drawnGlyphs } from "../testing.ts";
import type { StaffKind } from "../types/context.ts";

/** The rests on one staff of a song, each with its line down from the top one: "Whole 1, Quarter 2". */
function restsOn(kind: StaffKind, source: string, fields: Readonly<Record<string, unknown>> = {}): string {
  const { document } = engrave(withFields(song(source), fields), defaultEngraveOptions({ width: 2000 }));
  const { originY, segments } = document.systems[0]!;
  const staff = document.hitIndex.systems[0]!.staves.find((candidate) => candidate.kind === kind)!;
  const rests: string[] = [];
  for (const primitive of placedPrimitives(segments)) {
    if (primitive.kind !== "glyph" || !primitive.glyph.startsWith("rest")) continue;
    const y = originY + primitive.y;
    if (y < staff.top || y > staff.bottom) continue;
    const line = (y - staff.lineTop) / staff.lineGap;
    rests.push(`${primitive.glyph.slice("rest".length)} ${Number(line.toFixed(3))}`);
  }
  return rests.join(", ");
}

test.each<[string, StaffKind, string, string, Record<string, unknown>?]>([
  [
    "the whole rest hangs, the others stand in the middle",
    "standard",
    "rw | rh rq re rs s",
    "Whole 1, Half 2, Quarter 2, 8th 2, 16th 2",
  ],
  ["on tablature, too, one hangs and one stands", "tab", "rw | rh h | rq h.", "Whole 2, Half 3, Quarter 2.5"],
  [
    "also on a staff of four lines",
    "percussion",
    "drums: rw | rh q q",
    "Whole 1, Half 2",
    { "tracks[0].standardNotationLineCount": 4 },
  ],
  [
    "and on the one line of slashes",
    "slash",
    "rw | rh h",
    "Whole 2, Half 2",
    { "tracks[0].showSlash": true },
  ],
  ["two voices rest apart", "standard", "rh h / h@6:0 rh", "Half 1, Half 3"],
  ["a rest moves clear of the other voice's notes", "standard", "rq q h / q@1:0 q h", "Quarter -2"],
  ["and of its rests", "standard", "rq h. / re e@6:0 h@6:0", "Quarter 1, 8th 4"],
  ["equal rests of two voices are one", "standard", "rq h. / rq h.@6:0", "Quarter 2"],
  ["and of their stems", "standard", "q@5:0 h. / rq h.@6:0", "Quarter 9"],
  ["a rest moves off the beam that spans it", "standard", "s@1:0 rs s s q h", "16th 0"],
  ["a rest stays among the frets, off the stems below", "tab", "w@1:0,5:3 / re e h.", "8th 2.5"],
  [
    "a voice that only rests stays hidden when asked to",
    "standard",
    "w / rw",
    "",
    { hideUselessRests: true },
  ],
  ["but on tablature", "tab", "w / rw", "Whole 3", { hideUselessRests: true }],
  ["a bar without beats", "standard", "w | | w", "Whole 1"],
  ["a silent bar has one in any metre", "tab", "6/8 rh rq | 5/4 rh. rh / 3(rh rh rh) rq", "Whole 2, Whole 2"],
  ["but not one that is still too short", "standard", "rq rq", "Quarter 2, Quarter 2"],
  ["a simile mark stands for its bar", "standard", "w | rw +simileMark=simple", ""],
])("rests: %s", (_, kind, source, rests, fields) => expect(restsOn(kind, source, fields)).toBe(rests));

test("a whole rest off the staff hangs from a line of its own", () => {
  const model = song("piano: rw / w@F5");
  const [rest] = drawnGlyphs(model, "restWhole");
  const lines = drawn(model).flatMap((item) => (item.kind === "line" && item.y === rest!.y ? [item] : []));
  expect(lines.map(({ x, x2 }) => [x - rest!.x, x2 - rest!.x])).toEqual([
    [expect.closeTo(-0.4), expect.closeTo(1.532)],
  ]);
});

test.each(["", "rw", "rw / rw", "3/4 rh."])("the rest of a whole bar stands in its middle: %s", (bar) => {
  const items = drawn(song(`piano: w | ${bar} | w`));
  const lines = items.flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item.x] : [],
  );
  const [left, right] = lines.toSorted((a, b) => a - b).slice(1);
  const rest = items.find((item) => item.kind === "glyph" && item.glyph.startsWith("rest")) as GlyphPrimitive;
  const signature = items.findLast((item) => item.kind === "glyph" && item.glyph === "timeSig4");
  const start = bar.startsWith("3/4") && signature?.kind === "glyph" ? signature.x + 1.88 : left!;
  expect(rest.x + glyphAdvance(rest.glyph) / 2).toBeCloseTo((start + right!) / 2, 0);
});

test("at the start of a line a simile mark stands where the rest of its bar would, off the key signature", () => {
  const middleOf = (bar: string, name: "repeat1Bar" | "restWhole") => {
    const fields = { "masterBars[0].keySignature": { accidentals: 4 }, "tracks[0].systemBreaks": [1] };
    return drawnGlyphs(withFields(song(`piano: w | ${bar}`), fields), name)[0]!.x + glyphAdvance(name) / 2;
  };
  expect(middleOf("+simileMark=simple rw", "repeat1Bar")).toBeCloseTo(middleOf("rw", "restWhole"));
});

test("a rest stands under the heads of the other voice, not under their accidentals", () => {
  const glyphs = drawn(song("piano: q@F#5 q h / rq q@C4 h")).filter((item) => item.kind === "glyph");
  const xOf = (name: string) => glyphs.find((item) => item.glyph === name)?.x;
  expect(xOf("restQuarter")).toBe(xOf("noteheadBlack"));
});

test("notes struck together after a septuplet share one x", () => {
  const { document } = engrave(song("7(e e e e e e e) h / h h"), defaultEngraveOptions({ width: 800 }));
  const voices = document.addressIndex.tracks[0]!.staves[0]!.voicesIn(0);
  expect(voices[0]!.beats[7]!.rect.x).toBe(voices[1]!.beats[1]!.rect.x);
});

test("a time signature without a length ends in a score, not in a loop", () => {
  const { document } = engrave(song("4/0 e e e e h"), defaultEngraveOptions({ width: 800 }));
  expect(Number.isFinite(document.documentSize.height)).toBe(true);
  expect(document.systems).toHaveLength(1);
});
