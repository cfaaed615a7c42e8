/*
 * Checks how systems are shared out among printed pages, at two levels. The first table calls
 * placeSystems with made-up heights, so that each expected top can be worked out by hand. The
 * other tests engrave whole songs in print mode and look at the pages, systems and primitives that
 * come out. Their lengths are px: a staff space is 6 px at scale 1, which gives the margin of 12
 * and the staff height of 24 used below.
 */
import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { placedPrimitives } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { glyphInk } from "./draw.ts";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions } from "./options.ts";
import { type PageGeometry, placeSystems } from "./pages.ts";
import { primitivesOf } from "./testing.ts";
import type { AlignedSystem } from "./types/aligned.ts";

/**
 * Systems stand between 10 and 85 on the first page, as margin and footer take 15 off its foot.
 * The usual header of 10 moves the first top to 20 and leaves 65. Later pages have no header: they
 * offer 75 and start at page * 100 + 10.
 */
const GEOMETRY: PageGeometry = { height: 100, margin: 10, footerHeight: 5, systemGap: 4 };

/** Systems that can be so high, or a tenth less when their staves stand close. */
const place = (heights: readonly number[], headerHeight = 10) =>
  placeSystems(
    GEOMETRY,
    headerHeight,
    heights.map((usual) => ({ usual, least: 0.9 * usual })),
  ).map(({ page, top, squeeze }) => [page, top, Number(squeeze.toFixed(2))]);

// Each row lists the usual heights, then page, top and squeeze of each system. Squeeze is the used
// share of the tenth that a system can lose: 33 + 31 and a gap of 4 are 3 over the 65 there are,
// and 3 / 6.4 is 0.47. With 33 and 36, full squeeze leaves 62.1, so the gap shrinks to 2.9 and the
// second top is 20 + 29.7 + 2.9 = 52.6. To fill a page the gap grows instead: to 10 for 28 and 27,
// but for 22 and 23 only to 12, not 20.
test.each<[string, number[], (readonly [number, number, number])[]]>([
  [
    "systems fill a page down to its footer",
    [30, 31],
    [
      [0, 20, 0],
      [0, 54, 0],
    ],
  ],
  [
    "staves stand closer where one more system fits by it",
    [33, 31],
    [
      [0, 20, 0.47],
      [0, 55.45, 0.47],
    ],
  ],
  [
    "then the systems do",
    [33, 36],
    [
      [0, 20, 1],
      [0, 52.6, 1],
    ],
  ],
  [
    "what does not fit even so begins the next page",
    [30, 42],
    [
      [0, 20, 0],
      [1, 110, 0],
    ],
  ],
  [
    "a page that is nearly full is filled up",
    [28, 27, 50],
    [
      [0, 20, 0],
      [0, 58, 0],
      [1, 110, 0],
    ],
  ],
  [
    "but not with holes between its systems",
    [22, 23, 50],
    [
      [0, 20, 0],
      [0, 54, 0],
      [1, 110, 0],
    ],
  ],
  [
    "the last page keeps the usual gaps while it has room to spare",
    [22, 23],
    [
      [0, 20, 0],
      [0, 46, 0],
    ],
  ],
  [
    "a system that fits only without the header starts on the second page",
    [75, 10],
    [
      [1, 110, 0],
      [2, 210, 0],
    ],
  ],
])("%s", (_, heights, placed) => {
  expect(place(heights)).toEqual(placed.map((values) => values.map((value) => expect.closeTo(value, 1))));
});

