import type { Translator } from "@quavrelle/i18n";
import { type BarFillEntry, barFillDelta, type TrackModel, type VoiceAddress } from "@quavrelle/model";
import { durationName } from "../../i18n/index.ts";

/** A difference in length as one note value, or in ticks where none fits. */
export function describeBarFillDelta(translator: Translator, deltaTicks: number): string {
  const { t, format } = translator;
  const delta = barFillDelta(deltaTicks);
  return delta.kind === "duration"
    ? t("panel.barFill.delta.duration", { duration: durationName(translator, delta.duration, delta.dots) })
    : t("panel.barFill.delta.ticks", { count: Math.abs(deltaTicks), ticks: format.number(delta.ticks) });
}

/** By how much a voice is too short or too long. */
export function describeDelta(
  translator: Translator,
  { status, deltaTicks }: Pick<BarFillEntry, "status" | "deltaTicks">,
): string {
  const ticks = Math.abs(deltaTicks);
  return translator.t(`panel.barFill.${status}`, {
    count: ticks,
    ticks: translator.format.number(ticks),
    description: describeBarFillDelta(translator, deltaTicks),
  });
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
