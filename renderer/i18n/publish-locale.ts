import { getIpcClient } from "@quavrelle/bridge";
import type { Locale } from "@quavrelle/i18n";

/** Tells the page's language to the document itself and to the main process, whose menus follow it. */
export function publishLocale(locale: Locale): void {
  document.documentElement.lang = locale;
  try {
    getIpcClient().app.setLocale(locale);
  } catch (error) {
    console.error("[i18n] could not notify the main process of the locale:", error);
  }
}
