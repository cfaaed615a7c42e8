/*
 * Times the program's start, its opening of songs and its saving, and adds up the script that a
 * start has to load. The start is also set against a bare Node process that opens the same
 * browser, which gives a ratio that depends less on the machine. Opening and saving share one
 * running program and the counter of songs opened so far, which tells both of them which file is
 * on show.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { findBrowser, sandboxFlags } from "@quavrelle/shell/find-browser";
import { chromium } from "playwright";
import { scoreIn } from "./editor.ts";
import { eventually, openIn, type Program, startProgram } from "./program.ts";
import { startScreen } from "./screen.ts";

const GUITAR = Array(200).fill("e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4").join(" | ");
const BASS = Array(200).fill("e e e e e e e e").join(" | ");

/**
 * Runs inside the page, so it can use nothing from this module. The sum is wall-clock time, which
 * can be compared with a `Date.now()` taken in another process.
 */
const firstPaint = async () => {
  const first = () => performance.getEntriesByName("first-contentful-paint")[0];
  while (!first()) await new Promise(requestAnimationFrame);
  return performance.timeOrigin + first()!.startTime;
};

/** Milliseconds from the start of the process until its document has painted. */
const startToFirstPaint = async () => {
  const program = await startProgram({ home: usedHome });
  const paintedAt = await program.document.evaluate(firstPaint);
  await program.stop();
  return paintedAt - program.startedAt;
};
/**
 * Shared by the runs, so later ones start on a home that has been used already. The bare browser
 * keeps its profile in here too.
 */
const usedHome = mkdtempSync(join(tmpdir(), "quavrelle-bench-"));

/** In kB, without the texts: what the page's scripts import before anything is drawn. The rest comes behind that. */
const scriptAtStart = () => {
  const assets = join(process.cwd(), "dist/pages/assets");
  // Files of earlier builds are dated back.
  const files = readdirSync(assets).filter((name) => statSync(join(assets, name)).mtimeMs > 0);
  const loaded = new Set(files.filter((name) => /^(begin|main)-.*\.js$/.test(name)));
  let size = 0;
  // A Set also visits what is added during the loop, so imports of imports are followed, and each
  // file counts once even if several import it.
  for (const name of loaded) {
    const code = readFileSync(join(assets, name), "utf8");
    size += Buffer.byteLength(code) / 1000;
    // Matches static imports only: in `import("./x.js")` the bracket stands between the word and
    // the quote.
    for (const [, imported] of code.matchAll(/(?:from|import)\s*"\.\/([\w.-]+\.js)"/g)) loaded.add(imported!);
  }
  return size;
};

/** The same for Node that does nothing but start the browser with one word. */
const bareStart = async () => {
  const screen = await startScreen();
  const profile = join(usedHome, "bare");
  const portFile = join(profile, "DevToolsActivePort");
  // The profile is used again in each run, and a port file left from the last one would be read as
  // the new port.
  rmSync(portFile, { force: true });
  const flags = [
    `--user-data-dir=${profile}`,
    "--remote-debugging-port=0",
    "--no-first-run",
    ...sandboxFlags,
  ];
  // JSON is valid as script, so the array can be spread into `spawn` as the browser's path and its
  // list of flags.
  const startBrowser = `require("child_process").spawn(...${JSON.stringify([
    findBrowser(),
    [...flags, "--app=data:text/html,Quavrelle"],
  ])})`;
  const startedAt = Date.now();
  const node = spawn(process.execPath, ["-e", startBrowser], {
    env: { ...process.env, DISPLAY: screen.name },
  });
  const port = await eventually(
    "the browser's port",
    () => existsSync(portFile) && readFileSync(portFile, "utf8").split("\n")[0],
  );
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = await eventually("the page", () => browser.contexts()[0]!.pages()[0]);
  const paintedAt = await page.evaluate(firstPaint);
  await (await browser.newBrowserCDPSession()).send("Browser.close");
  // Node exits only when its child has ended, so the screen is not taken away from a browser that
  // is still closing.
  await once(node, "exit");
  screen.stop();
  return paintedAt - startedAt;
};

/** Measured side by side, since the computer's other work slows both. */
const startToBareStart = async () => (await startToFirstPaint()) / (await bareStart());

/** The running program, and two long songs to change between. */
const openLongSongs = async () => {
  const program = await startProgram();
  const model = song(`guitar: ${GUITAR}\nguitar: ${GUITAR}\nbass: ${BASS}\ndrums: ${BASS}`);
  const paths = ["First", "Second"].map((title) => {
    const path = join(program.home, `${title}.quavrelle`);
    writeFileSync(path, serializeSong({ ...model, title }, { savedAt: new Date(), appVersion: "1.0.0" }));
    return path;
  });
  return { program, paths };
};
let opened: ReturnType<typeof openLongSongs> | undefined;
let count = 0;

/** Opens the other song. */
const open = async () => {
  opened ??= openLongSongs();
  const { program, paths } = await opened;
  const path = paths[count++ % 2]!;
  // `count` has already gone up here. The first call takes `paths[0]` and leaves 1, which is odd:
  // "First". The second takes `paths[1]` and leaves 2: "Second".
  const title = count % 2 ? "First" : "Second";
  const start = performance.now();
  openIn(program, path);
  await program.frame.waitForFunction((name) => document.title.startsWith(name), title);
  await scoreIn(program.document);
  return performance.now() - start;
};

/** From the key until the new file stands in the old one's place. */
const save = async () => {
  // There must be a song on show. After one opening `count` is 1, so the index below is 0, the
  // file opened last.
  if (count === 0) await open();
  const { program, paths } = await opened!;
  const path = paths[(count - 1) % 2]!;
  // The content would not tell, as the song is unchanged. A file put in the old one's place has
  // another inode number.
  const before = statSync(path).ino;
  const start = performance.now();
  await pressSave(program);
  while (statSync(path).ino === before) await sleep(1);
  return performance.now() - start;
};

/**
 * Dispatching is synchronous, so the page's key listeners have been called by the time this
 * resolves; the writing may still go on.
 */
const pressSave = ({ document }: Program) =>
  document.evaluate(() => {
    const key = { key: "s", code: "KeyS", ctrlKey: true, bubbles: true, cancelable: true };
    window.document.body.dispatchEvent(new KeyboardEvent("keydown", key));
  });

export const rows = [
  { name: "start to first paint", run: startToFirstPaint, times: 7, goal: 1000, measured: true },
  {
    name: "the same, as a multiple of bare Node and browser",
    run: startToBareStart,
    times: 7,
    goal: 1.25,
    measured: true,
  },
  { name: "script that the start loads, in kB", run: scriptAtStart, times: 1, goal: 618, measured: true },
  { name: "open a song of 4 tracks x 200 bars in the program", run: open, measured: true },
  { name: "save a song of 4 tracks x 200 bars in the program", run: save, measured: true },
];
