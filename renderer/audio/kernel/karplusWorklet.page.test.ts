/*
 * Loads the string worklet into an offline context, plays one note and logs where the rendered
 * sound begins and how high it peaks. The note is posted only after the worklet has answered that
 * its kernel is ready, and rendering starts after that.
 */
import { expect, test } from "vitest";
import {
  KARPLUS_PROCESSOR_NAME,
  type KarplusWorkletCommand,
  karplusWorkletUrl,
  stringKernelUrl,
} from "./index.ts";

const RATE = 48000;

test("probe", async () => {
  const context = new OfflineAudioContext(2, RATE, RATE);
  await context.audioWorklet.addModule(karplusWorkletUrl());
  const wasmBytes = await (await fetch(stringKernelUrl())).arrayBuffer();
  const node = new AudioWorkletNode(context, KARPLUS_PROCESSOR_NAME, {
    numberOfInputs: 0,
    numberOfOutputs: 1,
    outputChannelCount: [2],
    processorOptions: { wasmBytes },
  });
  node.connect(context.destination);
  const answer = new Promise((resolve) => {
    // Assigning the handler also opens the port, which holds earlier messages back until then.
    node.port.onmessage = (event) => resolve(event.data);
  });
  expect(await answer).toEqual({ type: "kernelReady" });
  const post = (command: KarplusWorkletCommand) => node.port.postMessage(command);
  post({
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
  const buffer = await context.startRendering();
  const samples = buffer.getChannelData(0);
  // The note is due at 0.1 s, which is frame 4800 at this rate.
  console.log(
    samples.findIndex((x) => x !== 0),
    Math.max(...samples),
  );
});
