import { MANUAL_PAGES, type ManualHelpTopic } from "@quavrelle/bridge";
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

/** Takes the language that the user chose, or else the system's. */
export const loadMainLocale = async (settingsFile: string, shell: Shell): Promise<void> => {
  const preference = await storedPreference(settingsFile);
  await setMainLocale(preference === "system" ? await systemLocale(shell) : preference, shell);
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

const isTopic = (value: unknown): value is ManualHelpTopic =>
  typeof value === "string" && Object.hasOwn(MANUAL_PAGES, value);

/** The manual's page on the topic, or its first page; Japanese has pages of its own, all others read English. */
export const buildManualUrl = (site: string, locale: Locale, topic?: ManualHelpTopic): string => {
  const root = `${site}${locale === "ja" ? "/ja" : ""}/manual/`;
  if (!topic) return root;
  const [page, anchor] = MANUAL_PAGES[topic].split("#");
  return `${root}${page}/${anchor ? `#${anchor}` : ""}`;
};

/** Opens the manual in the user's browser; what goes wrong is logged. */
export const openManual = async (
  { opener, log }: Shell,
  site: string | null,
  topic?: ManualHelpTopic,
): Promise<void> => {
  if (!site) return log.warn("manual: this build knows no site with a manual");
  const url = buildManualUrl(site, mainTranslator().locale, topic);
  await opener.url(url).catch((error) => log.warn(`manual: could not open ${url}: ${error}`));
};

/** Opens the page of a topic that a document window names; anything else is ignored and logged. */
export const openManualTopic = async (shell: Shell, site: string | null, topic: unknown): Promise<void> => {
  if (isTopic(topic)) await openManual(shell, site, topic);
  else shell.log.warn(`manual: ignored an unknown help topic ${JSON.stringify(topic)}`);
};
