import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import type { LinePrimitive, TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { measureBeatText, timerText } from "../marks/beat-texts.ts";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { drawn, drawnGlyphs, effectContext, widthOf } from "../testing.ts";

/** In painting order: the header, which lists the chords as well, comes first. */
const textsOf = (model: SongModel, ...contents: readonly string[]) =>
  drawn(model).filter((item): item is TextPrimitive => item.kind === "text" && contents.includes(item.text));
/** What the notation of the first bar shows. */
const placementsOf = ({ tracks: [track] }: SongModel) =>
  measureBeatText(track!.bars[0]!, effectContext("standard"), DEFAULT_ENGRAVE_METRICS, true).placements;
const beat = (index: number, field: string) => `tracks[0].bars[0].voices[0].beats[${index}].${field}`;

test("a timer shows minutes and seconds in a frame", () => {
  expect([59_999, 75_000, 600_000].map(timerText)).toEqual(["0:59", "1:15", "10:00"]);
  const model = withFields(song("w"), { [beat(0, "showTimer")]: true, [beat(0, "timer")]: 75_000 });
  const frame = drawn(model).find((item) => item.kind === "rect" && !item.filled);
  const [label] = textsOf(model, "1:15");
  expect(frame).toMatchObject({ height: 1 + 2 * 0.22 });
  expect(frame?.kind === "rect" && frame.x + frame.width / 2).toBeCloseTo(label!.x);
});

test("texts of neighbouring beats don't read as one", () => {
  const model = withFields(song(`s s q h ${"| w ".repeat(9)}`), {
    [beat(0, "text")]: "x".repeat(80),
    [beat(1, "text")]: "next",
  });
  const [long, next] = textsOf(model, "x".repeat(80), "next");
  expect(next!.x).toBeCloseTo(long!.x + widthOf(long!.text) + 2);
});

test("in a full line, short texts stay at their beats, and long ones in their bars", () => {
  const words = ["down", "up", "let it ring out", "and on"];
  const bars = Array.from({ length: 40 }, (_, bar) => bar);
  const texts = bars.flatMap((bar) =>
    words.map((word, index) => [`tracks[0].bars[${bar}].voices[0].beats[${index}].text`, word]),
  );
  const model = withFields(song(bars.map(() => "e e q h").join(" | ")), Object.fromEntries(texts));
  const heads = drawnGlyphs(model, "noteheadBlack", "noteheadHalf");
  const labels = textsOf(model, ...words);
  expect(labels).toHaveLength(heads.length);
  const distances = labels.map(({ x }, index) => Math.abs(x - heads[index]!.x));
  expect(Math.max(...distances.filter((_, index) => index % 4 < 2))).toBeLessThan(3);
  expect(Math.max(...distances)).toBeLessThan(10);
});

test("a chord name stands over its beat, but inside the system", () => {
  const name = "C".repeat(150);
  const model = withFields(song("e e e e e e e e"), { [beat(7, "chord")]: { name } });
  const label = textsOf(model, name).at(-1);
  const staffEnds = drawn(model).flatMap((item) =>
    item.role === "staffLine" ? [(item as LinePrimitive).x2] : [],
  );
  expect(label).toMatchObject({ anchor: "middle" });
  expect(label!.x + widthOf(name) / 2).toBeCloseTo(Math.max(...staffEnds));
});

test.each(["", "\nbass: q q h"])(
  "chord names stand over their beats, which make room for them%s",
  (other) => {
    const names = ["Gmaj7", "C#m7b5", "Amaj7", "Dm", "Ebmaj9"];
    const chords = Object.fromEntries(names.map((name, index) => [beat(index, "chord"), { name }]));
    const model = withFields(song(`e e e e h${other}`), { ...chords, chordDiagramsOnTop: false });
    const labels = textsOf(model, ...names);
    const heads = drawnGlyphs(model, "noteheadBlack", "noteheadHalf").slice(0, names.length);
    for (const [index, label] of labels.entries()) {
      expect(label.x).toBeCloseTo(heads[index]!.x + 0.59);
      const before = labels[index - 1];
      if (before)
        expect(label.x - before.x).toBeGreaterThan((widthOf(label.text) + widthOf(before.text)) / 2);
    }
  },
);

test("diagrams of neighbouring beats stand side by side, whichever voice has them", () => {
  const strings = [0, 1, 0, 2, 3, -1];
  const dense = Array.from({ length: 8 }, () => "s s s s s s s s h / h h").join(" | ");
  const model = withFields(song(dense), {
    chordDiagramsInScore: true,
    [beat(1, "chord")]: { name: "second", strings },
    "tracks[0].bars[0].voices[1].beats[0].chord": { name: "first", strings },
  });
  const [first, second] = textsOf(model, "first", "second")
    .slice(-2)
    .sort((a, b) => a.x - b.x);
  expect(first!.text).toBe("first");
  expect(second!.x - first!.x).toBeCloseTo(6.5 + 0.5);
});

test("a text that names the technique of its beat is written once", () => {
  const model = withFields(song("h+harmonic=tap h+isPalmMute"), {
    [beat(0, "text")]: "T.H.",
    [beat(1, "text")]: "T.H.",
  });
  expect(textsOf(model, "T.H.")).toHaveLength(2);
});

test("lyrics belong to the tablature, a line for each verse", () => {
  const model = withFields(song("w"), { [beat(0, "lyrics")]: ["Oh", "", "Ah"] });
  const [first, third] = textsOf(model, "Oh", "Ah");
  expect(third!.y - first!.y).toBeCloseTo(2 * (1.2 + 0.3));
  expect(placementsOf(model)).toEqual([]);
});

test.each([{}, { "tracks[0].showTablature": false }, { "tracks[0].showStandardNotation": false }])(
  "chord names and texts stand above the words: %j",
  (shown) => {
    const sung = {
      [beat(0, "lyrics")]: ["come"],
      [beat(0, "chord")]: { name: "G" },
      [beat(0, "text")]: "rit.",
    };
    const texts = textsOf(withFields(song("w"), { ...sung, ...shown }), "come", "G", "rit.");
    expect(texts.toSorted((a, b) => a.y - b.y).map(({ text }) => text)).toEqual(["rit.", "G", "come"]);
  },
);

test("a hyphen stands midway between its syllables, also over a bar line", () => {
  const model = withFields(song("h h | w"), {
    [beat(0, "lyrics")]: ["Glo-"],
    [beat(1, "lyrics")]: ["ri-"],
    "tracks[0].bars[1].voices[0].beats[0].lyrics": ["a"],
  });
  const [glo, ri, a, first, second] = textsOf(model, "Glo", "ri", "a", "-");
  const between = (left: TextPrimitive, right: TextPrimitive) =>
    (left.x + widthOf(left.text) / 2 + right.x - widthOf(right.text) / 2) / 2;
  expect([first!.x, second!.x]).toEqual([
    expect.closeTo(between(glo!, ri!)),
    expect.closeTo(between(ri!, a!)),
  ]);
});

test.each([
  ["by name", [{ position: 0.5, midiProgram: 30 }], [[2, "Distortion Guitar"]]],
  ["by its own label", [{ position: 0.5, midiProgram: 30, label: "Lead" }], [[2, "Lead"]]],
  ["beyond the known programs", [{ position: 0.5, midiProgram: 128 }], [[2, "Program 128"]]],
  ["at the next beat", [{ position: 0.3, midiProgram: 24 }], [[2, "Acoustic Guitar (Nylon)"]]],
  ["at the last beat when none follows", [{ position: 0.9, midiProgram: 0 }], [[3, "Acoustic Grand Piano"]]],
  ["never the one that the track begins with", [{ position: 0, midiProgram: 30 }], []],
  [
    "only the last of several at one beat",
    [
      { position: 0.4, midiProgram: 0 },
      { position: 0.5, midiProgram: 6 },
    ],
    [[2, "Harpsichord"]],
  ],
])("a sound change is named: %s", (_, soundChanges, expected) => {
  const model = withFields(song("q q q q"), { "tracks[0].bars[0].soundChanges": soundChanges });
  expect(placementsOf(model).map(({ beatIndex, lines }) => [beatIndex, ...lines])).toEqual(expected);
});
