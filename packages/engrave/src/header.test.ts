import type { SongModel, TrackModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { emitScoreHeader, measureScoreHeader } from "./header.ts";
import { DEFAULT_ENGRAVE_METRICS } from "./metrics.ts";

const plain: SongModel = { ...song("w"), title: "", displayTuning: false };

const headerOf = (fields: Partial<SongModel>, maxWidth = 100, tracks: readonly number[] = []) =>
  measureScoreHeader({ ...plain, ...fields }, DEFAULT_ENGRAVE_METRICS, maxWidth, true, tracks);

const linesOf = (fields: Partial<SongModel>, maxWidth?: number) =>
  headerOf(fields, maxWidth).lines.map(({ text, align }) => `${align}: ${text}`);

const template = (text: string): Partial<SongModel> => ({
  pageTexts: [{ slot: "header", element: "title", template: text }],
});

test.each<[string, Partial<SongModel>, string[]]>([
  ["one author", { words: "Ann", music: "Ann" }, ["right: Words & Music by Ann"]],
  ["two authors", { words: "Ann", music: "Bo" }, ["left: Words by Ann", "right: Music by Bo"]],
  ["a composer alone", { music: "Bo" }, ["right: Music by Bo"]],
  [
    "who wrote the tablature, and how to play it",
    { tab: "Cy", instructions: "Let ring" },
    ["right: Tabbed by Cy", "left: Let ring"],
  ],
  ["nobody", {}, []],
  ["a blank title", { title: "  " }, []],
  ["a title that reads like a pattern", { title: "$& $1 %ARTIST%" }, ["center: $& $1 %ARTIST%"]],
  [
    "a template of which a part is missing",
    { title: "Song", ...template("%TITLE% - %ARTIST%") },
    ["left: Song -"],
  ],
  ["a template without fields", template("For Elise"), ["left: For Elise"]],
  ["a template with an unknown field", template("by %NOBODY%"), []],
])("the header names %s", (_, fields, lines) => {
  expect(linesOf(fields)).toEqual(lines);
});

test("hidden texts and those of the footer stay out", () => {
  const pageTexts = [
    { slot: "header", element: "title", template: "A", hidden: true },
    { slot: "header", element: "copyright", template: "B" },
    { slot: "footer", element: "title", template: "C" },
  ] as const;
  expect(linesOf({ pageTexts })).toEqual([]);
});

test("long lines break at blanks, or between characters where a word has none", () => {
  expect(linesOf({ artist: "Ann and\nthe other ones" }, 8)).toEqual([
    "center: Ann and",
    "center: the other",
    "center: ones",
  ]);
  expect(linesOf({ artist: "春の小川はさらさら行くよ" }, 7)).toEqual([
    "center: 春の小川は",
    "center: さらさら行",
    "center: くよ",
  ]);
});

test("words and music share a line where both find room", () => {
  const credits = { words: "Ann", music: "Bo" };
  const height = (fields: Partial<SongModel>, width?: number) => headerOf(fields, width).height;
  expect(height(credits)).toBe(height({ music: "Bo" }));
  expect(height(credits, 15)).toBeGreaterThan(height({ music: "Bo" }, 15));
});

test("the tuning is that of the first shown track with a tablature", () => {
  const trio = song("drums: w\nguitar: w\nbass: w");
  const model = { ...trio, tracks: trio.tracks.map((track) => ({ ...track, tuningName: "Mine" })) };
  const tuningOf = (...shown: number[]) =>
    measureScoreHeader(model, DEFAULT_ENGRAVE_METRICS, 100, false, shown).tunings;
  expect(tuningOf()).toEqual(["Mine (E A D G B E)"]);
  expect(tuningOf(2, 1)).toEqual(["Mine (E A D G)"]);
  expect(tuningOf(0)).toEqual([]);
});

test("a capo is named, and so is every track that is tuned in another way", () => {
  const [first, second, bass] = song("guitar: w\nguitar: w\nbass: w").tracks;
  const dropD = { ...second!, shortName: "Gtr. 2", tuningName: "Drop D", tuning: [38, 45, 50, 55, 59, 64] };
  const tuningsOf = (...tracks: TrackModel[]) =>
    measureScoreHeader({ ...song("w"), tracks }, DEFAULT_ENGRAVE_METRICS, 100, false, []).tunings;
  expect(tuningsOf(first!, { ...dropD, capo: 2 }, bass!)).toEqual(["E A D G B E", "Gtr. 2: Drop D, capo 2"]);
  expect(tuningsOf({ ...first!, capo: 3 }, second!)).toEqual(["E A D G B E, capo 3", "Guitar: E A D G B E"]);
  const [melody] = song('w+chord={"name":"G"}').tracks;
  expect(tuningsOf({ ...melody!, showTablature: false, capo: 3 })).toEqual(["E A D G B E, capo 3"]);
  expect(tuningsOf(first!, { ...bass!, tuning: [26, 33, 38, 43] })).toHaveLength(2);
  expect(tuningsOf(first!, dropD, dropD)).toEqual(["E A D G B E", "Gtr. 2: Drop D"]);
  expect(tuningsOf({ ...first!, tuningName: "Custom" })).toEqual(["E A D G B E"]);
});

test.each([
  ["a tone lower", 2, ["D G C F A D"]],
  ["an octave higher", -12, ["Standard (E A D G B E)"]],
])("the tuning of strings that sound %s is named as they sound", (_, transposition, tunings) => {
  const guitar = withFields(song("w"), {
    "tracks[0].tuningName": "Standard",
    "tracks[0].transposition": transposition,
  });
  expect(measureScoreHeader(guitar, DEFAULT_ENGRAVE_METRICS, 100, false, []).tunings).toEqual(tunings);
});

test("a sheet of slashes alone names its capo", () => {
  const tuningsOf = (fields: Partial<TrackModel>) => {
    const guitar = song("w");
    const slashes = { ...guitar.tracks[0]!, showTablature: false, showSlash: true, ...fields } as const;
    const model = { ...guitar, tracks: [slashes] };
    return measureScoreHeader(model, DEFAULT_ENGRAVE_METRICS, 100, false, []).tunings;
  };
  expect(tuningsOf({ showStandardNotation: false, capo: 2 })).toEqual(["E A D G B E, capo 2"]);
  expect(tuningsOf({ showStandardNotation: false })).toEqual([]);
  expect(tuningsOf({ capo: 2 })).toEqual([]);
});

test("each chord has one diagram, unless its first one hides it", () => {
  const am = { name: "Am", strings: [0, 1, 2, 2, 0, -1] };
  const g = { name: "G", strings: [3, 0, 0, 0, 2, 3] };
  const tracks = song("q q q q").tracks.map((track) => ({
    ...track,
    bars: track.bars.map((bar) => ({
      voices: bar.voices.map((voice) => ({
        beats: voice.beats.map((beat, index) => ({
          ...beat,
          chord: [am, { ...g, showDiagram: false as const }, { ...am, firstFret: 1 }, g][index]!,
        })),
      })),
    })),
  }));
  expect(headerOf({ tracks }).chordRows.flatMap((row) => row.chords)).toMatchObject([{ chord: am }]);
  expect(headerOf({ tracks, chordDiagramsOnTop: false }).height).toBe(0);
  const named = { ...tracks[0]!, chords: [{ name: "Dm" }, am] };
  expect(headerOf({ tracks: [named] }).chordRows[0]!.chords).toHaveLength(1);
});

test("chords that find no room beside the others stand in a further row", () => {
  const chords = Array.from({ length: 20 }, (_, index) => ({
    name: `C${index}`,
    strings: [0, 1, 0, 2, 3, -1],
  }));
  const tracks = [{ ...plain.tracks[0]!, chords }];
  const rowsOf = (width: number) => headerOf({ tracks }, width).chordRows.map((row) => row.chords.length);
  expect(rowsOf(1000)).toEqual([20]);
  expect(rowsOf(100)).toEqual([13, 7]);
  expect(headerOf({ tracks }, 100).height - headerOf({ tracks }, 1000).height).toBeGreaterThan(10);
});

test("the strings of two diagrams don't read as those of one", () => {
  const chords = ["C", "G"].map((name) => ({ name, strings: [0, 0, 0, 0, 0, 0] }));
  const { tracks } = plain;
  const layout = headerOf({ tracks: [{ ...tracks[0]!, chords }] });
  const metrics = DEFAULT_ENGRAVE_METRICS;
  const drawn = emitScoreHeader({ layout, left: 0, right: 100, top: 0, metrics, pxPerSpace: 1 });
  const xs = drawn.flatMap((primitive) => (primitive.kind === "glyph" ? [primitive.x] : []));
  const gaps = xs.slice(1).map((x, index) => x - xs[index]!);
  expect(gaps).toHaveLength(11);
  expect(gaps[5]).toBeGreaterThan(1.5 * gaps[0]!);
});
