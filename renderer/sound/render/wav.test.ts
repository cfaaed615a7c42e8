/*
 * Checks the bytes that `WavFile` writes, the size it refuses, and where it finds the end of the
 * sound.
 */
import { expect, test } from "vitest";
import { WavFile } from "./wav.ts";

test("a WAV file says what it holds, then the samples, clamped and in turn, whatever order they came in", () => {
  const file = new WavFile(4, { channels: 2, sampleRate: 44_100 });
  file.write(2, [Float32Array.of(2), Float32Array.of(-0.25)]);
  // Frame -1 is dropped, so 0.5 lands in frame 0 as floor(16383.5 + 0.5) = 16384.
  file.write(-1, [Float32Array.of(1, 0.5, -1), Float32Array.of(1, 0, Number.NaN)]);
  const bytes = file.end(3);
  const view = new DataView(bytes.buffer, 0, bytes.length);
  const text = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));
  expect([0, 8, 12, 36].map(text)).toEqual(["RIFF", "WAVE", "fmt ", "data"]);
  expect([4, 16, 24, 28, 40].map((at) => view.getUint32(at, true))).toEqual([48, 16, 44_100, 176_400, 12]);
  expect([20, 22, 32, 34].map((at) => view.getUint16(at, true))).toEqual([1, 2, 4, 16]);
  expect([...new Int16Array(bytes.buffer, 44, 6)]).toEqual([16384, 0, -32767, 0, 32767, -8192]);
});

test("more than a WAV file can count is refused", () => {
  // Four bytes a frame make 4,294,967,260, one more than the limit.
  expect(() => new WavFile(1_073_741_815, { channels: 2, sampleRate: 44_100 })).toThrow(
    "WAV is too large for RIFF",
  );
});

// At -60 dB the floor is 33: 0.002 becomes 66 and counts, 0.0009 becomes 29 and does not. The hold
// adds 500 frames, but 801 + 500 is cut to the file's 1000.
test.each([
  ["silence", [], 0],
  ["a sound, with a moment to fade", [0.002, 0], 501],
  ["a sound near the end", [...Array(800).fill(0), 0.5], 1000],
  ["nothing too quiet to hear", [0.5, 0.0009], 501],
])("the end of %s is kept", (_, samples, frames) => {
  const file = new WavFile(1000, { channels: 2, sampleRate: 1000 });
  file.write(0, [new Float32Array(samples.length), Float32Array.from(samples)]);
  expect(file.soundEnd()).toBe(frames);
});