test("staves spread down a page that their system nearly fills, those of one guitar less than others", () => {
  const paper = { width: 700, pageHeight: 460, layoutMode: "print", includeScoreHeaderText: false } as const;
  const standing = (guitars: number) => {
    const model = song(Array(guitars).fill("guitar: w").join("\n"));
    // A single bar makes a single system however many guitars there are, which is what the cast to
    // a tuple of one relies on.
    const [{ staves, y, height }] = [
      ...engrave(model, defaultEngraveOptions(paper)).session.systems.values(),
    ].map(({ aligned }) => aligned) as [AlignedSystem];
    // Gaps run from one staff's top to the next, so each includes the height of the upper staff.
    return { foot: y + height, gaps: staves.slice(1).map(({ top }, index) => top - staves[index]!.top) };
  };
  const [small, large] = [standing(1), standing(3)];
  expect(small.foot).toBeLessThan(250);
  // The page margin of 2 spaces is 12 px, so the system must reach down to 448.
  expect(large.foot).toBeCloseTo(460 - 12);
  expect(large.gaps[0]).toBeGreaterThan(small.gaps[0]!);
  expect(large.gaps[1]).toBeGreaterThan(large.gaps[0]!);
});

test("on a crowded page the letters above a tablature keep off its frets", () => {
  const paper = { width: 700, pageHeight: 100, layoutMode: "print", includeScoreHeaderText: false } as const;
  const items = primitivesOf(engrave(song("w@1:12+dynamics=p"), defaultEngraveOptions(paper)).document);
  const letter = items.find((item) => item.kind === "glyph" && item.glyph === "dynamicPiano");
  const fret = items.find((item) => item.kind === "text" && item.text === "12");
  // Fails when either mark is missing, and narrows both types so that their sizes can be read
  // below.
  if (letter?.kind !== "glyph" || fret?.kind !== "text") throw new Error("not drawn");
  expect(fret.y - 0.35 * fret.size - glyphInk(letter).bottom).toBeGreaterThan(0.75 * letter.size);
});

test.each([
  ["under a full header", 6, { width: 1033, pageHeight: 682 }],
  ["under it in the size that was chosen", 6, { width: 1033, pageHeight: 682, keepsScale: true }],
  ["taller than any page", 14, { width: 704, pageHeight: 700 }],
])("no staff is cut by the edge of a page, and no page is without one: %s", (_, guitars, paper) => {
  const model = song(Array(guitars).fill("guitar: e e e e h | w").join("\n"));
  const full = { ...model, title: "Title", subtitle: "Subtitle", artist: "Artist", words: "A", music: "B" };
  const options = defaultEngraveOptions({ ...paper, layoutMode: "print" });
  const { pages, systems } = engrave(full, options).document;
  for (const page of pages) {
    expect(page.systemCount).toBeGreaterThan(0);
    for (const system of systems.slice(page.firstSystem, page.firstSystem + page.systemCount)) {
      expect(system.y).toBeGreaterThanOrEqual(page.y);
      expect(system.y + system.height).toBeLessThanOrEqual(page.y + page.height);
    }
  }
  // A system that belongs to no page would escape the loop above, so the counts must add up to all
  // systems.
  expect(pages.reduce((sum, page) => sum + page.systemCount, 0)).toBe(systems.length);
  const first = placedPrimitives(pages[0]!.segments);
  expect(first.some((item) => item.kind === "text" && item.text === "Title")).toBe(true);
});

test("a page of A4 has room for two systems of a band with two guitars, bass and drums", () => {
  const parts = {
    guitar: "q@6:3 e@4:2 e@2:1 h@1:5",
    bass: "q@4:0 q@3:2 h@1:0",
    drums: "e@7 e@7 e@7 e@7 h@7 / q@0 q@1 q@0 q@1",
  };
  const lines = (["guitar", "guitar", "bass", "drums"] as const).map(
    (part) => `${part}: ${parts[part]} | ${parts[part]}`,
  );
  // The break at bar 1 gives each of the two bars a system of its own.
  const model: SongModel = { ...song(lines.join("\n")), systemBreaks: [1], displayTuning: false };
  const paper = { width: 704, pageHeight: 1011, includeScoreHeaderText: false };
  const { pages } = engrave(model, defaultEngraveOptions({ ...paper, layoutMode: "print" })).document;
  expect(pages.map((page) => page.systemCount)).toEqual([2]);
});

