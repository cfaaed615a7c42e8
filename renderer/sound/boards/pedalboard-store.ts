import {
  compact,
  isPedalSlotModel,
  isRecord,
  isSoundId,
  type PedalboardModel,
  type PedalSlotModel,
  SOUND_IDS,
  type SoundId,
} from "@quavrelle/model";
import { withField } from "../../editing/index.ts";
import {
  createPageStore,
  type KeptInSettings,
  type PageStore,
  type SettingsKeys,
} from "../../state/index.ts";
import { clampMasterGain, DEFAULT_MASTER_GAIN } from "../engine/levels.ts";
import { defaultModelOf, findPedalModel, isPedalType } from "../pedals/pedal-modules.ts";

/*
 * The song can't be edited while it plays. What the user does to a board then is kept beside the song, heard at
 * once, and written into it when playback stops.
 */

export const EMPTY_LIVE_PEDALBOARDS: LivePedalboards = { song: new Map(), tracks: new Map() };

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

/*
 * Readers for pedals from the settings and from preset files, which may hold anything. Each builds a clean record
 * or gives null; none throws.
 */

export const VOICE_TYPES: readonly VoiceType[] = ["workletKarplus", "karplus", "subtractive"];

const sanitizeVoiceType = (value: unknown): VoiceType | null =>
  VOICE_TYPES.find((type) => type === value) ?? null;

/** The numbers among the values; a knob whose value was no number goes to its default. */
const sanitizeParams = (value: unknown): PedalSlotModel["params"] | null =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter(
          (entry): entry is [string, number] => entry[0] !== "__proto__" && Number.isFinite(entry[1]),
        ),
      )
    : null;

/** A pedal of a known type. One of an unknown model becomes the type's first model. */
function sanitizePedalDefinition(value: unknown): PedalSlotModel | null {
  if (!isRecord(value)) return null;
  const { id, type, bypass } = value;
  if (!isPedalType(type)) return null;
  const { model } = findPedalModel(type, value.model) ?? defaultModelOf(type);
  const pedal = { id, type, model, bypass, params: sanitizeParams(value.params) };
  return isPedalSlotModel(pedal) ? pedal : null;
}

/** One unusable pedal makes the whole chain unusable: it would sound like something else. */
export function sanitizeChain(value: unknown): PedalChain | null {
  if (!Array.isArray(value)) return null;
  const chain = value.map(sanitizePedalDefinition);
  return chain.every((pedal) => pedal !== null) ? chain : null;
}

/** The usable presets of a list, in their order. */
function sanitizeUserPresets(value: unknown): readonly UserPreset[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((entry: unknown) => {
    if (!isRecord(entry)) return [];
    const { name } = entry;
    const voiceType = sanitizeVoiceType(entry.voiceType);
    const chain = sanitizeChain(entry.chain);
    return typeof name === "string" && name && voiceType && chain ? [{ name, voiceType, chain }] : [];
  });
}

/** The usable chains by sound; null for what is no record. */
function sanitizeSoundDefaults(value: unknown): SoundDefaults | null {
  if (!isRecord(value)) return null;
  const entries = Object.entries(value).flatMap(([sound, stored]) => {
    const chain = sanitizeChain(stored);
    return isSoundId(sound) && chain ? [[sound, chain] as const] : [];
  });
  return Object.fromEntries(entries);
}

const PRESET_FILE_FORMAT = "quavrelle-pedalboard-presets";
const PRESET_FILE_VERSION = 1;
const MAX_PRESET_FILE_CHARS = 1_000_000;

type PresetFileResult =
  | { readonly ok: true; readonly presets: readonly UserPreset[] }
  | { readonly ok: false; readonly reason: "too-large" | "invalid-json" | "not-preset-file" | "empty" };

/** The text of a file that takes presets to another computer. */
export const serializePresetFile = (presets: readonly UserPreset[]): string =>
  `${JSON.stringify({ format: PRESET_FILE_FORMAT, version: PRESET_FILE_VERSION, presets }, null, 2)}\n`;

/** The usable presets of a file, of whatever version, or why there are none. */
export function parsePresetFile(text: string): PresetFileResult {
  if (text.length > MAX_PRESET_FILE_CHARS) return { ok: false, reason: "too-large" };
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch {
    return { ok: false, reason: "invalid-json" };
  }
  if (!isRecord(content) || content.format !== PRESET_FILE_FORMAT || !Array.isArray(content.presets)) {
    return { ok: false, reason: "not-preset-file" };
  }
  const presets = sanitizeUserPresets(content.presets);
  return presets.length > 0 ? { ok: true, presets } : { ok: false, reason: "empty" };
}

/** An imported preset takes the place of an existing one with its name, at the end of the list. */
export function mergeUserPresets(
  existing: readonly UserPreset[],
  imported: readonly UserPreset[],
): readonly UserPreset[] {
  const names = new Set(imported.map(({ name }) => name));
  return [...existing.filter(({ name }) => !names.has(name)), ...imported];
}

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

/** What of it outlives the window. */
export const pedalboardKeys: SettingsKeys<PedalboardFields> = {
  soundDefaults: "pedalboard.soundDefaults",
  voiceType: "pedalboard.voiceType",
  userPresets: "pedalboard.userPresets",
  masterGain: "pedalboard.masterGain",
  audioBufferMode: "pedalboard.audioBufferMode",
};

/** What the audio engine and the pedalboard panel share beyond the document. */
export type PedalboardStore = PageStore<PedalboardFields, KeptInSettings>;
