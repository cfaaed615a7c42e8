import { audioBuffer, connectInLine, gain } from "./nodes.ts";

const WINDOW_SECONDS = 0.09;

export interface OctaveUpShifter {
  readonly input: AudioNode;
  readonly output: AudioNode;
  dispose(): void;
}

/**
 * Raises a sound by an octave. Two taps read the last moments at twice the speed: while one fades out and jumps
 * back, the other is at its loudest.
 */
export function createOctaveUpShifter(context: BaseAudioContext): OctaveUpShifter {
  const length = Math.round(WINDOW_SECONDS * context.sampleRate);
  const seconds = length / context.sampleRate;
  const ramp = Float32Array.from({ length }, (_, i) => seconds * (1 - i / length));
  const fade = Float32Array.from({ length }, (_, i) => Math.sin((Math.PI * i) / length) ** 2);

  const input = gain(context);
  const output = gain(context);
  const sources = [0, Math.floor(length / 2)].flatMap((offset) => {
    const delay = new DelayNode(context, { maxDelayTime: 0.5 });
    const tap = gain(context, 0);
    connectInLine(input, delay, tap, output);
    return [
      createLoopSource(context, rotate(ramp, offset), delay.delayTime),
      createLoopSource(context, rotate(fade, offset), tap.gain),
    ];
  });
  return {
    input,
    output,
    dispose() {
      for (const source of sources) source.stop();
    },
  };
}

const rotate = (samples: Float32Array<ArrayBuffer>, offset: number) =>
  samples.map((_, i) => samples[(i + offset) % samples.length]!);

/** Moves an audio parameter along the samples, over and over. */
function createLoopSource(
  context: BaseAudioContext,
  samples: Float32Array<ArrayBuffer>,
  param: AudioParam,
): AudioBufferSourceNode {
  const source = new AudioBufferSourceNode(context, { buffer: audioBuffer(context, [samples]), loop: true });
  source.connect(param);
  source.start(0);
  return source;
}
