/*
 * Entry point of the desktop program: reads the release data, builds the shell with it and hands
 * both to `startHost`. If the start fails, it logs the reason, shows it and exits with code 1.
 */
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { APP_VERSION } from "@quavrelle/bridge";
import { loadLanguage } from "@quavrelle/i18n";
import { createShell } from "@quavrelle/shell/chromium";
import { readRelease } from "./build.ts";
import { startHost } from "./host.ts";
import { systemLocale } from "./locale.ts";

// Files pass through this process in many short-lived pieces. The heap's room for such would grow with them, and stay.
setFlagsFromString("--semi-space-growth-factor=1");

const here = import.meta.dirname;
/**
 * Null means not packaged, and the shell then gets no `updates` key at all.
 */
const release = readRelease(here);

const shell = createShell({
  name: "Quavrelle",
  version: APP_VERSION,
  packaged: release !== null,
  resourcesDirectory: join(here, "../../resources"),
  frameDirectory: join(here, "../frame"),
  ...(release?.updates && { updates: { ...release.updates, directory: join(here, "../..") } }),
});

startHost(shell, {
  pagesDirectory: join(here, "../pages"),
  startPageScript: join(here, "start-page.js"),
  release,
}).catch(async (error) => {
  const reason = error instanceof Error ? error.message : String(error);
  // Asks the system for the language rather than the settings, as unreadable settings mustn't
  // hinder the message.
  const { startFailed } = await loadLanguage(await systemLocale(shell));
  shell.log.error("[main] could not start:", error);
  console.error(`${startFailed} ${reason}`);
  await shell.reportFailure(startFailed, reason);
  process.exit(1);
});
