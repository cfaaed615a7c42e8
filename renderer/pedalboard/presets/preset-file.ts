import { isRecord } from "@quavrelle/model";
import type { UserPreset } from "../../contracts/index.ts";
import { sanitizeUserPresets } from "./stored-presets.ts";

const PRESET_FILE_FORMAT = "quavrelle-pedalboard-presets";
const PRESET_FILE_VERSION = 1;
const MAX_PRESET_FILE_CHARS = 1_000_000;

export type PresetFileResult =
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
