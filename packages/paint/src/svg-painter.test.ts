import { expect, test } from "vitest";
import {
  DEFAULT_PAINT_THEME,
  inPlace,
  type PaintableDocument,
  type Primitive,
  renderContinuousSvg,
  renderDocumentSvg,
} from "./index.ts";
import { renderPageSvg } from "./page-drawings.ts";
import { SvgPainter } from "./svg-painter.ts";
import { escapeAttribute, escapeText, formatNumber } from "./svg-text.ts";

const role = "main";
const main = { kind: "role", role } as const;
const painter = () => new SvgPainter({ theme: DEFAULT_PAINT_THEME, palette: ["#123456"] });
const glyph = (x: number): Primitive => ({ kind: "glyph", role, x, y: 0, glyph: "noteheadBlack", size: 6 });
const text = (content: string): Primitive => ({
  kind: "text",
  role,
  x: 0,
  y: 0,
  text: content,
  size: 9,
});

/** Two pages of one system each; every page also holds a footer. */
function twoPages(system: readonly Primitive[]): PaintableDocument {
  const footer = [text("footer")];
  return {
    documentSize: { width: 100, height: 400 },
    systems: [0, 1].map((index) => ({
      y: index * 200 + 20,
      height: 50,
      originY: index * 200 + 30,
      firstBar: index,
      lastBar: index,
      staves: [],
      segments: [inPlace(system)],
    })),
    pages: [0, 1].map((index) => ({
      index,
      y: index * 200,
      height: 200,
      firstSystem: index,
      systemCount: 1,
      segments: [inPlace(footer)],
    })),
    palette: [],
  };
}

test.each([
  [0.1 + 0.2, "0.3"],
  [-0.0004, "0"],
  [0.0625, "0.063"],
  [12, "12"],
  [Number.NaN, "NaN"],
])("%s is written %s", (value, written) => expect(formatNumber(value)).toBe(written));

test("texts keep every character that markup can hold", () => {
  expect(escapeText('a<b>&"c"\u0001\ud800d\ufffe\u0085 $& 🎸\t')).toBe('a&lt;b&gt;&amp;"c"d $&amp; 🎸\t');
  expect(escapeAttribute('"a"')).toBe("&quot;a&quot;");
});

test.each([
  [" a", true],
  ["a  b", true],
  ["a b", false],
])("blanks in %j are preserved where they would be lost", (content, isPreserved) => {
  const svg = painter();
  svg.text(content, 0, 0, { family: "a", size: 1, weight: 400 }, main);
  expect(svg.body().includes('xml:space="preserve"')).toBe(isPreserved);
});

test("shapes without points leave no trace, and a colour outside the palette is the main one", () => {
  const svg = painter();
  svg.path([], "fill", 1, main);
  svg.curve({ x: 0, y: 0 }, [], "fill", 1, main);
  expect(svg.body()).toBe("");
  svg.rect(0, 0, 1, 1, { kind: "palette", index: 0 }, true, 0);
  svg.rect(0, 0, 1, 1, { kind: "palette", index: 1 }, true, 0);
  expect(svg.body()).toMatch(/fill="#123456".*fill="#000000"/);
});

test("frames must be closed exactly once", () => {
  const svg = painter();
  svg.begin({ x: 0, y: 0, width: 1, height: 1 }, { x: 0, y: 0, scale: 1 });
  expect(() => svg.body()).toThrow("SvgPainter: groups still open: 1");
  svg.end();
  expect(() => svg.end()).toThrow("SvgPainter: end() without begin()");
});

test("shapes of one colour that are painted alike are one element; what comes in another colour lies on top", () => {
  const svg = painter();
  svg.line(0, 0, 9, 0, 1, main);
  svg.line(0, 7, 9, 7, 2, main);
  svg.rect(0, 0, 1, 1, main, true, 0);
  svg.line(0, 5, 9, 5, 1, main);
  svg.line(0, 8, 9, 8, 1, { kind: "palette", index: 0 });
  const stroke = 'fill="none" stroke="#000000"';
  expect(svg.body().split(/(?=<)/)).toEqual([
    '<rect x="0" y="0" width="1" height="1" fill="#000000"/>',
    `<path d="M0,0 L9,0 M0,5 L9,5" ${stroke} stroke-width="1"/>`,
    `<path d="M0,7 L9,7" ${stroke} stroke-width="2"/>`,
    '<path d="M0,8 L9,8" fill="none" stroke="#123456" stroke-width="1"/>',
  ]);
});

test("filled shapes run the same way round, so that none cuts a hole into another", () => {
  const [a, b, c] = [
    { x: 0, y: 0 },
    { x: 9, y: 0 },
    { x: 9, y: 9 },
  ];
  const svg = painter();
  svg.path([a, b, c], "fill", 0, main);
  svg.path([c, b, a], "fill", 0, main);
  expect(svg.body()).toContain('d="M9,9 L9,0 L0,0 M9,9 L9,0 L0,0"');
});

test("a page draws its own systems, and no id twice", () => {
  const pages = renderDocumentSvg(twoPages([glyph(1), glyph(2), glyph(3)]));
  const ids = pages.flatMap((page) => [...page.matchAll(/ id="([^"]+)"/g)].map((match) => match[1]));
  expect(new Set(ids).size).toBe(ids.length);
  for (const page of pages) {
    expect(page.match(/<path /g)).toHaveLength(3);
    expect(page).toContain("translate(0,30)");
    expect(page.match(/footer/g)).toHaveLength(1);
  }
  expect(renderContinuousSvg(twoPages([glyph(1)]))).not.toContain("footer");
});

test("a missing page or system is named", () => {
  const pages = twoPages([]);
  expect(() => renderPageSvg(pages, 2)).toThrow(new RangeError("renderPageSvg: there is no page 2 among 2"));
  expect(() => renderPageSvg({ ...pages, systems: pages.systems.slice(1) }, 1)).toThrow(
    "paintPage: page 1 names system 1 of 1",
  );
});
