/*
 * Drives the print page through the hooks that importing `main.ts` puts on `globalThis`, and reads
 * the result from the DOM. `print` and `image` wrap a song and options into the text that the
 * hooks take. The hooks look for `#print-root` at each call, so every test gets a new one first
 * and finds its drawings there. Smaller functions, such as the one for the range of bars, are
 * called directly.
 */
import "./main.ts";
import type { PrintOptions, PrintPageHooks, ScoreImageOptions } from "@quavrelle/bridge";
import { printContentBox } from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach, expect, test, vi } from "vitest";
import { advanceRatiosFrom } from "./fonts.ts";
import { imageBarRange, parsePageSvg, songPrintsEngraveFooter } from "./pages.ts";

const hooks = globalThis as unknown as PrintPageHooks;
const long: SongModel = { ...song(Array(200).fill("e e e e q q").join(" | ")), title: "Long" };

const printOptions: PrintOptions = {
  paper: "a4",
  landscape: false,
  scale: 1,
  tracks: "all",
  includeHeader: true,
  includePageNumbers: true,
};
const imageOptions: ScoreImageOptions = {
  tracks: "all",
  startBar: 1,
  barCount: 4,
  scale: 1.69,
  widthPx: 1400,
};

/**
 * The song is JSON within JSON, as `prepare` parses the request first and then its `modelJson`.
 */
const request = (model: SongModel, options: object) =>
  JSON.stringify({ modelJson: JSON.stringify(model), options });
const print = (model: SongModel, options: Partial<PrintOptions> = {}) =>
  hooks.__printRender(request(model, { ...printOptions, ...options }));
const image = (model: SongModel, options: Partial<ScoreImageOptions> = {}) =>
  hooks.__imageRender(request(model, { ...imageOptions, ...options }));

let root: HTMLElement;

beforeEach(() => {
  // The old root has to go, or `getElementById` would keep finding it before the new one.
  document.getElementById("print-root")?.remove();
  root = document.createElement("div");
  root.id = "print-root";
  document.body.append(root);
});

// Turning the paper swaps its sides but not its margins, so landscape A4 leaves 1033 × 682 and not
// 1011 × 704.
test.each([
  ["a4", false, 704, 1011],
  ["a4", true, 1033, 682],
  ["letter", false, 726, 944],
  ["letter", true, 966, 704],
] as const)("%s, landscape %s, leaves %d × %d pixels, which the pages fill exactly", async (...row) => {
  const [paper, landscape, width, height] = row;
  expect(printContentBox(paper, landscape)).toEqual({ width, height });
  const { pages, partials } = await print(long, { paper, landscape });
  const blocks = [...root.querySelectorAll<HTMLElement>(".print-page")];
  expect(pages).toBeGreaterThan(1);
  expect([blocks.length, partials]).toEqual([pages, pages]);
  for (const block of blocks) {
    expect(block.offsetHeight).toBe(height);
    expect(block.firstElementChild!.getBoundingClientRect()).toMatchObject({ width, height });
  }
  // The last block has no break after it, which could add an empty sheet.
  expect(blocks.map((block) => getComputedStyle(block).breakAfter)).toEqual([
    ...Array(pages - 1).fill("page"),
    "auto",
  ]);
});

test("titles are printed letter by letter, and name the PDF", async () => {
  // Unescaped, `<b>` would become an element; `$&` has a meaning of its own in the replacement
  // text of `replace`.
  const title = `<b>&"quotes" $& 'n' 🎸`;
  // XML allows neither of the two characters at the end; they mustn't keep the title before them
  // from being printed.
  await print({ ...song("w"), title: `${title}\u0001\ud800` });
  expect(root.textContent).toContain(title);
  expect(root.querySelector("b")).toBeNull();
  expect(document.title).toContain(title);
});

test("characters that languages share have the forms of the user's language", async () => {
  const asked = JSON.parse(request(song("w"), printOptions));
  await hooks.__printRender(JSON.stringify({ ...asked, language: "zh-Hans" }));
  expect(getComputedStyle(root).getPropertyValue("-webkit-locale")).toBe('"zh-Hans"');
});

test("an image shows the wanted bars under a plain caption", async () => {
  const one = await image(long, { startBar: 1, barCount: 1 });
  const caption = "<i>Bars</i> & more";
  const many = await image(long, { startBar: 1, barCount: 60, caption });
  expect(one.partials).toBe(1);
  expect(many.partials).toBeGreaterThan(3);
  expect(root.querySelector(".image-caption")!.textContent).toBe(caption);
  const captionHeight = root.querySelector<HTMLElement>(".image-caption")!.offsetHeight;
  const surface = root.querySelector<HTMLElement>(".image-surface")!;
  expect(many).toMatchObject({ width: 1400, height: captionHeight + surface.offsetHeight });
  expect(hooks.__imageMeasure()).toEqual({ width: many.width, height: many.height });
});

// The last two numbers count from 0. Bar 10 is index 9, and five bars from there would end at 13,
// so they are cut to 11. Bar 0 is raised to the first, bar 99 lowered to the last, and NaN means
// one bar from the start.
test.each([
  [10, 5, 9, 11],
  [0, 2, 0, 1],
  [99, 1, 11, 11],
  [Number.NaN, Number.NaN, 0, 0],
])("from bar %d on, %d bars of 12 are the indexes %d to %d", (startBar, barCount, firstBar, lastBar) =>
  expect(imageBarRange(song(Array(12).fill("w").join(" | ")), startBar, barCount)).toEqual({
    firstBar,
    lastBar,
  }),
);

test("without its root, and for a broken request, the page says what is wrong", async () => {
  // The text is parsed before the root is looked for, and `asErrors` passes a real error on as it
  // is, so its type survives.
  await expect(hooks.__printRender("{")).rejects.toThrow(SyntaxError);
  root.remove();
  await expect(print(long)).rejects.toThrow("#print-root is missing");
  await expect(image(long)).rejects.toThrow("#print-root is missing");
  expect(hooks.__imageMeasure()).toEqual({ width: 0, height: 0 });
  expect(() => parsePageSvg("<svg", 3)).toThrow(/^page 3 is not well-formed SVG: /);
  // Well-formed, but without the SVG namespace, so the error names an `<svg>` all the same.
  expect(() => parsePageSvg("<svg/>", 3)).toThrow("page 3 is not an <svg> root: <svg>");
});

test.each([
  [{ template: "Page {page}" }, true],
  [{ template: "   " }, false],
  [{ template: "Page", hidden: true }, false],
])("the song's own footer %j is seen: %s", (text, isSeen) => {
  const pageTexts = [{ slot: "footer", element: "page", ...text }] as unknown as SongModel["pageTexts"];
  expect(songPrintsEngraveFooter({ ...long, pageTexts: pageTexts! })).toBe(isSeen);
});

test("a font that cannot be measured gets the usual widths, and a warning", () => {
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Only the digits can be measured: 500 pixels for 10 characters at size 100 are 0.5 each. The
  // letters fall back to 0.62, and `cjk` keeps its default without being measured.
  const ratios = advanceRatiosFrom((text) => (text.startsWith("0") ? 500 : Number.NaN), 100);
  expect(ratios).toEqual({ latin: 0.62, cjk: 1, digit: 0.5 });
  expect(warned).toHaveBeenCalledExactlyOnceWith(
    '[pdf] could not measure "latin" advance; using default 0.62',
  );
  vi.restoreAllMocks();
});
