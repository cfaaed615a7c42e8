import type { IpcClient } from "@quavrelle/bridge";
import { onTestFinished, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { audioInputStore } from "../audio-input-store.ts";
import { setAudioInputSink } from "../session.ts";
import { SAMPLE_RATE } from "./plucks.ts";

/** A guitar that is plugged into the page in place of a microphone, and an engine that only listens to it. */
export interface FakeGuitar {
  readonly context: AudioContext;
  readonly engine: {
    readonly audioContext: () => AudioContext;
    readonly inputNode: () => AudioNode | null;
  };
  /** Every stream that was opened. */
  readonly streams: readonly MediaStream[];
  /** Asked for each stream; may refuse with an error, or take its time. */
  open: (deviceId: string) => unknown;
  /** Sounds at a time of the context's clock. */
  play(samples: Float32Array<ArrayBuffer>, at: number): void;
}

/** Audio input starts switched off, as the program does. */
export async function plugInGuitar(): Promise<FakeGuitar> {
  // Pages may only make sound after someone has touched them.
  await userEvent.click(document.body);
  const context = new AudioContext({ sampleRate: SAMPLE_RATE });
  const cable = context.createMediaStreamDestination();
  let input: AudioNode | null = null;
  const streams: MediaStream[] = [];
  const guitar: FakeGuitar = {
    context,
    engine: { audioContext: () => context, inputNode: () => input },
    streams,
    open: () => {},
    play: (samples, at) => {
      const buffer = context.createBuffer(1, samples.length, SAMPLE_RATE);
      buffer.copyToChannel(samples, 0);
      const source = new AudioBufferSourceNode(context, { buffer });
      source.connect(cable);
      source.start(at);
    },
  };

  audioInputStore.setState(audioInputStore.getInitialState(), true);
  globalThis.quavrelle = {
    audioInput: { setEnabled: async () => {} },
    telemetry: { record: () => {} },
  } as unknown as IpcClient;
  const devices = vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async (constraints) => {
    const audio = constraints?.audio as { deviceId?: { exact: string } };
    await guitar.open(audio.deviceId?.exact ?? "");
    const stream = cable.stream.clone();
    streams.push(stream);
    return stream;
  });
  setAudioInputSink({
    attach: (stream) => {
      input = context.createMediaStreamSource(stream);
    },
    setChannel: () => {},
    detach: () => {
      input = null;
    },
  });
  onTestFinished(async () => {
    setAudioInputSink(null);
    devices.mockRestore();
    await context.close();
  });
  return guitar;
}
