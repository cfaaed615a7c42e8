import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { chromium, type Page } from "playwright";
import { findBrowser } from "../../shell/system/find-browser.mjs";

/** Of a 60 Hz display, in milliseconds. */
const FRAME = 16.7;

const GUITAR = Array(200).fill("e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4").join(" | ");
const BASS = Array(200).fill("e e e e e e e e").join(" | ");

const SMALL_BAND = song(`guitar: ${GUITAR}\nguitar: ${GUITAR}\nbass: ${BASS}\ndrums: ${BASS}`);
const BIG_BAND = song(`${`guitar: ${GUITAR}\nbass: ${BASS}\n`.repeat(5)}drums: ${BASS}`);

/**
 * The built window with a long song, in a plain browser: there it works without a main process. `slowness` makes an old
 * computer of this one.
 */
async function openWindow(model: SongModel, slowness = 1): Promise<Page> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
  const page = await browser.newPage({ viewport: { width: 1280, height: 840 } });
  await page.route("**", (route) =>
    route.fulfill({ path: `${process.cwd()}/dist/pages${new URL(route.request().url()).pathname}` }),
  );
  await page.goto("https://bench.invalid/index.html");
  await page.locator(".start").first().click();
  await page.locator(".score-surface canvas").first().waitFor();
  await page.evaluate((long) => globalThis.__quavrelleDebug!.forceModelForTest(long), model);
  // The sound is being built; a user who writes has it already.
  await page.waitForTimeout(3000);
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: slowness });
  return page;
}

const once = <Value>(make: () => Value) => {
  let made: Value | undefined;
  return () => {
    made ??= make();
    return made;
  };
};

const onThisComputer = once(() => openWindow(SMALL_BAND));
const onAnOldOne = once(() => openWindow(BIG_BAND, 4));

/** Milliseconds from the key until the browser can show what it did. */
const press = (open: () => Promise<Page>, ...keys: string[]) => {
  let count = 0;
  return async () => {
    const page = await open();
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

const enterFret = press(onThisComputer, "5", "7");
const playOrPause = press(onThisComputer, " ");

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
    run: press(onThisComputer, "ArrowRight"),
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
  {
    name: "11 tracks x 200 bars on an old computer: move the cursor",
    run: press(onAnOldOne, "ArrowRight"),
    goal: 100,
    measured: true,
  },
  {
    name: "11 tracks x 200 bars on an old computer: enter a fret",
    run: press(onAnOldOne, "5", "7"),
    goal: 100,
    measured: true,
  },
];
