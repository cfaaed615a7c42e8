import { detailOf } from "../../state/index.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import type { Destination } from "../rack/channel-strips.ts";
import { createChannelVoices, RenderedSounds, soonest } from "./node-voices.ts";
import {
  clampMidiKey,
  createRoundRobinCounter,
  midiKeyToFrequency,
  overrideKey,
  pitchMakeupGain,
  releaseTimeConstantOf,
  roundRobinSeed,
  SILENT_VOICE,
  type VoiceSource,
  type VoiceStartRequest,
  variantOf,
  velocityToneCutoffHz,
} from "./voice-source.ts";

/** About seven minutes at 44.1 kHz. */
const MAX_SAMPLES = 18_000_000;
const TAIL_SECONDS = 0.4;

/** Fewer than of other notes: a pluck that is kept takes most of a megabyte. */
const TAKES = 3;

/** Gives the takes of each pluck in turn, by its name. */
export const createPluckTakes = () => createRoundRobinCounter(TAKES);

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
  const nextTake = createPluckTakes();
  const plucks = new RenderedSounds({
    context,
    maxSamples: MAX_SAMPLES,
    onFailure: (error) => {
      console.error("[pedalboard] the WASM string kernel failed (strings are now silent):", error);
      onFault(detailOf(error));
    },
  });

  const pluckOf = (request: VoiceStartRequest) => {
    const name = pluckNameOf(request);
    const { take = nextTake(name), midiKey, articulation, instrument, sound, pluckOverrides } = request;
    const key = clampMidiKey(midiKey);
    return plucks.get(`${name}:${take}`, (sampleRate) =>
      kernel.offlinePluck({
        sampleRate,
        frequency: midiKeyToFrequency(key),
        variant: variantOf(articulation),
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

/** Notes of the same name differ by nothing but their take. */
export const pluckNameOf = ({
  midiKey,
  articulation,
  instrument,
  sound,
  pluckOverrides,
}: VoiceStartRequest): string =>
  [
    clampMidiKey(midiKey),
    variantOf(articulation),
    instrument ?? "-",
    sound ?? "-",
    overrideKey(pluckOverrides),
  ].join(":");
