import { compact, type PedalboardModel, SOUND_IDS, type SoundId, withField } from "@quavrelle/model";
import {
  createPageStore,
  type KeptInSettings,
  type PageStore,
  type SettingsKeys,
} from "../../state/index.ts";
import type { AudioBufferMode } from "../engine/latency.ts";
import { clampMasterGain, DEFAULT_MASTER_GAIN } from "../engine/levels.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";
import type { VoiceType } from "../voices/voice-source.ts";
import {
  mergeUserPresets,
  type SoundDefaults,
  sanitizeChain,
  sanitizeSoundDefaults,
  sanitizeUserPresets,
  sanitizeVoiceType,
  type UserPreset,
} from "./stored-pedals.ts";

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
  /** The programs that tracks have changed to since playback began, by track index. */
  readonly playedPrograms: ReadonlyMap<number, number>;
  /** Through whose pedals the user's instrument is heard; null while it isn't. */
  readonly liveTrack: number | null;
  readonly scopeKind: PedalboardScope["kind"];
}

interface PedalboardActions extends KeptInSettings {
  setVoiceType(voiceType: VoiceType): void;
  setAudioBufferMode(mode: AudioBufferMode): void;
  /** Within 0 to 1. */
  setMasterGain(gain: number): void;
  setOutputLevel(level: number): void;
  /** Makes the chain what the sound plays through in every song that has no board for it. */
  setSoundDefault(sound: SoundId, chain: PedalChain): void;
  clearSoundDefault(sound: SoundId): void;
  setScopeKind(kind: PedalboardScope["kind"]): void;
  setLivePedalboard(scope: PedalboardScope, board: PedalboardModel): void;
  clearLivePedalboards(): void;
  /** Replaces the preset of that name. */
  saveUserPreset(name: string, chain: PedalChain): void;
  deleteUserPreset(name: string): void;
  /** Replaces presets of the same names. */
  importUserPresets(presets: readonly UserPreset[]): void;
}

/** Whose board is meant: that of every track with a sound, or that of one staff group (by its first track). */
export type PedalboardScope =
  | { readonly kind: "song"; readonly sound: SoundId }
  | { readonly kind: "track"; readonly trackIndex: number };

/**
 * The boards edited during playback. The song can't be edited then: they are kept beside it, heard at once, and
 * written into it when playback stops.
 */
export interface LivePedalboards {
  readonly song: ReadonlyMap<SoundId, PedalboardModel>;
  readonly tracks: ReadonlyMap<number, PedalboardModel>;
}

export const EMPTY_LIVE_PEDALBOARDS: LivePedalboards = { song: new Map(), tracks: new Map() };

const initialState: PedalboardFields = {
  voiceType: "workletKarplus",
  audioBufferMode: "low",
  soundDefaults: {},
  userPresets: [],
  outputLevel: 0,
  masterGain: DEFAULT_MASTER_GAIN,
  live: EMPTY_LIVE_PEDALBOARDS,
  playedPrograms: new Map(),
  liveTrack: null,
  scopeKind: "song",
};

/** What the audio engine and the pedalboard panel share beyond the song. */
export const pedalboardStore: PageStore<PedalboardFields, PedalboardActions> = createPageStore(
  initialState,
  ({ setState }) => ({
    hydrateFromSettings: (values) => setState(readPedalboardSettings(values)),
    setVoiceType: (voiceType) => setState({ voiceType }),
    setAudioBufferMode: (audioBufferMode) => setState({ audioBufferMode }),
    setMasterGain: (gain) => setState({ masterGain: clampMasterGain(gain) }),
    setOutputLevel: (outputLevel) => setState({ outputLevel }),
    setSoundDefault: (sound, chain) =>
      setState(({ soundDefaults }) => ({ soundDefaults: { ...soundDefaults, [sound]: chain } })),
    clearSoundDefault: (sound) =>
      setState(({ soundDefaults }) => ({ soundDefaults: withField(soundDefaults, sound, null) })),
    setScopeKind: (scopeKind) => setState({ scopeKind }),
    setLivePedalboard: (scope, board) =>
      setState(({ live }) => ({ live: withLivePedalboard(live, scope, board) })),
    clearLivePedalboards: () => setState({ live: EMPTY_LIVE_PEDALBOARDS }),
    saveUserPreset: (name, chain) =>
      setState(({ userPresets, voiceType }) => ({
        userPresets: mergeUserPresets(userPresets, [{ name, voiceType, chain }]),
      })),
    deleteUserPreset: (name) =>
      setState(({ userPresets }) => ({ userPresets: userPresets.filter((preset) => preset.name !== name) })),
    importUserPresets: (presets) =>
      setState(({ userPresets }) => ({ userPresets: mergeUserPresets(userPresets, presets) })),
  }),
);

/** What of it outlives the window. */
export const pedalboardKeys: SettingsKeys<PedalboardFields> = {
  soundDefaults: "pedalboard.soundDefaults",
  voiceType: "pedalboard.voiceType",
  userPresets: "pedalboard.userPresets",
  masterGain: "pedalboard.masterGain",
  audioBufferMode: "pedalboard.audioBufferMode",
};

const AUDIO_BUFFER_MODES: readonly AudioBufferMode[] = ["low", "standard"];

/** The fields whose stored values are usable. */
function readPedalboardSettings(values: Readonly<Record<string, unknown>>): Partial<PedalboardFields> {
  const { "pedalboard.masterGain": masterGain, "pedalboard.userPresets": userPresets } = values;
  return compact<Partial<PedalboardFields>>({
    soundDefaults: sanitizeSoundDefaults(values["pedalboard.soundDefaults"]) ?? readFormerChain(values),
    voiceType: sanitizeVoiceType(values["pedalboard.voiceType"]) ?? undefined,
    masterGain: Number.isFinite(masterGain) ? clampMasterGain(masterGain as number) : undefined,
    audioBufferMode: AUDIO_BUFFER_MODES.find((mode) => mode === values["pedalboard.audioBufferMode"]),
    userPresets: userPresets === undefined ? undefined : sanitizeUserPresets(userPresets),
  });
}

/** Earlier versions kept one chain for everything. */
function readFormerChain(
  values: Readonly<Record<string, unknown>>,
): PedalboardFields["soundDefaults"] | undefined {
  const chain = sanitizeChain(values["pedalboard.chain"]);
  return chain ? { cleanGuitar: chain } : undefined;
}

export const livePedalboardOf = (
  live: LivePedalboards,
  scope: PedalboardScope,
): PedalboardModel | undefined =>
  scope.kind === "song" ? live.song.get(scope.sound) : live.tracks.get(scope.trackIndex);

export const withLivePedalboard = (
  live: LivePedalboards,
  scope: PedalboardScope,
  board: PedalboardModel,
): LivePedalboards =>
  scope.kind === "song"
    ? { ...live, song: new Map(live.song).set(scope.sound, board) }
    : { ...live, tracks: new Map(live.tracks).set(scope.trackIndex, board) };

/** All of them: the sounds' in the order of the sounds, then the tracks' from top to bottom. */
export function livePedalboardEntries(
  live: LivePedalboards,
): readonly { readonly scope: PedalboardScope; readonly board: PedalboardModel }[] {
  const scopes: readonly PedalboardScope[] = [
    ...SOUND_IDS.map((sound) => ({ kind: "song", sound }) as const),
    ...[...live.tracks.keys()]
      .sort((a, b) => a - b)
      .map((trackIndex) => ({ kind: "track", trackIndex }) as const),
  ];
  return scopes.flatMap((scope) => {
    const board = livePedalboardOf(live, scope);
    return board ? [{ scope, board }] : [];
  });
}
