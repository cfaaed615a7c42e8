import type { PedalboardModel, PedalSlotModel, SoundId } from "@quavrelle/model";
import type { KeptInSettings, PageStore } from "./page-store.ts";

/** Pedals in the order in which the signal runs through them. */
export type PedalChain = readonly PedalSlotModel[];

export type VoiceType = "workletKarplus" | "karplus" | "subtractive";
export type AudioBufferMode = "low" | "standard";

/** Whose board is meant: that of every track with a sound, or that of one staff group (by its first track). */
export type PedalboardScope =
  | { readonly kind: "song"; readonly sound: SoundId }
  | { readonly kind: "track"; readonly trackIndex: number };

/** The user's own default board of each sound. */
export type SoundDefaults = Readonly<Partial<Record<SoundId, PedalChain>>>;

export interface UserPreset {
  readonly name: string;
  readonly voiceType: VoiceType;
  readonly chain: PedalChain;
}

/** The boards edited during playback. They reach the document when playback stops. */
export interface LivePedalboards {
  readonly song: ReadonlyMap<SoundId, PedalboardModel>;
  readonly tracks: ReadonlyMap<number, PedalboardModel>;
}

export interface PedalboardFields {
  readonly voiceType: VoiceType;
  readonly audioBufferMode: AudioBufferMode;
  readonly soundDefaults: SoundDefaults;
  readonly userPresets: readonly UserPreset[];
  /** RMS of what the engine puts out. */
  readonly outputLevel: number;
  /** 0 to 1. */
  readonly masterGain: number;
  readonly live: LivePedalboards;
  readonly scopeKind: PedalboardScope["kind"];
}

/** What the audio engine and the pedalboard panel share beyond the document. */
export type PedalboardStore = PageStore<PedalboardFields, KeptInSettings>;
