/*
 * Turns stored settings of unknown shape into fields that the audio input store can merge. Each
 * value is checked by type, against a list of allowed values, or by a sanitizer, and numbers are
 * clamped. Guitars are read before the chosen id, because the id is checked against them.
 */
import { compact } from "@quavrelle/model";
import { clampInputGain } from "../../audio/index.ts";
import type { AudioInputChannel, AudioInputFields, FrameMode, GuitarProfile } from "../../contracts/index.ts";
import { clampA4Hz } from "../analysis/pitch.ts";
import { sanitizeGuitarProfiles } from "../calibration/stored-guitars.ts";
import { sanitizeAudioCommandLayout, sanitizeAudioCommandTrigger } from "../dial/layout.ts";
import { clampRecordingOffsetMs, RECORDING_GRIDS, RECORDING_SPEEDS } from "../recording/settings.ts";

/**
 * Both the values accepted from storage and, in this order, choices to offer.
 */
export const AUDIO_INPUT_CHANNELS: readonly AudioInputChannel[] = ["mono", "left", "right"];
export const FRAME_MODES: readonly FrameMode[] = ["standard", "low"];

/**
 * Undefined marks a value as unusable; nothing is converted, so the text "true" is no flag.
 */
const flag = (value: unknown) => (typeof value === "boolean" ? value : undefined);
const text = (value: unknown) => (typeof value === "string" ? value : undefined);
const number = (value: unknown, usable: (value: number) => number) =>
  typeof value === "number" ? usable(value) : undefined;

/** The fields whose stored values are usable. The chosen guitar must be a known one. */
export function readAudioInputSettings(
  stored: Readonly<Record<string, unknown>>,
  knownGuitars: readonly GuitarProfile[],
): Partial<AudioInputFields> {
  const read = (key: string) => stored[`audioInput.${key}`];
  // A missing key must stay undefined, so that it isn't taken for an empty list of guitars.
  const guitars = read("guitars") === undefined ? undefined : sanitizeGuitarProfiles(read("guitars"));
  const activeId = text(read("activeGuitarId"));
  // Stored guitars count before the known ones, as they are about to replace them: with only "a"
  // stored, a chosen "b" becomes null even if "b" was known.
  const isKnown = (guitars ?? knownGuitars).some(({ id }) => id === activeId);
  // The chosen id is added separately because null is a meaningful result for it. Without a stored
  // id the field is left out, and the present choice stays.
  return {
    ...compact<Partial<AudioInputFields>>({
      isEnabled: flag(read("enabled")),
      deviceId: text(read("deviceId")),
      channel: AUDIO_INPUT_CHANNELS.find((channel) => channel === read("channel")),
      a4Hz: number(read("a4Hz"), clampA4Hz),
      gain: number(read("gain"), clampInputGain),
      frameMode: FRAME_MODES.find((mode) => mode === read("frameMode")),
      guitars,
      isCommandsEnabled: flag(read("commandsEnabled")),
      commandTrigger: sanitizeAudioCommandTrigger(read("commandTrigger")) ?? undefined,
      commandLayout: sanitizeAudioCommandLayout(read("commandLayout")) ?? undefined,
      recordingGrid: RECORDING_GRIDS.find((grid) => grid === read("recordingGrid")),
      recordingSpeed: RECORDING_SPEEDS.find((speed) => speed === read("recordingSpeed")),
      recordingOffsetMs: number(read("recordingOffsetMs"), clampRecordingOffsetMs),
    }),
    ...(activeId && { activeGuitarId: isKnown ? activeId : null }),
  };
}
