import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { primitiveAt } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { defaultEngraveOptions, engrave } from "./index.ts";
import { firstCursor, type PageGeometry, placeSystem } from "./pages.ts";

const GEOMETRY: PageGeometry = { height: 100, margin: 10, footerHeight: 5, systemGap: 4 };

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
    "what does not fit begins the next page",
    [30, 32],
    [
      [0, 20, 0],
      [1, 110, 1],
    ],
  ],
  [
    "the first system stays, however tall",
    [90, 10],
    [
      [0, 20, 1],
      [2, 210, 2],
    ],
  ],
  [
    "a system taller than a page runs on, and nothing joins it",
    [10, 150, 10],
    [
      [0, 20, 0],
      [1, 110, 2],
      [3, 310, 3],
    ],
  ],
])("%s", (_, heights, placed) => {
  let cursor = firstCursor(GEOMETRY, 10);
  const placements = heights.map((height) => {
    const { placement, next } = placeSystem(GEOMETRY, cursor, height);
    cursor = next;
    return [placement.page, placement.top, placement.lastPage] as const;
  });
  expect(placements).toEqual(placed);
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
  const options = defaultEngraveOptions({ width: 400, layoutMode: "print", pageHeight: 260 });
  const { pages, primitives, systems, documentSize } = engrave(model, options).document;
  const footers = pages.map(({ begin, end }) =>
    Array.from({ length: end - begin }, (_, index) => primitiveAt(primitives, begin + index)),
  );
  expect(footers.map((footer) => footer.map((item) => item.kind === "text" && item.text))).toEqual([
    ["© 2024 Ann", "1 of 4"],
    ["2 of 4"],
    ["3 of 4"],
    ["4 of 4"],
  ]);
  for (const footer of footers) expect(footer.at(-1)).toHaveProperty("y", expect.closeTo(260 - 12 - 4.2));
  expect(documentSize.height).toBe(4 * 260);
  for (const [index, page] of pages.entries()) {
    expect(page).toMatchObject({ y: index * 260, firstSystem: index, systemCount: 1 });
    expect(systems[index]!.y + systems[index]!.height).toBeLessThan(page.y + page.height);
  }
});

test.each([undefined, 0, Number.NaN, Number.POSITIVE_INFINITY])(
  "a page height of %s is refused",
  (pageHeight) => {
    const options = {
      ...defaultEngraveOptions({ width: 400, layoutMode: "print" }),
      pageHeight: pageHeight!,
    };
    expect(() => engrave(song("w"), options)).toThrow("pageHeight(px)");
  },
);
