export type { Catalogue, Message, MessageKey, PluralForms } from "@quavrelle/locales";
export type { Formatters } from "./formatters.ts";
export {
  isLocale,
  isLocalePreference,
  LOCALE_NAMES,
  type Locale,
  type LocalePreference,
  negotiateLocale,
} from "./locale.ts";
export { createTranslator, type MessageParams, type Translator } from "./translator.ts";
