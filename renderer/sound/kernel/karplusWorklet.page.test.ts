/*
 * Loads the worklet script and the WebAssembly bytes into an offline context, posts one note over
 * the node's port and measures the rendered second.
 */
import { expect, test } from "vitest";
import { karplusWorkletUrl, stringKernelUrl } from "./addresses.ts";
import { KARPLUS_PROCESSOR_NAME } from "./worklet-messages.ts";

const RATE = 48000;

test("the browser's audio thread plays a string at the frame it is asked for", async () => {
  const context = new OfflineAudioContext(2, RATE, RATE);
  await context.audioWorklet.addModule(karplusWorkletUrl());
  const wasmBytes = await (await fetch(stringKernelUrl())).arrayBuffer();
  const node = new AudioWorkletNode(context, KARPLUS_PROCESSOR_NAME, {
    numberOfInputs: 0,
    outputChannelCount: [2],
    processorOptions: { wasmBytes },
  });
  node.connect(context.destination);
  const answer = new Promise((resolve) => {
    node.port.onmessage = (event) => resolve(event.data);
  });
  // The note is posted only after this answer, so a missing kernel fails here and not as silence
  // below.
  expect(await answer).toEqual({ type: "kernelReady" });
  node.port.postMessage({
    type: "noteOn",
    id: 0,
    channel: 0,
    frequency: 220,
    velocity: 1,
    atTime: 0.1,
    seed: 1,
    toneCutoffHz: 9000,
    outputGain: 1,
    releaseTimeConstant: 0.04,
    variant: "standard",
  });
  const samples = (await context.startRendering()).getChannelData(0);
  // 0.1 s at 48000 Hz is frame 4800, and fewer than 3 frames of deviation pass. A silent render
  // gives -1 and fails.
  expect(Math.abs(samples.findIndex((sample) => sample !== 0) - 0.1 * RATE)).toBeLessThan(3);
  expect(Math.max(...samples)).toBeGreaterThan(0.1);
});
