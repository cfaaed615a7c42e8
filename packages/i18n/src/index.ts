export type { MessageKey } from "@quavrelle/locales";
export {
  isLocale,
  isLocalePreference,
  type Locale,
  type LocalePreference,
  negotiateLocale,
} from "./locale.ts";
export { createTranslator, type MessageParams, type Translator } from "./translator.ts";
