import { audioBuffer, connectInLine, gain, movingSince } from "../nodes.ts";
import { spectralPeakMagnitude } from "../spectrum.ts";
import {
  applyOnePoleHighpass,
  applyOnePoleLowpass,
  createRoom,
  decayOf,
  keepLatest,
  type ReverbOptions,
  responseLength,
  scale,
  whiteNoise,
} from "./impulse-responses.ts";
import { definePedal, knob, repeatsUntilSilence } from "./pedal-module.ts";

/** The reverb goes back into itself, an octave higher each time. */
export const shimmerReverb = definePedal({
  category: "reverb",
  model: "shimmer",
  color: 5,
  plainSignal: "beside",
  // After nine octaves nothing is left to be heard.
  memory: ({ size, shimmer }) =>
    Math.min(9, repeatsUntilSilence(LOOP_GAIN * shimmer)) * (size + PAUSE_SECONDS + WINDOW_SECONDS),
  paramSpec: [
    knob("size", [1, 4, 2], { unit: "s", curve: "log" }),
    knob("shimmer", [0, 0.85, 0.5]),
    knob("mix", [0, 1, 0.35]),
  ],
  build(context, wetInput, wetOutput) {
    const loop = gain(context);
    const reverb = gain(context);
    const room = createRoom(context, loop, reverb, { disableNormalization: true });
    const makeup = gain(context);
    const shifter = createOctaveUpShifter(context);
    const back = gain(context);
    const pause = new DelayNode(context, { maxDelayTime: 0.1, delayTime: PAUSE_SECONDS });
    connectInLine(wetInput, loop);
    connectInLine(reverb, makeup, wetOutput);
    connectInLine(reverb, shifter.input);
    connectInLine(shifter.output, back, pause, loop);
    let builtSize = Number.NaN;
    return {
      set({ size, shimmer }, turn) {
        if (!(Math.abs(size - builtSize) <= AUDIBLE_CHANGE)) {
          builtSize = size;
          room.enter(() => {
            const { buffer, makeupGain } = responseOf(context.sampleRate, size);
            turn(makeup.gain, makeupGain);
            return buffer;
          });
        }
        turn(back.gain, shimmer);
      },
      dispose() {
        room.dispose();
        shifter.dispose();
      },
    };
  },
});

const AUDIBLE_CHANGE = 0.1;

const PAUSE_SECONDS = 0.05;

const responseOf = keepLatest((sampleRate: number, seconds: number) => {
  const [left, right] = [1, 7920].map((seed) => generateShimmerLoopIr({ sampleRate, seconds, seed }));
  return { buffer: audioBuffer({ sampleRate }, [left!.ir, right!.ir]), makeupGain: left!.makeupGain };
});

/** No frequency comes back louder than this, so the loop dies away at any setting. */
const LOOP_GAIN = 0.95;

/** The response inside the loop, and the gain that makes it as loud as other reverbs on its way out. */
export function generateShimmerLoopIr(options: Omit<ReverbOptions, "damp">) {
  const { sampleRate, seconds, seed = 1 } = options;
  const ir = new Float32Array(responseLength("shimmer", sampleRate, seconds));
  const noise = whiteNoise(seed);
  const decay = decayOf(options);
  for (let i = 0; i < ir.length; i += 1) ir[i] = noise();
  applyOnePoleLowpass(ir, 0.35);
  for (let i = 0; i < ir.length; i += 1) ir[i]! *= decay(i);
  applyOnePoleHighpass(ir, sampleRate, 180);
  const peak = spectralPeakMagnitude(ir);
  if (peak > 0) scale(ir, LOOP_GAIN / peak);
  const energy = ir.reduce((sum, sample) => sum + sample ** 2, 0);
  return { ir, makeupGain: energy > 0 ? 1 / Math.sqrt(energy) : 1 };
}

const WINDOW_SECONDS = 0.09;

interface OctaveUpShifter {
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

  const moved = Math.round(movingSince(context) * context.sampleRate);
  const input = gain(context);
  const output = gain(context);
  const sources = [0, Math.floor(length / 2)].flatMap((offset) => {
    const delay = new DelayNode(context, { maxDelayTime: 0.5 });
    const tap = gain(context, 0);
    connectInLine(input, delay, tap, output);
    return [
      createLoopSource(context, rotate(ramp, offset + moved), delay.delayTime),
      createLoopSource(context, rotate(fade, offset + moved), tap.gain),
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
