import type { Translator } from "@quavrelle/i18n";
import { barFillDelta } from "@quavrelle/model";
import { durationName } from "../i18n/index.ts";

/** How much a voice has too much or too little: "+Eighth Note", "−100 ticks". */
export function formatBarFillDeltaBadge(translator: Translator, deltaTicks: number): string {
  const { t, format } = translator;
  const delta = barFillDelta(deltaTicks);
  const length =
    delta.kind === "duration"
      ? durationName(translator, delta.duration, delta.dots)
      : t("panel.barFill.delta.ticks", { count: Math.abs(deltaTicks), ticks: format.number(delta.ticks) });
  return (delta.sign < 0 ? "−" : "+") + length;
}
