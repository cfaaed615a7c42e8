import { expect, test } from "vitest";
import { trailingSilenceEnd } from "./render-song.ts";
import { encodeWav16 } from "./wav.ts";

test("a WAV file says what it holds, then the samples, clamped and in turn", () => {
  const bytes = encodeWav16([Float32Array.of(0.5, -1, 2), Float32Array.of(0, Number.NaN, -0.25)], 44_100);
  const view = new DataView(bytes.buffer);
  const text = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));
  expect([0, 8, 12, 36].map(text)).toEqual(["RIFF", "WAVE", "fmt ", "data"]);
  expect([4, 16, 24, 28, 40].map((at) => view.getUint32(at, true))).toEqual([48, 16, 44_100, 176_400, 12]);
  expect([20, 22, 32, 34].map((at) => view.getUint16(at, true))).toEqual([1, 2, 4, 16]);
  expect([...new Int16Array(bytes.buffer, 44)]).toEqual([16384, 0, -32767, 0, 32767, -8192]);
});

test.each([
  ["no channel", [], 44_100, "WAV needs at least one channel"],
  ["a broken rate", [1], 44_100.5, "Invalid sample rate: 44100.5"],
  ["channels of unequal length", [1, 2], 44_100, "Channel lengths differ"],
  ["more than the file can count", [1_073_741_815, 1_073_741_815], 44_100, "WAV is too large for RIFF"],
])("%s is refused", (_, lengths, sampleRate, message) => {
  const channels = lengths.map((length) => ({ length }) as Float32Array);
  expect(() => encodeWav16(channels, sampleRate)).toThrow(message);
});

test.each([
  ["silence", [], 0],
  ["a sound, with a moment to fade", [0.002, 0], 501],
  ["a sound near the end", [...Array(800).fill(0), 0.5], 1000],
  ["nothing too quiet to hear", [0.5, 0.0009], 501],
])("the end of %s is kept", (_, samples, frames) => {
  const channel = new Float32Array(1000);
  channel.set(samples);
  expect(trailingSilenceEnd([new Float32Array(1000), channel], 1000)).toBe(frames);
});
