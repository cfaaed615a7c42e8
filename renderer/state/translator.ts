import { getIpcClient } from "@quavrelle/bridge";
import type { Locale, Translator } from "@quavrelle/i18n";
import { useStore } from "zustand";
import { uiSettingsStore } from "./ui-settings-store.ts";

/** The page's translator, for components: they are drawn again when the user changes the language. */
export const useT = (): Translator => useStore(uiSettingsStore, (state) => state.translator);

/** The translator of this moment, for code outside components. Ask again for each text: the language may change. */
export const getTranslator = (): Translator => uiSettingsStore.getState().translator;

/** Tells the page's language to the document itself and to the main process, whose menus follow it. */
export function publishLocale(locale: Locale): void {
  document.documentElement.lang = locale;
  try {
    getIpcClient().app.setLocale(locale);
  } catch (error) {
    console.error("[i18n] could not notify the main process of the locale:", error);
  }
}
