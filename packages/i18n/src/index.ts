export type { DesktopTexts, MessageKey } from "@quavrelle/locales";
export { hasTexts, isUntitled, loadLanguage } from "./languages.ts";
export {
  isLocale,
  isLocalePreference,
  LOCALE_NAMES,
  LOCALES,
  type Locale,
  type LocalePreference,
  negotiateLocale,
} from "./locale.ts";
export { createTranslator, type MessageParams, type Translator } from "./translator.ts";
