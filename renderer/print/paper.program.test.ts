import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { PrintOptions, PrintRenderResult } from "@quavrelle/bridge";
import { song } from "@quavrelle/model/testing";
import { type Browser, chromium } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { countPdfPages, printToPdfOptions } from "../../main/print/pdf.ts";
import { findBrowser } from "../../tools/browser.mjs";

const pages = fileURLToPath(new URL("../../dist/pages", import.meta.url));
const origin = "https://app.quavrelle.invalid";

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
});
afterAll(() => browser.close());

const inches = (length: number) => `${length}in`;

test.each([
  ["a4", false],
  ["a4", true],
  ["letter", false],
  ["letter", true],
] as const)("on %s, landscape %s, every engraved page is one page of the PDF", async (paper, landscape) => {
  const options: PrintOptions = {
    paper,
    landscape,
    scale: 1,
    tracks: "all",
    includeHeader: true,
    includePageNumbers: true,
  };
  const page = await browser.newPage();
  await page.route(`${origin}/**`, (route) => {
    const path = new URL(route.request().url()).pathname;
    const type = { html: "text/html", css: "text/css", js: "text/javascript" }[path.split(".").at(-1)!];
    return route.fulfill({ body: readFileSync(pages + path), contentType: type ?? "text/plain" });
  });
  await page.goto(`${origin}/print.html`);
  const model = { ...song(Array(150).fill("e e e e q q").join(" | ")), title: "Long" };
  const request = JSON.stringify({ modelJson: JSON.stringify(model), options });
  const result = await page.evaluate<PrintRenderResult, string>(
    // biome-ignore lint/suspicious/noExplicitAny: the hook is a global of the page
    (text) => (globalThis as any).__printRender(text),
    request,
  );
  const { margins, header, footer } = printToPdfOptions(options, result);
  const pdf = await page.pdf({
    format: paper === "a4" ? "A4" : "Letter",
    landscape,
    printBackground: true,
    margin: {
      top: inches(margins!.top),
      bottom: inches(margins!.bottom),
      left: inches(margins!.left),
      right: inches(margins!.right),
    },
    displayHeaderFooter: footer !== undefined,
    headerTemplate: header ?? "",
    footerTemplate: footer ?? "",
  });
  expect(result.pages).toBeGreaterThan(2);
  expect(countPdfPages(pdf)).toBe(result.pages);
  await page.close();
});
