/*
 * Holds the sound settings, the presets, the output level and the boards changed during playback,
 * and offers the actions that alter them. Stored settings come in through hydrateFromSettings.
 * Actions that depend on earlier state pass a function to setState and build new objects or arrays
 * from it, so that subscribers comparing by identity notice the change.
 */
import type { PedalboardModel, SoundId } from "@quavrelle/model";
import { clampMasterGain, DEFAULT_MASTER_GAIN } from "../audio/index.ts";
import {
  type AudioBufferMode,
  createPageStore,
  type KeptInSettings,
  type PageStore,
  type PedalboardFields,
  type PedalboardScope,
  type PedalChain,
  type UserPreset,
  type VoiceType,
} from "../contracts/index.ts";
import { withField } from "../editing/index.ts";
import { EMPTY_LIVE_PEDALBOARDS, withLivePedalboard } from "./boards/live-boards.ts";
import { mergeUserPresets } from "./presets/preset-file.ts";
import { readPedalboardSettings } from "./stored-settings.ts";

interface PedalboardActions extends KeptInSettings {
  setVoiceType(voiceType: VoiceType): void;
  setAudioBufferMode(mode: AudioBufferMode): void;
  /** Within 0 to 1. */
  setMasterGain(gain: number): void;
  /**
   * Read by OutputReadout, where a level of 1/3000 or less, such as the initial 0, is shown as a
   * dash.
   */
  setOutputLevel(level: number): void;
  /** Makes the chain what the sound plays through in every song that has no board for it. */
  setSoundDefault(sound: SoundId, chain: PedalChain): void;
  clearSoundDefault(sound: SoundId): void;
  setScopeKind(kind: PedalboardScope["kind"]): void;
  /**
   * Keeps a board for the scope beside the song; the panel uses this while playback runs, when its
   * edits don't go into the score.
   */
  setLivePedalboard(scope: PedalboardScope, board: PedalboardModel): void;
  clearLivePedalboards(): void;
  /** Replaces the preset of that name. */
  saveUserPreset(name: string, chain: PedalChain): void;
  deleteUserPreset(name: string): void;
  /** Replaces presets of the same names. */
  importUserPresets(presets: readonly UserPreset[]): void;
}

/**
 * The state before any settings are read: no defaults, presets or live boards, and the panel set
 * to the song's board.
 */
const initialState: PedalboardFields = {
  voiceType: "workletKarplus",
  audioBufferMode: "low",
  soundDefaults: {},
  userPresets: [],
  outputLevel: 0,
  masterGain: DEFAULT_MASTER_GAIN,
  live: EMPTY_LIVE_PEDALBOARDS,
  scopeKind: "song",
};

/** What the audio engine and the pedalboard panel share beyond the song. */
export const pedalboardStore: PageStore<PedalboardFields, PedalboardActions> = createPageStore(
  initialState,
  ({ setState }) => ({
    // What was stored passes through readPedalboardSettings first, so the raw values don't reach
    // the state directly.
    hydrateFromSettings: (values) => setState(readPedalboardSettings(values)),
    setVoiceType: (voiceType) => setState({ voiceType }),
    setAudioBufferMode: (audioBufferMode) => setState({ audioBufferMode }),
    // The gain is clamped on its way in, so callers need not do it; the output level below is
    // stored as given.
    setMasterGain: (gain) => setState({ masterGain: clampMasterGain(gain) }),
    setOutputLevel: (outputLevel) => setState({ outputLevel }),
    // Copies the record and sets one entry, leaving the defaults of other sounds as they were.
    setSoundDefault: (sound, chain) =>
      setState(({ soundDefaults }) => ({ soundDefaults: { ...soundDefaults, [sound]: chain } })),
    clearSoundDefault: (sound) =>
      setState(({ soundDefaults }) => ({ soundDefaults: withField(soundDefaults, sound, null) })),
    setScopeKind: (scopeKind) => setState({ scopeKind }),
    // Updates from the latest `live`, so boards set for two scopes one after the other build on
    // each other.
    setLivePedalboard: (scope, board) =>
      setState(({ live }) => ({ live: withLivePedalboard(live, scope, board) })),
    clearLivePedalboards: () => setState({ live: EMPTY_LIVE_PEDALBOARDS }),
    // Saving is an import of one preset, so both follow the same merging by name. The voice type
    // in use at that moment is stored with the chain.
    saveUserPreset: (name, chain) =>
      setState(({ userPresets, voiceType }) => ({
        userPresets: mergeUserPresets(userPresets, [{ name, voiceType, chain }]),
      })),
    // Matches the name exactly; an unknown name leaves the same presets in a new array.
    deleteUserPreset: (name) =>
      setState(({ userPresets }) => ({ userPresets: userPresets.filter((preset) => preset.name !== name) })),
    importUserPresets: (presets) =>
      setState(({ userPresets }) => ({ userPresets: mergeUserPresets(userPresets, presets) })),
  }),
);
