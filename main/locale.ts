import {
  createTranslator,
  isLocalePreference,
  type Locale,
  negotiateLocale,
  type Translator,
} from "@quavrelle/i18n";
import type { ShellApp } from "@quavrelle/shell/api";
import { readAllSettings } from "./stores/settings.ts";

let translator = createTranslator("en");

/** The main process's own translator, for menu and message boxes; it follows the language of the page. */
export const mainTranslator = (): Translator => translator;

/** Gives whether that is a change. */
export const setMainLocale = (locale: Locale): boolean => {
  if (locale === translator.locale) return false;
  translator = createTranslator(locale);
  return true;
};

/** Takes the language that the user chose, or else the system's. */
export const loadMainLocale = async (settingsFile: string, app: ShellApp): Promise<void> => {
  const preference = await storedPreference(settingsFile);
  if (preference !== "system") return void setMainLocale(preference);
  const languages = await app.preferredLanguages().catch(() => []);
  setMainLocale(negotiateLocale(languages.length ? languages : [app.locale()]));
};

const storedPreference = async (settingsFile: string) => {
  try {
    const { locale } = await readAllSettings(settingsFile);
    return isLocalePreference(locale) ? locale : "system";
  } catch (error) {
    console.warn("[locale] could not read the stored locale; using the system language:", error);
    return "system";
  }
};
