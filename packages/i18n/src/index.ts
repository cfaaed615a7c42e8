export type { Catalogue, Message, MessageKey, PluralForms } from "@quavrelle/locales";
export type { Formatters } from "./formatters.ts";
export {
  DEFAULT_LOCALE,
  isLocale,
  isLocalePreference,
  LOCALE_NAMES,
  LOCALES,
  type Locale,
  type LocalePreference,
  negotiateLocale,
} from "./locale.ts";
export { createTranslator, type MessageParams, type MissingHandler, type Translator } from "./translator.ts";
