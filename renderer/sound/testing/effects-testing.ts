/*
 * Runs test signals through pedals, or through other parts of an audio graph, in an offline
 * context and returns the samples that come out. A pedal is wrapped as such a part, with its
 * parameters and bypass set before rendering starts.
 */
import type { PedalModule } from "../pedals/pedal-module.ts";

interface SoundOptions {
  readonly seconds?: number;
  readonly sampleRate?: number;
}

interface PlayOptions extends SoundOptions {
  /** What is played into it; silence follows. */
  readonly input: Float32Array<ArrayBuffer>;
}

interface Passage {
  readonly input: AudioNode;
  readonly output: AudioNode;
  dispose?(): void;
}

/** What comes out of a part of an audio graph: its left channel. */
export async function renderThrough(
  create: (context: BaseAudioContext) => Passage,
  { input, sampleRate = 48_000, seconds = input.length / sampleRate }: PlayOptions,
): Promise<Float32Array<ArrayBuffer>> {
  // `seconds` decides the length, not the input: 0.5 at 48 kHz gives 24,000 frames. More than the
  // input lasts leaves room for a tail; less cuts it off.
  const context = new OfflineAudioContext(2, Math.round(seconds * sampleRate), sampleRate);
  const passage = create(context);
  // It has the context's own rate, so the input is not resampled on its way in.
  const buffer = new AudioBuffer({ length: input.length, sampleRate });
  buffer.copyToChannel(input, 0);
  const source = new AudioBufferSourceNode(context, { buffer });
  source.connect(passage.input);
  passage.output.connect(context.destination);
  source.start();
  const output = await context.startRendering();
  // Only now, since the nodes are needed until rendering has finished.
  passage.dispose?.();
  return output.getChannelData(0);
}

interface PedalOptions extends PlayOptions {
  readonly params?: Readonly<Record<string, number>>;
  readonly bypass?: boolean;
}

export const renderPedal = (pedal: PedalModule, { params = {}, bypass = false, ...options }: PedalOptions) =>
  renderThrough((context) => {
    const nodes = pedal.create(context, params);
    nodes.setBypass(bypass);
    return nodes;
  }, options);

export const sineWave = (frequency: number, { seconds = 1, sampleRate = 48_000 }: SoundOptions = {}) =>
  Float32Array.from({ length: seconds * sampleRate }, (_, i) =>
    Math.sin((2 * Math.PI * frequency * i) / sampleRate),
  );
