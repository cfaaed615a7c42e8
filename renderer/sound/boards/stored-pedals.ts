import { isPedalSlotModel, isRecord, isSoundId, type PedalSlotModel, type SoundId } from "@quavrelle/model";
import { defaultModelOf, findPedalModel, isPedalType, type PedalChain } from "../pedals/pedal-modules.ts";
import type { VoiceType } from "../voices/voice-source.ts";

/*
 * Readers for pedals from the settings and from preset files, which may hold anything. Each builds a clean record
 * or gives null; none throws.
 */

export interface UserPreset {
  readonly name: string;
  readonly voiceType: VoiceType;
  readonly chain: PedalChain;
}

/** The user's own default board of each sound. */
export type SoundDefaults = Readonly<Partial<Record<SoundId, PedalChain>>>;

/** One unusable pedal makes the whole chain unusable: it would sound like something else. */
export function sanitizeChain(value: unknown): PedalChain | null {
  if (!Array.isArray(value)) return null;
  const chain = value.map(sanitizePedalDefinition);
  return chain.every((pedal) => pedal !== null) ? chain : null;
}

/** A pedal of a known type. One of an unknown model becomes the type's first model. */
function sanitizePedalDefinition(value: unknown): PedalSlotModel | null {
  if (!isRecord(value)) return null;
  const { id, type, bypass } = value;
  if (!isPedalType(type)) return null;
  const { model } = findPedalModel(type, value.model) ?? defaultModelOf(type);
  const pedal = { id, type, model, bypass, params: sanitizeParams(value.params) };
  return isPedalSlotModel(pedal) ? pedal : null;
}

/** The numbers among the values; a knob whose value was no number goes to its default. */
const sanitizeParams = (value: unknown): PedalSlotModel["params"] | null =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter(
          (entry): entry is [string, number] => entry[0] !== "__proto__" && Number.isFinite(entry[1]),
        ),
      )
    : null;

/** In the order in which they are offered. */
export const VOICE_TYPES: readonly VoiceType[] = ["workletKarplus", "karplus", "subtractive"];

export const sanitizeVoiceType = (value: unknown): VoiceType | null =>
  VOICE_TYPES.find((type) => type === value) ?? null;

/** The usable presets of a list, in their order. */
export function sanitizeUserPresets(value: unknown): readonly UserPreset[] {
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
export function sanitizeSoundDefaults(value: unknown): SoundDefaults | null {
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
