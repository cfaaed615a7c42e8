import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { beginSong, button } from "./editor.ts";
import { startForTest } from "./program.ts";

const RATE = 48_000;

/** A recording that plays one note a second, again and again, in place of a microphone. */
function recordingOf(frequencies: readonly number[]): string {
  const samples = Int16Array.from({ length: frequencies.length * RATE }, (_, index) => {
    const seconds = (index % RATE) / RATE;
    const hz = frequencies[Math.floor(index / RATE)]!;
    const partials = [1, 2, 3, 4].map((n) => Math.sin(2 * Math.PI * n * hz * seconds) / n);
    return 8000 * Math.exp(-4 * seconds) * partials.reduce((sum, partial) => sum + partial);
  });
  const header = Buffer.alloc(44);
  header.write("RIFF");
  header.writeUInt32LE(36 + samples.byteLength, 4);
  header.write("WAVEfmt ", 8);
  // 16 bytes of format: whole numbers, one channel, so many samples and bytes a second, 2 bytes of 16 bits each.
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(RATE, 24);
  header.writeUInt32LE(2 * RATE, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write("data", 36);
  header.writeUInt32LE(samples.byteLength, 40);
  const folder = mkdtempSync(join(tmpdir(), "quavrelle-recording-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, "guitar.wav");
  writeFileSync(file, Buffer.concat([header, Buffer.from(samples.buffer)]));
  return file;
}

test("what an instrument plays is written into the score, and nobody listens afterwards", async () => {
  const flags = [
    "--use-fake-device-for-media-stream",
    `--use-file-for-fake-audio-capture=${recordingOf([329.63, 246.94, 196])}`,
  ];
  const program = await startForTest({ flags });
  const { document } = program;
  const input = () => document.evaluate(() => __quavrelleDebug!.audioInputState().status);
  await beginSong(program);
  await document.getByRole("switch", { name: "Audio input" }).click();
  await button(document, "Audio Note Input").click();
  // No string sounds like these tones, so their place on the neck is a guess.
  for (const note of ["E4", "B3", "G3"]) await document.getByText(`Wrote ${note} on string`).waitFor();
  expect(await input()).toBe("open");
  await button(document, "Audio Note Input").click();
  await expect.poll(input).toBe("closed");
});
