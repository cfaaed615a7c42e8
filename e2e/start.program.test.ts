/*
 * Checks how the program starts, meets a second start, and ends, including ends by a kill or a
 * crash. The tests act from outside, through keys, process signals and the browser's debugging
 * protocol, and look at exit codes, stored files and the page. Where a new window or page takes
 * the place of the old one, `attach` has to find it again through the data folder, as the earlier
 * `frame` and `document` belong to what is gone.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { attach, eventually, isRunning, startForTest } from "./program.ts";

test("the window wears its style sheets, and closing it ends the program and its browser", async () => {
  const program = await startForTest();
  expect(await program.document.title()).toBe("Quavrelle");
  expect(await program.document.evaluate(() => document.styleSheets.length)).toBeGreaterThan(0);
  await program.frame.getByRole("menuitem", { name: "File" }).waitFor();
  program.press("alt+F4");
  expect(await program.ended).toBe(0);
  expect(isRunning(program.browserId)).toBe(false);
});

test("the start screen is drawn before its program is there, and stays as it was drawn", async () => {
  const first = await startForTest();
  const song = join(first.home, "Night & Day.gp");
  writeFileSync(song, "");
  await first.document.evaluate(async (path) => {
    // The markup in the title has to be shown as text. If it became an element in one of the two
    // pages compared below, they would differ.
    await quavrelle!.recent.add({ path, title: "Night & <b>Day</b>" });
    await quavrelle!.settings.set("theme", "dark");
    await quavrelle!.settings.set("locale", "pt-BR");
  }, song);
  first.press("alt+F4");
  await first.ended;

  const { document, dataDirectory } = await startForTest({ home: first.home });
  const stored = (name: string) => JSON.parse(readFileSync(join(dataDirectory, name), "utf8"));
  const facts = {
    page: readFileSync("dist/pages/index.html", "utf8"),
    settings: stored("settings.json").values,
    recentFiles: stored("recent.json"),
    home: first.home,
  };
  // Builds the start page in a process of its own from the facts that the second program has
  // stored, to learn what its window should have been given.
  const page = execFileSync(process.execPath, ["dist/main/start-page.js"], {
    input: JSON.stringify(facts),
    encoding: "utf8",
  });
  const { size, drawn, live } = await document.evaluate(async (html) => {
    const looks = ({ documentElement: root }: Document) => [
      root.lang,
      root.dataset.theme,
      // Names of elements are made anew, and the canvas has got its size.
      root
        .querySelector(".window")!
        .innerHTML.replace(/_r_\w*?_/gi, "")
        .replace(/<canvas.*?>/, ""),
    ];
    // Elements are inert until the page is in use, so this waits, frame by frame, until none is
    // left. Comparing earlier would say nothing about what the program does to the drawn page.
    while (window.document.querySelector("[inert]")) await new Promise(requestAnimationFrame);
    const [navigation] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const drawn = looks(new DOMParser().parseFromString(html, "text/html"));
    return { size: navigation!.decodedBodySize, drawn, live: looks(window.document) };
  }, page);
  expect(live).toEqual(drawn);
  expect(live.slice(0, 2)).toEqual(["pt-BR", "dark"]);
  // The size of the page as the browser received it, in bytes, equals that of the page built here.
  // So the window was given the drawn page and not an empty one that was filled later.
  expect(size).toBe(Buffer.byteLength(page));
});

test("a second start brings the first one back as it was, and hands its files over", async () => {
  const { frame, document, home, dataDirectory, startSecond } = await startForTest();
  await document.evaluate(() => {
    const opened: string[] = [];
    // The list hangs on the window so that a later `evaluate` can read it, as variables of this
    // function can't be reached from there.
    Object.assign(window, { opened });
    quavrelle!.file.onOpenPath((path) => opened.push(path));
    quavrelle!.app.notifyReady();
  });
  const session = await frame.context().newCDPSession(frame);
  const { windowId } = await session.send("Browser.getWindowForTarget");
  const state = async () => (await session.send("Browser.getWindowBounds", { windowId })).bounds.windowState;
  const become = async (windowState: "maximized" | "minimized") => {
    await session.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
    await eventually(windowState, async () => (await state()) === windowState);
  };
  const settings = join(dataDirectory, "settings.json");
  await become("maximized");
  // The maximized state must be on disk before the window is minimized, or the test could not tell
  // whether it survives that.
  await eventually(
    "the kept bounds",
    () => existsSync(settings) && /"isMaximized": ?true/.test(readFileSync(settings, "utf8")),
  );
  await become("minimized");
  // The program looks where its window is four times a second.
  await sleep(600);
  const folder = join(home, "songs");
  mkdirSync(folder);
  writeFileSync(join(folder, "a.gp"), "");
  // The name is relative to the working folder of the second process, which ends with 0 after
  // handing it over. The first program must receive the full path.
  expect(await startSecond(["a.gp"], folder)).toBe(0);
  const opened = await eventually("the path", () =>
    document.evaluate(() => (window as unknown as { opened: string[] }).opened[0]),
  );
  expect(opened).toBe(join(folder, "a.gp"));
  // The window has to come back maximized, as it was before it was minimized, and not in its
  // normal size.
  await expect.poll(state).toBe("maximized");
});

test("a song opened while the program is still ending gets a program of its own", async () => {
  const { press, home, ended, startSecond, dataDirectory } = await startForTest();
  const file = join(home, "late.quavrelle");
  writeFileSync(
    file,
    serializeSong({ ...song("w"), title: "Late" }, { savedAt: new Date(), appVersion: "" }),
  );
  press("alt+F4");
  // Started without waiting, while the first program is still busy closing. This promise resolves
  // only when the second program ends, so it is awaited last.
  const second = startSecond([file], home);
  expect(await ended).toBe(0);
  const next = await attach(dataDirectory);
  await next.frame.waitForFunction(() => document.title.startsWith("Late"));
  await next.attached.close();
  // The second program runs on the same screen, so the same `press` reaches its window.
  press("alt+F4");
  expect(await second).toBe(0);
});

test("after a kill the browser goes too, and the next start works", async () => {
  const first = await startForTest();
  await first.kill();
  const next = await startForTest({ home: first.home });
  // The kill gives the main process no chance to end its browser, so that may take a moment and is
  // polled.
  await expect.poll(() => isRunning(first.browserId)).toBe(false);
  expect(isRunning(next.process.pid!)).toBe(true);
});

test("the program does not outlive its browser", async () => {
  const program = await startForTest();
  process.kill(program.browserId, "SIGKILL");
  expect(await program.ended).toBe(1);
});

test("a crashed page is loaded again and says so, with its way to the program", async () => {
  const { frame, document, dataDirectory } = await startForTest();
  // A mark on the old page's window, which a freshly loaded page does not have.
  await document.evaluate(() => Object.assign(window, { isOld: true }));
  const session = await frame.context().newCDPSession(frame);
  // The page that should answer is gone after this command, so the reply isn't awaited and its
  // failure is ignored.
  session.send("Page.crash").catch(() => {});
  await frame.waitForEvent("crash");
  const next = await attach(dataDirectory);
  const [isOld, recent] = await next.document.evaluate(async () => [
    "isOld" in window,
    await quavrelle!.recent.list(),
  ]);
  // No mark means that the page is new, and an answer from `recent` means that its bridge works.
  // The list is empty because this home is new.
  expect([isOld, recent]).toEqual([false, []]);
  // A locator would wait for a page that was still loading when this attached to it.
  const shown = () => next.document.evaluate(() => window.document.body.textContent);
  await expect.poll(shown).toContain("The window had to start again");
  await next.attached.close();
});
