import { clamp } from "@quavrelle/model";
import type { ChannelMixerState } from "@quavrelle/sequence";
import { detailOf } from "../../state/index.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import type { Destination } from "../rack/channel-strips.ts";
import { createChannelVoices, RenderedSounds, soonest } from "./node-voices.ts";
import { createRoundRobinCounter, ROUND_ROBIN_TAKES, type VoiceHandle } from "./voice-source.ts";

/** Plays synthesised drums, each track's through a strip of its own. */
export interface DrumMachine {
  readonly kernelSource: "wasm" | "failed";
  /** `drum` is a General MIDI percussion key. Without a time it plays now. */
  hit(drum: number, velocity: number, atTime?: number, strip?: number): void;
  setMixer(state: ChannelMixerState, strip?: number): void;
  /** Also ends hits that are yet to start. */
  allNotesOff(): void;
  dispose(): void;
}

/** General MIDI's channel for drums. */
const DEFAULT_STRIP = 9;

/** About six minutes at 44.1 kHz. */
const MAX_SAMPLES = 16_000_000;

/** Closed, pedal and open: one pair of hi-hats, so each ends the one before. */
const HI_HATS = [42, 44, 46];

/** Where the pieces of a kit stand as the audience sees them, from -1 (left) to 1. All others are in the middle. */
const PLACES: readonly (readonly [pan: number, ...drums: number[]])[] = [
  [-0.6, 52, 57],
  [-0.45, 41, 51, 53, 59],
  [-0.35, 43, 64],
  [-0.2, 45, 56, 62, 63],
  [0.2, 48, 55],
  [0.3, 50, 54, 60, 61],
  [0.4, 42, 44, 46, 69, 70, 82],
  [0.5, 49],
];

const placeOf = (drum: number): number => PLACES.find(([, ...drums]) => drums.includes(drum))?.[0] ?? 0;

const CHOKE_TIME_CONSTANT = 0.008;

const CHOKE_TAIL_SECONDS = 0.05;

export function createDrumMachine(
  context: BaseAudioContext,
  destinationOf: Destination,
  kernel: StringKernel,
  onFault: (reason: string) => void,
): DrumMachine {
  const voices = createChannelVoices(context, destinationOf);
  const nextTake = createRoundRobinCounter();
  const hits = new RenderedSounds({
    context,
    maxSamples: MAX_SAMPLES,
    onFailure: (error) => {
      console.error("[pedalboard] the WASM drum kernel failed (drums are now silent):", error);
      onFault(detailOf(error));
    },
  });
  const ringingHats = new Map<number, Set<VoiceHandle>>();

  const render = (drum: number, layer: number) => {
    const take = nextTake(String(drum));
    return hits.get(`${drum}:${layer}:${take}`, (sampleRate) =>
      kernel.drumHit({ sampleRate, drum, velocity: layer, seed: drum * ROUND_ROBIN_TAKES + take + 1 }),
    );
  };

  return {
    get kernelSource() {
      return hits.hasFailed ? "failed" : "wasm";
    },
    hit(drum, velocity, atTime = context.currentTime, strip = DEFAULT_STRIP) {
      if (!Number.isFinite(drum)) return;
      const loudness = Number.isFinite(velocity) ? clamp(velocity, 0, 1) : 0;
      const layer = drumVelocityLayer(loudness);
      const buffer = render(drum, layer);
      if (!buffer) return;

      const player = new AudioBufferSourceNode(context, { buffer });
      const level = new GainNode(context, { gain: loudness / layer });
      const place = new StereoPannerNode(context, { pan: placeOf(drum) });
      player.connect(place).connect(level);
      const hats = HI_HATS.includes(drum) ? hatsOf(strip) : null;
      for (const hat of hats ?? []) hat.stop(atTime);
      const voice = voices.play(
        strip,
        {
          startAt: soonest(context, atTime),
          players: [player],
          nodes: [place, level],
          releaseTimeConstant: CHOKE_TIME_CONSTANT,
          tailSeconds: CHOKE_TAIL_SECONDS,
        },
        () => hats?.delete(voice),
      );
      hats?.add(voice);
    },
    setMixer: (state, strip = DEFAULT_STRIP) => voices.setMixer(strip, state),
    allNotesOff: voices.allNotesOff,
    dispose: voices.dispose,
  };

  function hatsOf(strip: number): Set<VoiceHandle> {
    const hats = ringingHats.get(strip) ?? new Set();
    ringingHats.set(strip, hats);
    return hats;
  }
}

const VELOCITY_LAYERS = [0.25, 0.5, 0.75, 1];

/** A drum struck harder sounds different, not only louder: the velocity that a hit is rendered at. */
const drumVelocityLayer = (velocity: number): number =>
  VELOCITY_LAYERS.find((layer) => layer >= velocity) ?? 1;
