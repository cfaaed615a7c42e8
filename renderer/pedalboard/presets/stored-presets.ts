import { isPedalSlotModel, isRecord, isSoundId, type PedalSlotModel } from "@quavrelle/model";
import { defaultModelOf, findPedalModel, isPedalType } from "../../audio/index.ts";
import type { PedalChain, SoundDefaults, UserPreset, VoiceType } from "../../contracts/index.ts";

/*
 * Readers for pedals from the settings and from preset files, which may hold anything. Each builds a clean record
 * or gives null; none throws.
 */

export const VOICE_TYPES: readonly VoiceType[] = ["workletKarplus", "karplus", "subtractive"];

export const sanitizeVoiceType = (value: unknown): VoiceType | null =>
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
