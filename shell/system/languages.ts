import { execFile } from "node:child_process";
import { promisify } from "node:util";

const run = promisify(execFile);

/** The user's languages as the system lists them, best first. Empty when it does not say. */
export const preferredLanguages = async (): Promise<string[]> => {
  try {
    if (process.platform === "darwin") {
      const { stdout } = await run("defaults", ["read", "-g", "AppleLanguages"]);
      return [...stdout.matchAll(/"?([\w-]+)"?,?$/gm)].map(([, tag]) => tag!);
    }
    if (process.platform === "win32") {
      const command = "(Get-WinUserLanguageList).LanguageTag";
      const { stdout } = await run("powershell.exe", ["-NoProfile", "-Command", command], {
        windowsHide: true,
      });
      return stdout.split(/\s+/).filter(Boolean);
    }
  } catch {
    return [];
  }
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  return [...(LANGUAGE?.split(":") ?? []), LC_ALL || LC_MESSAGES || LANG]
    .map((name) => name?.replace(/[.@].*/, "").replace("_", "-") ?? "")
    .filter((tag, i, all) => tag && !["C", "POSIX"].includes(tag) && all.indexOf(tag) === i);
};
