import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { inWindows } from "./windows.ts";

const run = promisify(execFile);

/** The user's languages as the system lists them, best first. Empty when it does not say. */
export const preferredLanguages = async (): Promise<string[]> => {
  try {
    if (process.platform === "darwin") {
      const { stdout } = await run("defaults", ["read", "-g", "AppleLanguages"]);
      return [...stdout.matchAll(/"?([\w-]+)"?,?$/gm)].map(([, tag]) => tag!);
    }
    if (process.platform === "win32") {
      // Each start waits for this, and PowerShell alone would take a second.
      const key = "HKCU\\Control Panel\\International\\User Profile";
      const { stdout } = await run(inWindows("System32", "reg.exe"), ["query", key, "/v", "Languages"], {
        windowsHide: true,
      });
      return /REG_MULTI_SZ\s+(\S+)/.exec(stdout)?.[1]?.split("\\0").filter(Boolean) ?? [];
    }
  } catch {
    return [];
  }
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  return [...(LANGUAGE?.split(":") ?? []), LC_ALL || LC_MESSAGES || LANG]
    .map((name) => name?.replace(/[.@].*/, "").replace("_", "-") ?? "")
    .filter((tag, i, all) => tag && !["C", "POSIX"].includes(tag) && all.indexOf(tag) === i);
};
