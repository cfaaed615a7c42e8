import type { ChannelMixerState } from "@quavrelle/sequence";
import type { PedalChain } from "../pedals/pedal-modules.ts";
import type { InstrumentProfile, TrackRoute } from "../rack/routes.ts";
import type { ChannelInstruments } from "../voices/voice-pool.ts";
import type { VoiceType } from "../voices/voice-source.ts";
import type { AudioBufferMode } from "./latency.ts";
import { DEFAULT_MASTER_GAIN } from "./levels.ts";

/** What the engine was set to. It is there before the sound, which is set up by it. */
export interface EngineSettings extends ChannelInstruments {
  chain: PedalChain;
  routes: ReadonlyMap<number, TrackRoute>;
  voiceType: VoiceType;
  bufferMode: AudioBufferMode;
  masterGain: number;
  /** These by channel; what is missing was never set, or was taken back. */
  readonly mixers: Map<number, ChannelMixerState>;
  readonly tones: Map<number, number>;
  readonly programs: Map<number, number>;
  readonly instruments: Map<number, InstrumentProfile>;
}

export const createEngineSettings = (): EngineSettings => ({
  chain: [],
  routes: new Map(),
  voiceType: "workletKarplus",
  bufferMode: "low",
  masterGain: DEFAULT_MASTER_GAIN,
  mixers: new Map(),
  tones: new Map(),
  programs: new Map(),
  instruments: new Map(),
});
