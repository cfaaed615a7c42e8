import { type Locale, type LocalePreference, negotiateLocale } from "@quavrelle/i18n";

/** The language to speak for a preference; "system" follows the languages that the page was given. */
export const resolveLocale = (preference: LocalePreference): Locale =>
  preference === "system" ? negotiateLocale(systemLocaleTags()) : preference;

function systemLocaleTags(): readonly string[] {
  const { languages = [], language } = globalThis.navigator ?? {};
  if (languages.length > 0) return languages;
  return language ? [language] : [];
}
