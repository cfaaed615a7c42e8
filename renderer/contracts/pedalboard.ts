import type { PedalboardModel, PedalSlotModel, SoundId } from "@quavrelle/model";
import type { PageStore } from "./page-store.ts";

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

export interface PedalboardActions {
  setVoiceType(voiceType: VoiceType): void;
  setSoundDefault(sound: SoundId, chain: PedalChain): void;
  clearSoundDefault(sound: SoundId): void;
  setMasterGain(gain: number): void;
  setLivePedalboard(scope: PedalboardScope, board: PedalboardModel): void;
  clearLivePedalboards(): void;
  setScopeKind(kind: PedalboardScope["kind"]): void;
  /** Keeps the chain under the name, with the current voice type; replaces a preset of that name. */
  saveUserPreset(name: string, chain: PedalChain): void;
  deleteUserPreset(name: string): void;
  importUserPresets(presets: readonly UserPreset[]): void;
  setOutputLevel(level: number): void;
  setAudioBufferMode(mode: AudioBufferMode): void;
  /** Adopts the stored values that are usable, all in one update; never throws. */
  hydrateFromSettings(values: Readonly<Record<string, unknown>>): void;
}

/** What the audio engine and the pedalboard panel share beyond the document. */
export type PedalboardStore = PageStore<PedalboardFields, PedalboardActions>;
