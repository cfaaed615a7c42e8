import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { scoreIn } from "./editor.ts";
import { type Program, startProgram } from "./program.ts";

/*
 * What a song of 8 tracks and 400 bars takes of the user's time.
 */

const PATIENCE = 120_000;
const BAR = "e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4";
const GUITAR = Array(400).fill(BAR).join(" | ");
const folder = mkdtempSync(join(tmpdir(), "quavrelle-bench-"));
const file = join(folder, "Long.quavrelle");
const long = song(Array(8).fill(`guitar: ${GUITAR}`).join("\n"));
writeFileSync(file, serializeSong({ ...long, title: "Long" }, { savedAt: new Date(), appVersion: "1.0.0" }));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));

/** Milliseconds from the start of the process until the song can be read. */
const startToScore = async () => {
  const program = await startProgram({ args: [file] });
  await scoreIn(program.document);
  const shownAt = await program.document.evaluate(async () => {
    await new Promise(requestAnimationFrame);
    return Date.now();
  });
  await program.stop();
  return shownAt - program.startedAt;
};

let opened: Promise<Program> | undefined;
const withSong = async () => {
  opened ??= startProgram({ args: [file] });
  const program = await opened;
  await scoreIn(program.document);
  return program;
};

/** The longest time in which the page does not answer while it exports a .gp file. */
const silenceOfGpExport = async () => {
  const { document, frame, press } = await withSong();
  // The export of an unchanged song is kept, and an unsaved song would be written while this measures.
  press("5", "ctrl+s");
  await sleep(3000);
  await document.evaluate(() => {
    let last = performance.now();
    globalThis.longestSilence = 0;
    setInterval(() => {
      const now = performance.now();
      globalThis.longestSilence = Math.max(globalThis.longestSilence, now - last);
      last = now;
    });
  });
  press("ctrl+shift+e");
  await frame.getByRole("dialog").waitFor({ timeout: PATIENCE });
  const longest = await document.evaluate(() => globalThis.longestSilence);
  press("Escape");
  await frame.getByRole("dialog").waitFor({ state: "detached" });
  return longest;
};
declare global {
  var longestSilence: number;
}

/** Milliseconds from the click until the user is asked for a name. */
const pdf = async () => {
  const { document, frame, press } = await withSong();
  press("ctrl+p");
  const save = document.getByRole("dialog").getByRole("button", { name: "Export PDF…" });
  await save.waitFor();
  const start = performance.now();
  await save.click();
  await frame.getByRole("dialog").waitFor({ timeout: PATIENCE });
  const time = performance.now() - start;
  press("Escape");
  await frame.getByRole("dialog").waitFor({ state: "detached" });
  press("Escape");
  return time;
};

export const rows = [
  { name: "8 tracks x 400 bars: start to score", run: startToScore, times: 5, goal: 3000, measured: true },
  {
    name: "8 tracks x 400 bars: page silent while it exports .gp",
    run: silenceOfGpExport,
    times: 3,
    goal: 100,
    measured: true,
  },
  { name: "8 tracks x 400 bars: PDF", run: pdf, times: 3, goal: 10_000, measured: true },
];
