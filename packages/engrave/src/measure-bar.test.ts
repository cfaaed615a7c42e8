import { song, withFields } from "@quavrelle/model/testing";
import type { GlyphPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions } from "./options.ts";
import { drawn, measuredBars } from "./testing.ts";

const hiddenRests = (columns: ReturnType<typeof measuredBars>[number]["columns"]) =>
  columns.flatMap(({ cells }) => cells.map((cell) => cell.uselessRest));

test("rests that only fill a voice can be left out of standard notation", () => {
  const model = withFields(song("h h / rw"), { hideUselessRests: true });
  expect(hiddenRests(measuredBars(model, "standard")[0]!.columns)).toEqual([false, true, false]);
  expect(hiddenRests(measuredBars(model, "tab")[0]!.columns)).toEqual([false, false, false]);
});

test.each([
  ["rests", "q q h | +simileMark=simple rw", "noteheadBlack noteheadBlack noteheadHalf repeat1Bar"],
  [
    "notes with all that is theirs",
    "w | +simileMark=simple 3(e+dynamics=p e e) h.",
    "noteheadWhole repeat1Bar",
  ],
  [
    "nothing when it is half a double sign",
    "w | w | +simileMark=firstOfDouble w | w",
    Array(4).fill("noteheadWhole").join(" "),
  ],
  ["nothing when no bar stands before it", "+simileMark=simple w", "noteheadWhole"],
])("a simile mark hides %s", (_, notation, signs) => {
  const items = drawn(song(`piano: ${notation}`)).flatMap((item) =>
    item.kind === "glyph" && /^(notehead|repeat|rest|dyn|tup)/.test(item.glyph) ? [item] : [],
  );
  expect(
    items
      .toSorted((a, b) => a.x - b.x)
      .map(({ glyph }) => glyph)
      .join(" "),
  ).toBe(signs);
});

test.each([
  ["beforeBeat", 1, ["flag8thUp", "graceNoteSlashStemUp"]],
  ["onBeat", 1, ["flag8thUp"]],
  ["beforeBeat", 2, ["flag8thDown", "graceNoteSlashStemDown"]],
])("a grace note %s in a bar of %i voices", (type, voices, signs) => {
  const grace = { type, duration: "eighth", notes: [{ octave: 6, tone: 0 }] };
  const path = `tracks[0].bars[0].voices[${voices - 1}].beats[0].grace`;
  const items = drawn(withFields(song(`piano: w@C5${" / w@C4".repeat(voices - 1)}`), { [path]: grace }));
  const shown = items.flatMap((item) =>
    item.kind === "glyph" && /^(flag|grace)/.test(item.glyph) ? [item.glyph] : [],
  );
  expect(shown).toEqual(signs);
});

test("slashes beside another staff have its rhythm and ties, but neither its marks nor those of other voices", () => {
  const fields = { "tracks[0].showSlash": true, "tracks[0].showTablature": false };
  const items = drawn(withFields(song("q.@1:3,2:3+text=once+dynamics=mf~ ~e h / h. q"), fields));
  const count = (name: string) => items.filter((item) => item.kind === "glyph" && item.glyph === name).length;
  expect(items.filter((item) => item.kind === "text" && item.text === "once")).toHaveLength(1);
  expect([count("dynamicMF"), count("augmentationDot")]).toEqual([1, 1 + 2 + 1]);
  expect(items.filter((item) => item.kind === "curve")).toHaveLength(1 + 2);
});

test("chords and pick strokes stand above the slashes of a track that shows any, and only there", () => {
  const strummed = withFields(song("w+pickStroke=down"), {
    "tracks[0].showSlash": true,
    "tracks[0].bars[0].voices[0].beats[0].chord": { name: "Am7" },
    chordDiagramsOnTop: false,
  });
  const items = drawn(strummed);
  const slash = items.find((item) => item.kind === "glyph" && item.glyph.startsWith("noteheadSlash"));
  const marks = items.filter((item) =>
    item.kind === "glyph" ? item.glyph === "stringsDownBow" : item.kind === "text" && item.text === "Am7",
  ) as readonly { readonly y: number }[];
  expect(marks).toHaveLength(2);
  for (const { y } of marks) expect(y).toBeLessThan((slash as GlyphPrimitive).y);
});

test("a bar that was emptied is as narrow as any silent one, but has room for the chords over it", () => {
  const chords = Object.fromEntries(
    [0, 1, 2, 3].map((beat) => [`tracks[0].bars[3].voices[0].beats[${beat}].chord`, { name: "Cmaj7/G" }]),
  );
  const model = withFields(song("w | re re rq rs rs rs rs rq | rw | rq rq rq rq | w"), chords);
  const { document } = engrave(model, defaultEngraveOptions({ width: 100, layoutMode: "horizontal" }));
  const [, emptied, silent, named] = document.hitIndex.systems[0]!.bars.map(({ x, end }) => end - x);
  expect(emptied).toBeCloseTo(silent!);
  expect(named).toBeGreaterThan(2 * silent!);
});

test("rhythm slashes follow the first voice, and leave the metre to the track's other staves", () => {
  const slashes = (fields: object) =>
    measuredBars(withFields(song("rh h / rw"), { "tracks[0].showSlash": true, ...fields }), "slash")[0]!;
  const beside = slashes({});
  expect(hiddenRests(beside.columns)).toEqual([false, true, false]);
  expect(beside.timeSignature).toBeNull();
  const alone = slashes({ "tracks[0].showStandardNotation": false, "tracks[0].showTablature": false });
  expect(alone.timeSignature).not.toBeNull();
});
