import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { StartPageFacts } from "@quavrelle/bridge";
import type { DataFiles } from "../build.ts";
import { listAutosaves } from "../stores/autosave.ts";
import { listRecentFiles } from "../stores/recent.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import { settingsForPage } from "../stores/settings.ts";

interface StartPageParts {
  /** Draws the start screen into the page. */
  script: string;
  pagesDirectory: string;
  files: DataFiles;
  access: ScopedAccess;
  locale: Promise<string>;
  /** Whether the page will show the notice on usage data. */
  hasNotice: Promise<boolean> | false;
}

/** How long the window waits for the drawing. The page can do without. */
const patience = 300;

/**
 * The document window's page with the start screen in it already, so that it is in sight before the browser has loaded
 * the program. It is drawn while the browser starts, and is for the first one who asks: what it shows may change.
 * Gives null to all others, and where the page has to look for itself.
 */
export const prepareStartPage = (parts: StartPageParts): (() => Promise<string | null>) => {
  const drawn = drawStartPage(parts).catch((error) => {
    console.warn("[window] could not draw the start screen ahead:", error);
    return null;
  });
  let isGiven = false;
  return async () => {
    if (isGiven) return null;
    isGiven = true;
    return Promise.race([drawn, sleep(patience, null)]);
  };
};

const drawStartPage = async (parts: StartPageParts): Promise<string | null> => {
  const { script, pagesDirectory, files, access } = parts;
  const [page, settings, locale, recentFiles, autosaves, hasNotice] = await Promise.all([
    readFile(join(pagesDirectory, "index.html"), "utf8"),
    settingsForPage(files.settings),
    parts.locale,
    listRecentFiles(files.recent, access),
    listAutosaves(files.autosaves),
    parts.hasNotice,
  ]);
  // These stand above all else, and only the page knows them well.
  if (autosaves.length > 0 || hasNotice) return null;
  const facts: StartPageFacts = { page, settings: { ...settings, locale }, recentFiles, home: homedir() };
  return new Promise((resolve, reject) => {
    // A thread would do, but it unsettles for good how thriftily this process uses its memory.
    const drawing = execFile(process.execPath, [script], { windowsHide: true }, (error, drawn) =>
      error ? reject(error) : resolve(drawn),
    );
    // When it ends early, the callback says why.
    drawing.stdin!.on("error", () => {}).end(JSON.stringify(facts));
  });
};
