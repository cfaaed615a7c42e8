import type { Opener, ShellWindow } from "@quavrelle/shell/api";

const schemeOf = (url: string) => (URL.canParse(url) ? new URL(url).protocol : null);

/** Pages stay among the program's own. */
const isAllowedNavigation = (url: string): boolean => schemeOf(url) === "app:";

const isSafeExternalUrl = (url: string): boolean => ["http:", "https:"].includes(schemeOf(url) ?? "");

/** Keeps the window's page where it is, and sends its links to the user's browser. */
export const guardLinks = (window: ShellWindow, opener: Opener): void => {
  window.on("navigate", (event, url) => {
    if (isAllowedNavigation(url)) return;
    event.preventDefault();
    console.warn(`[main] blocked a navigation to a disallowed origin: ${url}`);
  });
  window.on("new-window-request", (url) => {
    if (!isSafeExternalUrl(url)) return console.warn(`[main] ignored an unsafe external link: ${url}`);
    opener.url(url).catch((error) => console.error("[main] could not open the external link:", error));
  });
};
