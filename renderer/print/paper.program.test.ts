/*
 * Prints a long song in a real Chromium and checks that the PDF has as many pages as the engraver
 * made. The built page is served out of `dist/pages` by an intercepted route, so a build has to
 * come first. Each test opens its own window and calls `__printRender` there; the browser is
 * shared by them and closed at the end.
 */
import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { PrintOptions, PrintRenderResult } from "@quavrelle/bridge";
import { song } from "@quavrelle/model/testing";
import { type Browser, chromium, type Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { countPdfPages, printToPdfOptions } from "../../main/print/print.ts";
import { findBrowser } from "../../shell/system/find-browser.mjs";

const built = fileURLToPath(new URL("../../dist/pages", import.meta.url));
/**
 * Names under `.invalid` never resolve, so a request that slips past the route fails instead of
 * reaching a server.
 */
const origin = "https://app.quavrelle.invalid";
const types: Record<string, string> = { html: "text/html", css: "text/css", js: "text/javascript" };

const modelJson = JSON.stringify({
  ...song(Array(150).fill("e e e e q q").join(" | ")),
  title: "Long",
});
const a4: PrintOptions = {
  paper: "a4",
  landscape: false,
  scale: 1,
  tracks: "all",
  includeHeader: true,
  includePageNumbers: true,
};

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
});
afterAll(() => browser.close());

/** The built print page in a fresh window. */
async function openPrintPage(): Promise<Page> {
  const page = await browser.newPage();
  await page.route(`${origin}/**`, (route) => {
    // The path keeps its leading slash, so `/print.html` can simply be put behind `built`.
    const path = new URL(route.request().url()).pathname;
    const contentType = types[path.split(".").at(-1)!] ?? "text/plain";
    return route.fulfill({ body: readFileSync(built + path), contentType });
  });
  await page.goto(`${origin}/print.html`);
  return page;
}

/**
 * Stringified twice: the inner call makes the request, the outer one turns that text into a string
 * literal for the evaluated script.
 */
const render = (page: Page, options: PrintOptions) =>
  page.evaluate<PrintRenderResult>(
    `__printRender(${JSON.stringify(JSON.stringify({ modelJson, options }))})`,
  );

test.each([
  ["a4", false],
  ["a4", true],
  ["letter", false],
  ["letter", true],
] as const)("on %s, landscape %s, every engraved page is one page of the PDF", async (paper, landscape) => {
  const options = { ...a4, paper, landscape };
  const page = await openPrintPage();
  const result = await render(page, options);
  const { margins, header, footer } = printToPdfOptions(options, result);
  const inches = (side: keyof NonNullable<typeof margins>) => `${margins![side]}in`;
  const pdf = await page.pdf({
    format: paper === "a4" ? "A4" : "Letter",
    landscape,
    printBackground: true,
    margin: {
      top: inches("top"),
      bottom: inches("bottom"),
      left: inches("left"),
      right: inches("right"),
    },
    displayHeaderFooter: footer !== undefined,
    headerTemplate: header ?? "",
    footerTemplate: footer ?? "",
  });
  expect(result.pages).toBeGreaterThan(2);
  // A drawing that runs over its sheet adds pages to the PDF, but not to `result.pages`, which
  // counts drawings.
  expect(countPdfPages(pdf)).toBe(result.pages);
  await page.close();
});

test("a fresh window draws the same pages the first time as the second", async () => {
  const page = await openPrintPage();
  const drawn = () => page.evaluate<string>("document.body.innerHTML");
  await render(page, a4);
  const first = await drawn();
  await render(page, a4);
  // Compared outside of `expect`, so that a failure doesn't print two texts of over 100,000
  // characters.
  expect((await drawn()) === first).toBe(true);
  // Two empty pages would be equal too.
  expect(first.length).toBeGreaterThan(100_000);
  await page.close();
});
