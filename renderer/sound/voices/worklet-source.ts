import { clamp } from "@quavrelle/model";
import {
  KARPLUS_PROCESSOR_NAME,
  type KarplusProcessorOptions,
  type KarplusWorkletCommand,
  type KarplusWorkletEvent,
} from "../kernel/worklet-messages.ts";
import {
  clampMidiKey,
  createRoundRobinCounter,
  type KernelStatus,
  midiKeyToFrequency,
  pitchMakeupGain,
  releaseTimeConstantOf,
  roundRobinSeed,
  type VoiceSource,
  variantOf,
  velocityToneCutoffHz,
} from "./voice-source.ts";

/** Longer than any string takes to fall silent once it is let go. */
const LAST_RINGING_MS = 2000;

/**
 * Strings that are synthesised live on the audio thread. The worklet's outputs play into the destinations, in
 * their order; each channel has one of them.
 */
export function createWorkletKarplusVoiceSource(
  context: BaseAudioContext,
  destinations: readonly AudioNode[],
  wasmBytes: BufferSource,
  onFault: (reason: string) => void,
): VoiceSource {
  if (destinations.length === 0)
    throw new Error("createWorkletKarplusVoiceSource: at least one destination is required");
  const processorOptions: KarplusProcessorOptions = { wasmBytes };
  const node = new AudioWorkletNode(context, KARPLUS_PROCESSOR_NAME, {
    numberOfInputs: 0,
    numberOfOutputs: destinations.length,
    outputChannelCount: destinations.map(() => 2),
    processorOptions,
  });
  destinations.forEach((destination, output) => {
    node.connect(destination, output);
  });

  let status: KernelStatus = "unavailable";
  const fail = (reason: string) => {
    status = "failed";
    onFault(reason);
  };
  node.port.onmessage = ({ data }: MessageEvent<KarplusWorkletEvent>) => {
    if (data.type === "kernelReady") status = "wasm";
    else if (data.type === "kernelFailed") {
      console.error(`[pedalboard] the worklet string kernel failed to start: ${data.reason}`);
      fail(data.reason);
    }
  };
  node.onprocessorerror = () => {
    console.error("[pedalboard] Karplus worklet processor error (voices stopped)");
    fail("Karplus worklet processor error");
  };

  const post = (command: KarplusWorkletCommand) => node.port.postMessage(command);
  return {
    ...createStringCommands(post),
    stringKernelSource: () => status,
    dispose() {
      post({ type: "shutdown" });
      // An open port would keep the node, and the kernel behind it, for as long as the page lives.
      setTimeout(() => {
        node.disconnect();
        node.port.close();
      }, LAST_RINGING_MS);
    },
  };
}

/** Puts notes into the words of the string player, and posts them to it. */
export function createStringCommands(post: (command: KarplusWorkletCommand) => void): VoiceSource {
  const nextTake = createRoundRobinCounter();
  let nextId = 0;
  return {
    type: "workletKarplus",
    start({ midiKey, atTime, articulation, channel, instrument, sound, pluckOverrides, ...request }) {
      const id = nextId++;
      const variant = variantOf(articulation);
      const velocity = clamp(request.velocity, 0, 1);
      const frequency = midiKeyToFrequency(midiKey);
      post({
        type: "noteOn",
        id,
        channel,
        frequency,
        velocity,
        atTime,
        seed: roundRobinSeed(midiKey, nextTake(`${clampMidiKey(midiKey)}:${variant}`)),
        toneCutoffHz: velocityToneCutoffHz(velocity),
        outputGain: pitchMakeupGain(frequency),
        releaseTimeConstant: releaseTimeConstantOf(articulation),
        variant,
        instrument,
        sound,
        overrides: pluckOverrides,
      });
      return {
        stop: (time) => post({ type: "noteOff", id, atTime: time }),
        bend: (semitones, time) => post({ type: "bend", id, semitones, atTime: time }),
        reexcite: (intensity, time) => post({ type: "reexcite", id, intensity, atTime: time }),
      };
    },
    allNotesOff: () => post({ type: "allNotesOff" }),
    setMixer: (channel, { gain, muted, pan }) => post({ type: "setChannelMixer", channel, gain, muted, pan }),
    setChannelTone: (channel, cutoffHz) => post({ type: "setChannelTone", channel, cutoffHz }),
    setChannelOutputs: (outputs) => post({ type: "setChannelOutputs", entries: [...outputs] }),
  };
}
