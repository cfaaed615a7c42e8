/*
 * Plays a few notes in the running program and reads the level at its pedalboard, then exports the
 * same song and looks at the samples in the file.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { acceptName, beginSong } from "./editor.ts";
import { eventually, startForTest } from "./program.ts";

test("a song sounds when it is played, falls silent when it stops, and is exported as it sounds", async () => {
  const program = await startForTest();
  const { document, frame, home, press } = program;
  const level = () => document.evaluate(() => __quavrelleDebug!.pedalboardLevel());
  await beginSong(program);
  await expect.poll(() => document.evaluate(() => __quavrelleDebug!.stringKernelSource())).toBe("wasm");
  press("5", "Right", "7", "Right", "5", "Right", "7", "Home");

  press("space");
  await expect.poll(level).toBeGreaterThan(0.01);
  press("space");
  await expect.poll(level).toBeLessThan(0.001);

  await frame.getByRole("menuitem", { name: "File" }).click();
  await frame.getByRole("menuitem", { name: "Export Audio (WAV)…" }).click();
  await acceptName(program);
  const file = join(home, "Untitled Song.wav");
  await eventually("the file", () => existsSync(file));
  // The first 44 bytes are the header of a plain WAV file. The copy is needed because `buffer` of
  // the slice itself would still begin with that header.
  const samples = new Int16Array(new Uint8Array(readFileSync(file).subarray(44)).buffer);
  expect(samples.length).toBeGreaterThan(2 * 2 * 44_100);
  // Only a part is spread, because each sample becomes an argument and a whole file could be too
  // many for one call.
  expect(Math.max(...samples.subarray(0, 44_100))).toBeGreaterThan(1000);
});
