import type { Translator } from "@quavrelle/i18n";
import {
  type BarFillEntry,
  barFillDelta,
  type Dots,
  type NoteValue,
  type TrackModel,
  type VoiceAddress,
} from "@quavrelle/model";

/** "Eighth Note", "Dotted Quarter Note". */
export function durationName({ t }: Translator, value: NoteValue, dots: Dots): string {
  const duration = t(`music.duration.${value}`);
  if (dots === 0) return duration;
  return t("music.durationWithDot", { dot: t(dots === 1 ? "music.dot" : "music.doubleDot"), duration });
}

/** A difference in length as one note value, or in ticks where none fits. */
export function describeBarFillDelta(translator: Translator, deltaTicks: number): string {
  const { t, format } = translator;
  const delta = barFillDelta(deltaTicks);
  return delta.kind === "duration"
    ? t("panel.barFill.delta.duration", { duration: durationName(translator, delta.duration, delta.dots) })
    : t("panel.barFill.delta.ticks", { count: delta.ticks, ticks: format.number(delta.ticks) });
}

/** By how much a voice is too short or too long. */
export function describeDelta(
  translator: Translator,
  { status, deltaTicks }: Pick<BarFillEntry, "status" | "deltaTicks">,
): string {
  const ticks = Math.abs(deltaTicks);
  const description = describeBarFillDelta(translator, deltaTicks);
  return translator.t(`panel.barFill.${status}`, { count: ticks, ticks, description });
}

/** The bar of a voice as the user counts it. The first voice goes without saying. */
export function describeWhere(
  { t }: Translator,
  { trackIndex, barIndex, voiceIndex }: VoiceAddress,
  tracks: readonly TrackModel[],
): string {
  const place = { track: trackIndex + 1, name: tracks[trackIndex]?.name ?? "", bar: barIndex + 1 };
  return voiceIndex > 0
    ? t("panel.barFill.whereVoice", { ...place, voice: voiceIndex + 1 })
    : t("panel.barFill.where", place);
}
