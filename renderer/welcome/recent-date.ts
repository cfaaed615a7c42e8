import type { Translator } from "@quavrelle/i18n";

const DAY = { year: "numeric", month: "numeric", day: "numeric" } as const;

/** When a file was last opened, as briefly as it can be said; empty for a text that is no date. */
export function formatRecentDate(text: string, { t, format }: Translator, now = new Date()): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return "";
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const isOn = (day: Date) => format.date(date, DAY) === format.date(day, DAY);
  const time = format.date(date, { hour: "2-digit", minute: "2-digit" });
  if (isOn(now)) return t("welcome.recent.today", { time });
  if (isOn(yesterday)) return t("welcome.recent.yesterday", { time });
  return format.date(date, { month: "numeric", day: "numeric" });
}
