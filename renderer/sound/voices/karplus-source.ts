import { detailOf } from "../../state/index.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import { audioBuffer } from "../pedals/nodes.ts";
import type { Destination } from "../rack/channel-strips.ts";
import {
  clampMidiKey,
  createChannelVoices,
  createRoundRobinCounter,
  midiKeyToFrequency,
  overrideKey,
  pitchMakeupGain,
  releaseTimeConstantOf,
  roundRobinSeed,
  SILENT_VOICE,
  soonest,
  type VoiceSource,
  type VoiceStartRequest,
  variantOf,
  velocityToneCutoffHz,
} from "./voice-source.ts";

interface RenderedSoundsOptions {
  readonly context: BaseAudioContext;
  readonly maxSamples: number;
  /** Hears of the first sound that could not be rendered. Nothing is rendered from then on. */
  readonly onFailure: (error: unknown) => void;
}

/** Renders each sound once, and keeps it while there is room: the oldest go first. */
export class RenderedSounds {
  readonly #options: RenderedSoundsOptions;
  readonly #buffers = new Map<string, AudioBuffer>();
  #samples = 0;
  #hasFailed = false;

  constructor(options: RenderedSoundsOptions) {
    this.#options = options;
  }

  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** Null for what can't be rendered. */
  get(name: string, render: (sampleRate: number) => Float32Array<ArrayBuffer>): AudioBuffer | null {
    const known = this.#buffers.get(name);
    if (known || this.#hasFailed) return known ?? null;
    const { context, onFailure } = this.#options;
    try {
      const buffer = audioBuffer(context, [render(context.sampleRate)]);
      this.#keep(name, buffer);
      return buffer;
    } catch (error) {
      this.#hasFailed = true;
      onFailure(error);
      return null;
    }
  }

  #keep(name: string, buffer: AudioBuffer): void {
    for (const [oldest, { length }] of this.#buffers) {
      if (this.#samples + buffer.length <= this.#options.maxSamples) break;
      this.#buffers.delete(oldest);
      this.#samples -= length;
    }
    this.#buffers.set(name, buffer);
    this.#samples += buffer.length;
  }
}

/** About seven minutes at 44.1 kHz. */
const MAX_SAMPLES = 18_000_000;
const TAIL_SECONDS = 0.4;

/**
 * Plays plucks that the string kernel renders as a whole, the first time that they are needed. A key is
 * rendered at the nearest pitch of the piano.
 */
export function createKarplusStrongVoiceSource(
  context: BaseAudioContext,
  destinationOf: Destination,
  kernel: StringKernel,
  onFault: (reason: string) => void,
): VoiceSource {
  const voices = createChannelVoices(context, destinationOf);
  const nextTake = createRoundRobinCounter();
  const plucks = new RenderedSounds({
    context,
    maxSamples: MAX_SAMPLES,
    onFailure: (error) => {
      console.error("[pedalboard] the WASM string kernel failed (strings are now silent):", error);
      onFault(detailOf(error));
    },
  });

  const pluckOf = ({ midiKey, articulation, instrument, sound, pluckOverrides }: VoiceStartRequest) => {
    const key = clampMidiKey(midiKey);
    const variant = variantOf(articulation);
    const name = [key, variant, instrument ?? "-", sound ?? "-", overrideKey(pluckOverrides)].join(":");
    const take = nextTake(name);
    return plucks.get(`${name}:${take}`, (sampleRate) =>
      kernel.offlinePluck({
        sampleRate,
        frequency: midiKeyToFrequency(key),
        variant,
        seed: roundRobinSeed(key, take),
        instrument,
        sound,
        overrides: pluckOverrides,
      }),
    );
  };

  return {
    ...voices,
    type: "karplus",
    stringKernelSource: () => (plucks.hasFailed ? "failed" : "wasm"),
    start(request) {
      const buffer = plucks.hasFailed ? null : pluckOf(request);
      if (!buffer) return SILENT_VOICE;
      const { atTime, velocity, midiKey, articulation, channel } = request;
      const player = new AudioBufferSourceNode(context, { buffer });
      const tone = new BiquadFilterNode(context, {
        type: "lowpass",
        frequency: velocityToneCutoffHz(velocity),
        Q: 0.7,
      });
      const level = new GainNode(context, {
        gain: Math.max(0.01, velocity) * pitchMakeupGain(midiKeyToFrequency(midiKey)),
      });
      player.connect(tone).connect(level);
      return voices.play(channel, {
        startAt: soonest(context, atTime),
        players: [player],
        pitches: [{ detune: player.detune, cents: 0 }],
        nodes: [tone, level],
        releaseTimeConstant: releaseTimeConstantOf(articulation),
        tailSeconds: TAIL_SECONDS,
      });
    },
  };
}