// Four systems of one bar each, so the counts in a row add up to 4. At a height of 200, full size
// takes four pages, as the keepsScale row shows, and 0.95 takes three. The last column is the
// final scale, not a factor on the given one: the row with scale 0.8 expects 0.8.
test.each<[string, { pageHeight: number; scale?: number; keepsScale?: boolean }, number[], number]>([
  ["less paper is worth a smaller print", { pageHeight: 200 }, [1, 2, 1], 0.95],
  ["but no smaller than it takes", { pageHeight: 426 }, [4], 0.9],
  ["what would be as empty smaller keeps its size", { pageHeight: 355 }, [3, 1], 1],
  ["a system on each page: fewer pages to turn", { pageHeight: 185 }, [1, 2, 1], 0.85],
  ["what the user made small gets no smaller", { pageHeight: 320, scale: 0.8 }, [3, 1], 0.8],
  ["nor does what was made large", { pageHeight: 200, keepsScale: true }, [1, 1, 1, 1], 1],
])("%s", (_, paper, counts, size) => {
  const model: SongModel = { ...song("piano: w | w | w | w\npiano: w | w | w | w"), systemBreaks: [1, 2, 3] };
  const options = defaultEngraveOptions({ width: 400, layoutMode: "print", ...paper });
  const { pages, addressIndex } = engrave(model, options).document;
  expect(pages.map((page) => page.systemCount)).toEqual(counts);
  const staffHeight = addressIndex.tracks[0]!.staves[0]!.voicesIn(0)[0]!.beats[0]!.rect.height;
  // Four spaces of 6 px make a staff 24 px high, so a size of 0.95 expects 22.8.
  expect(staffHeight).toBeCloseTo(24 * size);
});

test("every page has its number, and the first one the other footers", () => {
  const model: SongModel = {
    ...song("piano: w | w | w | w\npiano: w | w | w | w"),
    systemBreaks: [1, 2, 3],
    copyright: "2024 Ann",
    pageTexts: [
      { slot: "footer", element: "copyright", template: "© %COPYRIGHT%", align: "center" },
      { slot: "footer", element: "pageNumber", template: "%PAGE% of %PAGES%", align: "right" },
    ],
  };
  const options = defaultEngraveOptions({ width: 400, layoutMode: "print", pageHeight: 160 });
  const { pages, systems, documentSize } = engrave(model, options).document;
  const footers = pages.map(({ segments }) => placedPrimitives(segments));
  expect(footers.map((footer) => footer.map((item) => item.kind === "text" && item.text))).toEqual([
    ["© 2024 Ann", "1 of 4"],
    ["2 of 4"],
    ["3 of 4"],
    ["4 of 4"],
  ]);
  // Footer positions count from the top of their own page, hence one y for all four: 160 less the
  // margin of 12 and half the text size of 8.4 is 143.8.
  for (const footer of footers) expect(footer.at(-1)).toHaveProperty("y", expect.closeTo(160 - 12 - 4.2));
  expect(documentSize.height).toBe(4 * 160);
  for (const [index, page] of pages.entries()) {
    expect(page).toMatchObject({ y: index * 160, firstSystem: index, systemCount: 1 });
    expect(systems[index]!.y + systems[index]!.height).toBeLessThan(page.y + page.height);
  }
});

test("without a track to show there still is a page, for its header", () => {
  const options = defaultEngraveOptions({ width: 400, layoutMode: "print", pageHeight: 800 });
  // An empty list given straight to the engraver means no tracks, whereas tabsVisibleTracks would
  // turn it into all of them.
  const { pages } = engrave(song("w | w"), { ...options, visibleTracks: [] }).document;
  expect(pages).toHaveLength(1);
});

// Infinity is above 0, so a check of the sign alone would let it through.
test.each([undefined, 0, Number.NaN, Number.POSITIVE_INFINITY])(
  "a page height of %s is refused",
  (pageHeight) => {
    const options = {
      ...defaultEngraveOptions({ width: 400, layoutMode: "print" }),
      pageHeight: pageHeight!,
    };
    expect(() => engrave(song("w"), options)).toThrow("a positive pageHeight");
  },
);
