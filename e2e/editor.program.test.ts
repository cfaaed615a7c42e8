import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Frame } from "playwright";
import { afterEach, expect, test } from "vitest";
import { eventually, type Program, type StartOptions, startProgram } from "./program.ts";

const programs: Program[] = [];
const start = async (options?: StartOptions) => {
  const program = await startProgram(options);
  programs.push(program);
  return program;
};
afterEach(async () => {
  for (const program of programs.splice(0).reverse()) await program.stop();
});

const button = (document: Frame, name: string | RegExp) => document.getByRole("button", { name }).first();
/** A new song for a guitar, with the score on show. */
const beginSong = async ({ document }: Program) => {
  await button(document, /Electric Guitar/).click();
  await scoreIn(document);
};
const scoreIn = (document: Frame) => document.locator(".score-surface canvas").first().waitFor();

const songIn = (path: string) => JSON.parse(readFileSync(path, "utf8")).model;
const fretsIn = (path: string): (number | undefined)[] =>
  songIn(path).tracks[0].bars.flatMap((bar: { voices: { beats: { notes: { fret: number }[] }[] }[] }) =>
    bar.voices[0]!.beats.map(({ notes }) => notes[0]?.fret),
  );

/** Answers the shell's save dialog with the name that it suggests. */
const acceptName = async ({ frame, press }: Program) => {
  await frame.getByRole("dialog").waitFor();
  press("Return");
};

test("write a song, save it, open it again, and put it on paper", async () => {
  const program = await start();
  const { document, home, press } = program;

  await beginSong(program);
  press("5", "Right", "7", "Right", "1", "2", "Right", "8", "Right", "3");
  press("ctrl+z", "ctrl+s");
  await acceptName(program);
  const file = join(home, "Untitled Song.quavrelle");
  await eventually("the file", () => existsSync(file));
  expect(fretsIn(file)).toEqual([5, 7, 12, 8, undefined]);

  press("ctrl+p");
  await button(document, "Export PDF…").click();
  await acceptName(program);
  const pdf = join(home, "Untitled Song.pdf");
  await eventually("the PDF", () => existsSync(pdf));
  expect(readFileSync(pdf).subarray(0, 5).toString()).toBe("%PDF-");
  await document.getByRole("dialog").waitFor({ state: "detached" });

  press("alt+F4");
  expect(await program.ended).toBe(0);

  const next = await start({ home });
  await next.document.getByRole("option", { name: "Untitled Song" }).click();
  await scoreIn(next.document);
  next.press("9", "ctrl+s");
  await eventually("the second save", () => fretsIn(file)[0] === 9);
});

test("the start screen loads neither the score view nor anything else that it can do without", async () => {
  const program = await start();
  const { document } = program;
  const loaded = () =>
    document.evaluate(() =>
      performance
        .getEntriesByType("resource")
        .map(({ name }) => name)
        .join(),
    );
  expect(await loaded()).not.toContain("tabs-renderer");
  await beginSong(program);
  await expect.poll(loaded).toContain("tabs-renderer");
});

test("work that a crash cut off comes back", async () => {
  const first = await start();
  await beginSong(first);
  first.press("7");
  // Leaving the window writes what is unsaved.
  await first.document.evaluate(() => window.dispatchEvent(new Event("blur")));
  await expect
    .poll(() => first.document.evaluate(async () => (await quavrelle!.autosave.list()).length))
    .toBe(1);
  await first.kill();

  const next = await start({ home: first.home });
  await button(next.document, "Restore").click();
  next.press("Right", "5", "ctrl+s");
  await acceptName(next);
  const file = join(first.home, "Untitled Song.quavrelle");
  await eventually("the file", () => existsSync(file));
  expect(fretsIn(file).slice(0, 2)).toEqual([7, 5]);
});
