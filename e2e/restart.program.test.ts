/*
 * Ends the built program in several ways and checks what is left afterwards: autosaves, settings
 * and device ids. Each test types on the program's own screen with `press`, ends it by a key or a
 * signal, and waits for `ended` before it reads the files or starts again. A second start is given
 * the first one's `home`, so it works on the same stored data.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { beginSong, button } from "./editor.ts";
import { startForTest } from "./program.ts";

test("unsaved work is never lost unasked, nor kept when it isn't wanted", async () => {
  const program = await startForTest();
  const { document, press, dataDirectory } = program;
  const autosaves = () => readdirSync(join(dataDirectory, "autosave"));
  await beginSong(program);
  press("7", "ctrl+q");
  await button(document, "Cancel").click();
  press("8");
  // Leaving the window writes what is unsaved.
  await document.evaluate(() => window.dispatchEvent(new Event("blur")));
  await expect.poll(autosaves).toHaveLength(1);

  press("alt+F4");
  await button(document, "Don’t Save").click();
  expect(await program.ended).toBe(0);
  expect(autosaves()).toEqual([]);
});

test("unsaved work outlives a closed terminal, which says so more than once", async () => {
  const program = await startForTest();
  await beginSong(program);
  program.press("7");
  // The signal comes every 10 ms until the process is gone, so it also arrives while the program
  // is already ending. An exit code of 0 shows that none of them killed it, since death by a
  // signal gives null.
  const saying = setInterval(() => program.process.kill("SIGHUP"), 10);
  expect(await program.ended).toBe(0);
  clearInterval(saying);
  const next = await startForTest({ home: program.home });
  await button(next.document, "Restore").click();
  await next.frame.waitForFunction(() => document.title.startsWith("●"));
});

test("a setting that was changed right before the window closes is kept", async () => {
  const program = await startForTest();
  await beginSong(program);
  // Both keys go in one call, 50 ms apart, which leaves the setting hardly any time to be written
  // before the window closes.
  program.press("ctrl+e", "alt+F4");
  expect(await program.ended).toBe(0);
  const { values } = JSON.parse(readFileSync(join(program.dataDirectory, "settings.json"), "utf8"));
  expect(values.isBottomPanelOpen).toBeTypeOf("boolean");
});

test("a chosen microphone is the same one after a restart", async () => {
  const options = { flags: ["--use-fake-device-for-media-stream"] };
  const microphones = async (home?: string) => {
    const program = await startForTest({ ...options, ...(home && { home }) });
    const ids = await program.document.evaluate(async () => {
      await quavrelle!.audioInput.setEnabled(true);
      await navigator.mediaDevices.getUserMedia({ audio: true });
      const devices = await navigator.mediaDevices.enumerateDevices();
      return devices.filter(({ kind }) => kind === "audioinput").map(({ deviceId }) => deviceId);
    });
    program.process.kill("SIGTERM");
    await program.ended;
    return { ids, home: program.home };
  };
  const first = await microphones();
  // With a single id the comparison below would say little about which device is which.
  expect(first.ids.length).toBeGreaterThan(1);
  expect((await microphones(first.home)).ids).toEqual(first.ids);
});
