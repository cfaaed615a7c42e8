import { accessSync, constants, statSync } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "chrome",
  "microsoft-edge",
  "msedge",
];

const usualPlaces = () => {
  const { HOME = "", LOCALAPPDATA = "", ProgramFiles = "", "ProgramFiles(x86)": x86 = "" } = process.env;
  if (process.platform === "darwin")
    return ["Chromium", "Google Chrome", "Microsoft Edge"].flatMap((app) =>
      ["", HOME].map((base) => `${base}/Applications/${app}.app/Contents/MacOS/${app}`),
    );
  if (process.platform === "win32")
    return [ProgramFiles, x86, LOCALAPPDATA]
      .filter(Boolean)
      .flatMap((base) => [
        join(base, "Google/Chrome/Application/chrome.exe"),
        join(base, "Chromium/Application/chrome.exe"),
        join(base, "Microsoft/Edge/Application/msedge.exe"),
      ]);
  return ["/usr/bin", "/usr/local/bin", "/snap/bin"].flatMap((folder) =>
    names.map((name) => join(folder, name)),
  );
};

/** The folders of PATH. Any other entry, an empty one too, means the current folder: that of a stranger's song, perhaps. */
export const programFolders = () => (process.env.PATH ?? "").split(delimiter).filter(isAbsolute);

const onPath = () =>
  programFolders().flatMap((folder) =>
    names.map((name) => join(folder, process.platform === "win32" ? `${name}.exe` : name)),
  );

const runs = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
};

/**
 * The path of an installed Chromium, Chrome or Edge: the one that QUAVRELLE_BROWSER names, else the
 * first on PATH, else the first in the usual places. Gives null when there is none.
 */
export const findBrowser = () =>
  process.env.QUAVRELLE_BROWSER || [...onPath(), ...usualPlaces()].find(runs) || null;

/**
 * Flags for every start. Only root has to do without the sandbox; "--test-type" keeps the browser from complaining
 * about it.
 */
export const sandboxFlags = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
