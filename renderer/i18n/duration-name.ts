/*
 * Names a note's length in the translator's language, wrapping the plain name in a second message
 * when there are dots.
 */
import type { Translator } from "@quavrelle/i18n";
import type { Dots, NoteValue } from "@quavrelle/model";

/**
 * Zero has no key here; `durationName` returns before it would look for one.
 */
const DOT_KEYS = { 1: "music.dot", 2: "music.doubleDot" } as const;

/** "Eighth Note", "Dotted Quarter Note". */
export function durationName({ t }: Translator, value: NoteValue, dots: Dots): string {
  const duration = t(`music.duration.${value}`);
  return dots === 0 ? duration : t("music.durationWithDot", { dot: t(DOT_KEYS[dots]), duration });
}
