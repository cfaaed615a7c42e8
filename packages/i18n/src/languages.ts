import { type Catalogue, type DesktopTexts, LANGUAGES, untitled } from "@quavrelle/locales";
import type { Locale } from "./locale.ts";

const loaded = new Map<Locale, Catalogue>();

/**
 * Loads the texts of a language, so that its translators have them; once is enough. English serves a language that
 * has no texts yet. Gives what the desktop says in it.
 */
export async function loadLanguage(locale: Locale): Promise<DesktopTexts> {
  const load = LANGUAGES[locale];
  if (!load) return loadLanguage("en");
  const { catalogue, desktop } = await load();
  loaded.set(locale, catalogue);
  return desktop;
}

/** Whether there are texts in the language. */
export const hasTexts = (locale: Locale): boolean => Object.hasOwn(LANGUAGES, locale);

/** Whether a song's title only says, in whatever language, that it has none. */
export const isUntitled = (title: string): boolean => Object.values(untitled).includes(title);

/** Undefined until it has been loaded. */
export const catalogueOf = (locale: Locale): Catalogue | undefined => loaded.get(locale);
