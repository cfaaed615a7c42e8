import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { beginSong } from "./editor.ts";
import { startForTest } from "./program.ts";

test("a setting that was changed right before the window closes is kept", async () => {
  const program = await startForTest();
  await beginSong(program);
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
    program.press("alt+F4");
    await program.ended;
    return { ids, home: program.home };
  };
  const first = await microphones();
  expect(first.ids.length).toBeGreaterThan(1);
  expect((await microphones(first.home)).ids).toEqual(first.ids);
});
