/*
 * Turns raw stored values into pedalboard fields, passing each through its own check so that one
 * bad value does not spoil the others. Where no record of defaults by sound is stored, the older
 * single chain is read instead.
 */
import { compact } from "@quavrelle/model";
import { clampMasterGain } from "../audio/index.ts";
import type { AudioBufferMode, PedalboardFields } from "../contracts/index.ts";
import {
  sanitizeChain,
  sanitizeSoundDefaults,
  sanitizeUserPresets,
  sanitizeVoiceType,
} from "./presets/stored-presets.ts";

export const AUDIO_BUFFER_MODES: readonly AudioBufferMode[] = ["low", "standard"];

/** The fields whose stored values are usable. */
export function readPedalboardSettings(values: Readonly<Record<string, unknown>>): Partial<PedalboardFields> {
  const { "pedalboard.masterGain": masterGain, "pedalboard.userPresets": userPresets } = values;
  // An undefined marks a value that can't be used. An empty record of sound defaults still counts
  // as stored and keeps the former chain out. Stored user presets that are no list give an empty
  // list, not undefined.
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
  // Goes to cleanGuitar alone; the other sounds then resolve to their factory chains.
  const chain = sanitizeChain(values["pedalboard.chain"]);
  return chain ? { cleanGuitar: chain } : undefined;
}
