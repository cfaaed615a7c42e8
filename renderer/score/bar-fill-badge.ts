import type { Translator } from "@quavrelle/i18n";
import { barFillDelta } from "@quavrelle/model";

const DOT_KEYS = { 1: "music.dot", 2: "music.doubleDot" } as const;

/** How much a voice has too much or too little: "+Eighth Note", "−100 ticks". */
export function formatBarFillDeltaBadge({ t, format }: Translator, deltaTicks: number): string {
  const delta = barFillDelta(deltaTicks);
  const sign = delta.sign < 0 ? "−" : "+";
  if (delta.kind === "ticks") {
    const { ticks } = delta;
    return sign + t("panel.barFill.delta.ticks", { count: ticks, ticks: format.number(ticks) });
  }
  const duration = t(`music.duration.${delta.duration}`);
  return (
    sign +
    (delta.dots === 0 ? duration : t("music.durationWithDot", { dot: t(DOT_KEYS[delta.dots]), duration }))
  );
}
