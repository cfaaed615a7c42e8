/** The languages of the program, in the order in which the settings offer them. */
export const LOCALES = ["en", "ja", "es", "pt-BR", "zh-Hans"] as const;

export type Locale = (typeof LOCALES)[number];

/** What the user chose: a language, or whatever the system speaks. */
export type LocalePreference = "system" | Locale;

/** Each language by its own name, whatever the reader's language is. */
export const LOCALE_NAMES: { readonly [locale in Locale]: string } = {
  en: "English",
  ja: "日本語",
  es: "Español",
  "pt-BR": "Português (Brasil)",
  "zh-Hans": "简体中文",
};

export function isLocale(value: unknown): value is Locale {
  return LOCALES.some((locale) => locale === value);
}

export function isLocalePreference(value: unknown): value is LocalePreference {
  return value === "system" || isLocale(value);
}

/** The first of the tags that names a language of the program decides; English when none does. */
export function negotiateLocale(tags: readonly string[]): Locale {
  for (const tag of tags) {
    const locale = matchTag(tag);
    if (locale) return locale;
  }
  return "en";
}

/** The language that serves a tag such as "pt-PT" or "EN_us", if there is one. */
function matchTag(tag: string): Locale | undefined {
  const subtags = tag.toLowerCase().split(/[-_]/);
  switch (subtags[0]) {
    case "en":
    case "ja":
    case "es":
      return subtags[0];
    case "pt":
      return "pt-BR";
    case "zh":
      return matchChinese(subtags);
    default:
      return undefined;
  }
}

const TRADITIONAL = new Set(["hant", "tw", "hk", "mo"]);

/**
 * Readers of Traditional Chinese get English, for there is no catalogue of theirs.
 * The first subtag that tells the script decides: zh-Hans-TW is Simplified, zh-TW-Hans is not.
 */
function matchChinese(subtags: readonly string[]): Locale {
  const mark = subtags.slice(1).find((subtag) => subtag === "hans" || TRADITIONAL.has(subtag));
  return mark === undefined || mark === "hans" ? "zh-Hans" : "en";
}
