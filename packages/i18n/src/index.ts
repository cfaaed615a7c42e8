export type { MessageKey } from "@quavrelle/locales";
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
export { createTranslator, type MessageParams, type Translator } from "./translator.ts";
