/*
 * Runs the worklet class in Node against the built kernel, with stubs for the globals of the audio
 * thread. Importing the module hands its class to the stubbed registerProcessor, and startWorklet
 * builds a processor from it. Tests post commands straight into the port's handler, render quanta
 * and look at the samples, while the processor's answers gather in the shared events array. Notes
 * are told apart by routing their channels to different outputs.
 */
import { readFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import type { KarplusWorkletCommand, KarplusWorkletEvent } from "./worklet-messages.ts";

const RATE = 48000;
const wasmBytes = readFileSync(
  new URL("../../../packages/kernel/build/thrumwellString.wasm", import.meta.url),
);

interface Processor {
  readonly port: { onmessage(event: { data: unknown }): void };
  process(inputs: [], outputs: Float32Array[][]): boolean;
}
type ProcessorClass = new (options: { processorOptions?: { wasmBytes: Uint8Array } }) => Processor;

let KarplusWorkletProcessor: ProcessorClass;
let events: KarplusWorkletEvent[] = [];

// The stubs have to stand before the import, because the module extends AudioWorkletProcessor and
// registers its class while it is evaluated. Without resetModules a second import would come from
// the cache and register nothing.
beforeEach(async () => {
  vi.stubGlobal("sampleRate", RATE);
  vi.stubGlobal("currentFrame", 0);
  vi.stubGlobal(
    "AudioWorkletProcessor",
    class {
      port = { postMessage: (event: KarplusWorkletEvent) => events.push(event) };
    },
  );
  vi.stubGlobal("registerProcessor", (_: string, processor: ProcessorClass) => {
    KarplusWorkletProcessor = processor;
  });
  vi.resetModules();
  await import("./karplusWorklet.ts");
});

/** The worklet without its audio thread: what is posted arrives before the next quantum. */
function startWorklet({ outputs = 2, quantum = 128 } = {}) {
  // Emptied before the constructor runs, which already reports on the kernel.
  events = [];
  const processor = new KarplusWorkletProcessor({ processorOptions: { wasmBytes } });
  let frame = 0;
  let isAlive = true;
  return {
    post: (...commands: (KarplusWorkletCommand | unknown)[]) => {
      for (const data of commands) processor.port.onmessage({ data });
    },
    isAlive: () => isAlive,
    /** Renders so many quanta, and gives each output's left and right channel. */
    render(quanta: number) {
      const sound = Array.from({ length: outputs }, () =>
        [0, 1].map(() => new Float32Array(quanta * quantum)),
      );
      // The frame count lives outside render, so a second call goes on where the first ended:
      // after render(10), at frame 1280.
      for (let i = 0; i < quanta; i++, frame += quantum) {
        vi.stubGlobal("currentFrame", frame);
        // Subarrays share memory with the full-length channels, so what the processor writes lands
        // in the result without copying.
        const views = sound.map((channels) =>
          channels.map((samples) => samples.subarray(i * quantum, (i + 1) * quantum)),
        );
        isAlive = processor.process([], views);
      }
      return sound;
    },
  };
}

const noteOn = (id: number, more: Partial<Extract<KarplusWorkletCommand, { type: "noteOn" }>> = {}) => ({
  type: "noteOn",
  id,
  channel: 0,
  frequency: 220,
  velocity: 1,
  atTime: 0,
  seed: 1,
  toneCutoffHz: 9000,
  outputGain: 1,
  releaseTimeConstant: 0.04,
  variant: "standard",
  ...more,
});

const firstSound = (samples: Float32Array) => samples.findIndex((sample) => sample !== 0);
const peak = (samples: Float32Array) => Math.max(...samples.map(Math.abs));
const isSilent = (samples: Float32Array) => samples.every((sample) => sample === 0);

test("every note starts at its own frame", () => {
  const worklet = startWorklet();
  // Frames 1000 and 1010 fall into the same quantum, 896 to 1023, so the distance of 10 shows that
  // starts aren't rounded to quanta. The malformed entries must not spoil the valid route beside
  // them.
  worklet.post(
    { type: "setChannelOutputs", entries: [[1, 1], "nonsense", [2, "two"]] },
    noteOn(0, { atTime: 1000 / RATE }),
    noteOn(1, { atTime: 1010 / RATE, channel: 1 }),
  );
  const [first, second] = worklet.render(10);
  expect(events).toEqual([{ type: "kernelReady" }]);
  expect(firstSound(second![0]!) - firstSound(first![0]!)).toBe(10);
  expect(firstSound(first![0]!) - 1000).toBeLessThan(3);
});

test.each([
  ["allNotesOff", "stays"],
  ["shutdown", "ends"],
])("after %s nothing sounds, not even what was handed over for later, and the worklet %s", (type, fate) => {
  const worklet = startWorklet();
  worklet.post(noteOn(0), noteOn(1, { atTime: 0.1 }), { type: "noteOff", id: 0, atTime: 0.12 });
  worklet.render(10);
  worklet.post({ type });
  // 250 quanta reach frame 33280, well past the waiting note at 4800 and its noteOff at 5760.
  worklet.render(250);
  expect(isSilent(worklet.render(20)[0]![0]!)).toBe(true);
  expect(worklet.isAlive()).toBe(fate === "stays");
});

test("a full house gives up its oldest note, first of those that fade already", () => {
  const worklet = startWorklet({ outputs: 3 });
  // Channel 0 goes to output 1 and channel 20 to output 2, so the two candidates for removal can
  // be heard alone.
  const routes = Array.from({ length: 34 }, (_, id) => [id, id === 0 ? 1 : id === 20 ? 2 : 0]);
  worklet.post({ type: "setChannelOutputs", entries: routes });
  for (let id = 0; id < 32; id++) {
    worklet.post(noteOn(id, { channel: id }));
    // A quantum between the notes gives each a different age.
    worklet.render(1);
  }
  // Note 32 is the 33rd and takes the place of the released note 20. Only the next one, with no
  // released note left, costs note 0 its place.
  worklet.post({ type: "noteOff", id: 20, atTime: 0 }, noteOn(32, { channel: 32 }));
  const [, oldest, fading] = worklet.render(4);
  expect(isSilent(fading![0]!)).toBe(true);
  expect(isSilent(oldest![0]!)).toBe(false);
  worklet.post(noteOn(33, { channel: 33 }));
  expect(isSilent(worklet.render(4)[1]![0]!)).toBe(true);
});

test("notes that make room for a chord fade before it, without a click", () => {
  const worklet = startWorklet();
  worklet.post({ type: "setChannelOutputs", entries: [[1, 1]] });
  for (let id = 0; id < 32; id++) worklet.post(noteOn(id, { frequency: 110, seed: id }));
  const chordAt = 20_000;
  // Thirty chord notes on output 1 leave room for two of the 32 old ones, hence a limit of a
  // quarter of the peak below, not silence.
  for (let id = 32; id < 62; id++) worklet.post(noteOn(id, { channel: 1, atTime: chordAt / RATE }));
  const [old] = worklet.render(200)[0]!;
  // Reads the preceding sample from the whole channel, since the subarray has none before its
  // first.
  const steepest = (from: number, to: number) =>
    peak(old!.subarray(from, to).map((sample, index) => sample - old![from + index - 1]!));
  expect(peak(old!.subarray(chordAt, chordAt + 100))).toBeLessThan(peak(old!) / 4);
  // A click would be a jump between neighbouring samples, so the steepest step around the fade is
  // held against an undisturbed stretch, frames 18000 to 19000.
  expect(steepest(chordAt - 600, chordAt + 10)).toBeLessThan(1.2 * steepest(chordAt - 2000, chordAt - 1000));
});

test("mixer and routing: muted and panned channels, and an output that isn't there", () => {
  const worklet = startWorklet();
  const mixer = (channel: number, more: object) => ({
    type: "setChannelMixer",
    channel,
    gain: 1,
    pan: 0,
    muted: false,
    ...more,
  });
  worklet.post(
    {
      type: "setChannelOutputs",
      entries: [
        [0, 20],
        [1, 1],
      ],
    },
    mixer(0, { pan: -1 }),
    mixer(1, { muted: true }),
  );
  // The notes come 25600 frames after the mixer commands, so the levels are measured long after
  // the change.
  worklet.render(200);
  worklet.post(noteOn(0), noteOn(1, { channel: 1 }));
  const [panned, muted] = worklet.render(8);
  const unpanned = startWorklet();
  unpanned.post(noteOn(0));
  // Full left is √2 times as loud on that side as the centre, about 1.414. That it sounds on
  // output 0 at all shows where a route to the absent output 20 ends up.
  expect(peak(panned![0]!) / peak(unpanned.render(8)[0]![0]!)).toBeCloseTo(Math.SQRT2, 3);
  expect(peak(panned![1]!)).toBeLessThan(1e-4);
  expect(peak(muted![0]!)).toBeLessThan(1e-4);
});

test("what makes no sense is ignored, and an unknown time means now", () => {
  const worklet = startWorklet();
  worklet.post(null, "noteOn", {}, { type: 7 }, { type: "setChannelOutputs" }, { type: "noteOff", id: 3 });
  worklet.post({ ...noteOn(0), atTime: undefined }, { type: "mystery", id: 0 });
  expect(isSilent(worklet.render(1)[0]![0]!)).toBe(false);
});

test("without a kernel it says why, and is silent", () => {
  events = [];
  // Built by hand, as startWorklet always passes the bytes.
  const processor = new KarplusWorkletProcessor({});
  expect(events).toEqual([{ type: "kernelFailed", reason: "Error: processorOptions.wasmBytes is missing" }]);
  expect(processor.process([], [[new Float32Array(128)]])).toBe(true);
});

test("a quantum longer than the kernel's room plays its head, and is reported once", () => {
  const worklet = startWorklet({ quantum: 1024 });
  worklet.post(noteOn(0));
  // Both quanta are too long, yet one report is expected. Of the first, frames 0 to 511 sound and
  // 512 to 1023 stay zero.
  const left = worklet.render(2)[0]![0]!;
  expect(isSilent(left.subarray(0, 512))).toBe(false);
  expect(isSilent(left.subarray(512, 1024))).toBe(true);
  expect(events.filter((event) => event.type === "kernelFailed")).toEqual([
    {
      type: "kernelFailed",
      reason: "render quantum 1024 exceeds the kernel scratch (512); the tail of each quantum is silent",
    },
  ]);
});
