import { song } from "@quavrelle/model/testing";
import { chromium, type Page } from "playwright";
import { findBrowser } from "../../shell/system/find-browser.mjs";

/** Of a 60 Hz display, in milliseconds. */
const FRAME = 16.7;

const GUITAR = Array(200).fill("e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4").join(" | ");
const BASS = Array(200).fill("e e e e e e e e").join(" | ");

let opened: Promise<Page> | undefined;

/** The built window with a long song, in a plain browser: there it works without a main process. */
async function openWindow(): Promise<Page> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
  const page = await browser.newPage({ viewport: { width: 1280, height: 840 } });
  await page.route("**", (route) =>
    route.fulfill({ path: `${process.cwd()}/dist/pages${new URL(route.request().url()).pathname}` }),
  );
  await page.goto("https://bench.invalid/index.html");
  await page.locator(".start").first().click();
  await page.locator(".score-surface canvas").first().waitFor();
  const model = song(`guitar: ${GUITAR}\nguitar: ${GUITAR}\nbass: ${BASS}\ndrums: ${BASS}`);
  await page.evaluate((long) => globalThis.__quavrelleDebug!.forceModelForTest(long), model);
  // The sound is being built; a user who writes has it already.
  await page.waitForTimeout(3000);
  return page;
}

/** Milliseconds from the key until the browser can show what it did. */
const press = (...keys: string[]) => {
  let count = 0;
  return async () => {
    opened ??= openWindow();
    const page = await opened;
    return page.evaluate(
      async (key) => {
        const later = () => new Promise((resolve) => setTimeout(resolve));
        await new Promise(requestAnimationFrame);
        await later();
        const start = performance.now();
        document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
        await later();
        return performance.now() - start;
      },
      keys[count++ % keys.length]!,
    );
  };
};

const enterFret = press("5", "7");
const playOrPause = press(" ");

/** After an edit, so that the whole song has to be written out anew. */
const play = async () => {
  await enterFret();
  const time = await playOrPause();
  await playOrPause();
  return time;
};

export const rows = [
  {
    name: "window with 4 tracks x 200 bars: move the cursor",
    run: press("ArrowRight"),
    goal: FRAME,
    measured: true,
  },
  {
    name: "window with 4 tracks x 200 bars: enter a fret",
    run: enterFret,
    goal: FRAME,
    measured: true,
  },
  { name: "window with 4 tracks x 200 bars: play it after an edit", run: play, goal: 100, measured: true },
];
