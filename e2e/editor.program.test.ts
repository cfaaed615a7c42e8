/*
 * Drives the running program by keys and clicks through whole sittings: writing, saving and
 * exporting a song, a start that loads little, and recovery after a kill. Two of the tests start
 * the program again on the first run's home folder, so what the second run shows must have come
 * from the disk. Songs are judged by the frets in the saved file, not by the drawing.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { acceptName, beginSong, button, fretsIn, scoreIn } from "./editor.ts";
import { eventually, startForTest } from "./program.ts";

test("write a song, save it, open it again, and put it on paper", async () => {
  const program = await startForTest();
  const { document, home, press } = program;

  await beginSong(program);
  // "1" and "2" without a move between them make one fret, 12. The undo then takes back only the
  // 3, so the fifth beat stays without a note and reads as undefined.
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

  const next = await startForTest({ home });
  await next.document.getByRole("option", { name: "Untitled Song" }).click();
  await scoreIn(next.document);
  next.press("9", "ctrl+s");
  // The file is there since the first save, so only its content tells that the second one is done.
  await eventually("the second save", () => fretsIn(file)[0] === 9);
});

test("the start screen loads neither the score view nor anything else that it can do without", async () => {
  const program = await startForTest();
  const { document } = program;
  const loaded = () =>
    document.evaluate(() =>
      performance
        .getEntriesByType("resource")
        .map(({ name }) => name)
        .join(),
    );
  // Must be asked before a song is begun. The later check that the same name does appear keeps
  // this one from passing merely because the script is called something else.
  expect(await loaded()).not.toContain("open-document");
  await beginSong(program);
  await expect.poll(loaded).toContain("open-document");
});

test("work that a crash cut off comes back", async () => {
  const first = await startForTest();
  await beginSong(first);
  first.press("7");
  // Leaving the window writes what is unsaved.
  await first.document.evaluate(() => window.dispatchEvent(new Event("blur")));
  await expect
    .poll(() => first.document.evaluate(async () => (await quavrelle!.autosave.list()).length))
    .toBe(1);
  // Only after the autosave is listed: a kill leaves the program no time to write.
  await first.kill();

  const next = await startForTest({ home: first.home });
  await button(next.document, "Restore").click();
  await scoreIn(next.document);
  next.press("Right", "5", "ctrl+s");
  await acceptName(next);
  const file = join(first.home, "Untitled Song.quavrelle");
  await eventually("the file", () => existsSync(file));
  expect(fretsIn(file).slice(0, 2)).toEqual([7, 5]);
});
