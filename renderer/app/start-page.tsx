// biome-ignore lint/correctness/noNodejsModules: it runs in Node, see below
import { readFileSync } from "node:fs";
import type { StartPageFacts } from "@quavrelle/bridge";
import { type Locale, loadLanguage } from "@quavrelle/i18n";
import { renderToStaticMarkup } from "react-dom/server";
import { uiSettingsStore } from "../state/index.ts";
import { WelcomeScreen } from "./start-screen.tsx";

/*
 * Draws the start screen into the window's page before the browser gets it: the user sees it while the program is
 * still being loaded. The main process starts this in plain Node, gives it the facts and gets the page.
 */

const { page, settings, recentFiles, home } = JSON.parse(readFileSync(0, "utf8")) as StartPageFacts;

// What texts of the start screen ask of a page.
Object.assign(globalThis, { document: { documentElement: { dataset: { home } } } });
globalThis.navigator ??= { platform: process.platform } as Navigator;

await loadLanguage(settings.locale as Locale);
uiSettingsStore.hydrateFromSettings(settings);
// Markup is drawn of what stores hold at first.
uiSettingsStore.getInitialState = uiSettingsStore.getState;

const ignore = () => {};
const markup = renderToStaticMarkup(
  // It can't answer yet.
  <div className="window" inert>
    <WelcomeScreen
      recentFiles={recentFiles}
      onCreateNew={ignore}
      onOpen={ignore}
      onOpenRecent={ignore}
      onOpenSample={ignore}
      recovery={null}
      telemetryNotice={null}
      isDialogOpen={false}
      isReady
    />
  </div>,
);
const { theme, translator } = uiSettingsStore.getState();
const look = theme === "system" ? "" : ` data-theme="${theme}"`;
process.stdout.write(
  page
    .replace(/<html[^>]*>/, `<html lang="${translator.locale}"${look}>`)
    .replace('<div id="root">', (root) => root + markup),
);
