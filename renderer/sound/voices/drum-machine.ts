/*
 * Turns each drum hit into a short chain of audio nodes on its track's strip. A hit first becomes
 * a stroke, which names the sound to render and how loud and where to play it. The kernel renders
 * that sound the first time, and later hits reuse the buffer while it is kept. Hi-hats that still
 * ring are remembered per strip, so that a new one can end them.
 */
import type { ChannelMixerState } from "@quavrelle/sequence";
import { detailOf } from "../../state/index.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import type { Destination } from "../rack/channel-strips.ts";
import {
  CHOKE_TAIL_SECONDS,
  CHOKE_TIME_CONSTANT,
  createDrumStrokes,
  type DrumStroke,
  HI_HATS,
} from "./drum-strokes.ts";
import { createChannelVoices, RenderedSounds, soonest } from "./node-voices.ts";
import type { VoiceHandle } from "./voice-source.ts";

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

export function createDrumMachine(
  context: BaseAudioContext,
  destinationOf: Destination,
  kernel: StringKernel,
  onFault: (reason: string) => void,
): DrumMachine {
  const voices = createChannelVoices(context, destinationOf);
  const strokeOf = createDrumStrokes();
  const hits = new RenderedSounds({
    context,
    maxSamples: MAX_SAMPLES,
    onFailure: (error) => {
      console.error("[pedalboard] the WASM drum kernel failed (drums are now silent):", error);
      onFault(detailOf(error));
    },
  });
  const ringingHats = new Map<number, Set<VoiceHandle>>();

  // The name holds all that shapes the samples, but neither gain nor pan, which nodes apply later.
  // So velocities 0.6 and 0.7 share layer 0.75, and with the same take one buffer, played at gains
  // 0.8 and about 0.93.
  const render = ({ drum, velocity, seed }: DrumStroke) =>
    hits.get(`${drum}:${velocity}:${seed}`, (sampleRate) =>
      kernel.drumHit({ sampleRate, drum, velocity, seed }),
    );

  return {
    get kernelSource() {
      return hits.hasFailed ? "failed" : "wasm";
    },
    hit(drum, velocity, atTime = context.currentTime, strip = DEFAULT_STRIP) {
      const stroke = strokeOf(drum, velocity);
      // Null for a drum number that is not finite, or for a sound not yet kept once the kernel has
      // failed.
      const buffer = stroke && render(stroke);
      if (!buffer) return;

      const player = new AudioBufferSourceNode(context, { buffer });
      const level = new GainNode(context, { gain: stroke.gain });
      const place = new StereoPannerNode(context, { pan: stroke.pan });
      // The gain goes last, because the voice is faded on the last of its `nodes`.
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
      // Joins after the older hats were stopped, or it would choke itself.
      hats?.add(voice);
    },
    setMixer: (state, strip = DEFAULT_STRIP) => voices.setMixer(strip, state),
    allNotesOff: voices.allNotesOff,
    dispose: voices.dispose,
  };

  function hatsOf(strip: number): Set<VoiceHandle> {
    const hats = ringingHats.get(strip) ?? new Set();
    // Stored even when new and empty, so that the strip's next hat finds the same set.
    ringingHats.set(strip, hats);
    return hats;
  }
}
