import { chromium, type Page } from "playwright";
import { build } from "vite";
import { findBrowser } from "../../shell/system/find-browser.mjs";

/** Of a 60 Hz display, in milliseconds. */
const FRAME = 16.7;

let opened: Promise<Page> | undefined;

/** The page of bench-page.tsx in a browser of its own, bundled as the program's pages are. */
async function openPage(): Promise<Page> {
  const result = await build({
    configFile: false,
    logLevel: "error",
    define: { "process.env.NODE_ENV": '"production"' },
    build: {
      write: false,
      target: "chrome120",
      lib: { entry: `${process.cwd()}/renderer/score/bench-page.tsx`, formats: ["iife"], name: "bench" },
    },
  });
  const [bundle] = Array.isArray(result) ? result : [result];
  const chunk = bundle && "output" in bundle ? bundle.output[0] : undefined;
  const browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
  const page = await browser.newPage({ viewport: { width: 1280, height: 840 } });
  // The program's pages are secure, and rely on it.
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto("https://bench.invalid/");
  await page.addScriptTag({ content: chunk?.code ?? "" });
  return page;
}

let shown = "";

/** Calls one of the page's functions while the given score is open. */
const measure = (open: "openPages" | "openLine", action: "scroll" | "edit" | "newTile") => async () => {
  opened ??= openPage();
  const page = await opened;
  if (open !== shown) await page.evaluate(`bench.${open}()`);
  shown = open;
  return page.evaluate<number>(`bench.${action}()`);
};

const measured = true;

export const rows = [
  {
    name: "score of 4 tracks x 200 bars: scroll",
    run: measure("openPages", "scroll"),
    goal: FRAME,
    measured,
  },
  {
    name: "score of 4 tracks x 200 bars: edit a note",
    run: measure("openPages", "edit"),
    goal: FRAME,
    measured,
  },
  {
    name: "score of 4 tracks x 300 bars in one line: new tile",
    run: measure("openLine", "newTile"),
    goal: 15,
    measured,
  },
];
