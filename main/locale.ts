import {
  createTranslator,
  type DesktopTexts,
  isLocalePreference,
  type Locale,
  loadLanguage,
  negotiateLocale,
  type Translator,
} from "@quavrelle/i18n";
import type { Shell } from "@quavrelle/shell/api";
import { readAllSettings } from "./stores/settings.ts";

let translator = createTranslator("en");
let texts: DesktopTexts;
let wanted: Locale | null = null;

/** The main process's own translator, for menu and message boxes; it follows the language of the page. */
export const mainTranslator = (): Translator => translator;

/** What the main process says of files, in the same language. */
export const mainTexts = (): DesktopTexts => texts;

/** Speaks the language, in the shell's own dialogs too, once its texts are loaded. Gives whether that is a change. */
export const setMainLocale = async (locale: Locale, shell: Pick<Shell, "setLanguage">): Promise<boolean> => {
  if (locale === wanted) return false;
  wanted = locale;
  const loaded = await loadLanguage(locale);
  // Another language may have been chosen meanwhile.
  if (locale !== wanted) return false;
  texts = loaded;
  translator = createTranslator(locale);
  shell.setLanguage(locale, texts);
  return true;
};

/** The language that the user chose, or else the system's. */
export const chosenLocale = async (settingsFile: string, shell: Shell): Promise<Locale> => {
  const preference = await storedPreference(settingsFile);
  return preference === "system" ? systemLocale(shell) : preference;
};

/** The language for a user who has chosen none, or whose settings can't be read. */
export const systemLocale = async ({ app }: Shell): Promise<Locale> => {
  const languages = await app.preferredLanguages().catch(() => []);
  return negotiateLocale(languages.length ? languages : [app.locale()]);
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
