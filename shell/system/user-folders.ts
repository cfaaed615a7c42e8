import { exec } from "node:child_process";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { inWindows } from "./windows.ts";

interface UserFolders {
  desktop: string;
  documents: string;
  music: string;
  downloads: string;
}

let asked: Promise<(string | undefined)[]> | undefined;

/** Where the user keeps things. Systems translate these folders, move them to other drives and to the cloud. */
export const userFolders = async (): Promise<UserFolders> => {
  asked ??= askSystem();
  const [desktop, documents, music, downloads] = await asked.catch(() => {
    // They have their usual names then, until the system answers.
    asked = undefined;
    return [];
  });
  return {
    desktop: desktop || join(homedir(), "Desktop"),
    documents: documents || join(homedir(), "Documents"),
    music: music || join(homedir(), "Music"),
    downloads: downloads || join(homedir(), "Downloads"),
  };
};

const askSystem = async (): Promise<(string | undefined)[]> => {
  if (process.platform === "win32") return askWindows();
  return process.platform === "linux" ? readUserDirs() : [];
};

/** Their names in the registry. The last one is that of the downloads. */
const WINDOWS_NAMES = ["Desktop", "Personal", "My Music", "{374DE290-123F-4565-9164-39C4925E467B}"];

const askWindows = async () => {
  const key = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";
  // Without that number, names in other scripts than the system's own would come as question marks.
  const { stdout } = await promisify(exec)(`chcp 65001 && reg.exe query "${key}"`, {
    cwd: inWindows("System32"),
    windowsHide: true,
    timeout: 3000,
  });
  const values = stdout.split(/\r?\n/).map((line) => /^ +(.+?) +REG_(?:EXPAND_)?SZ +(.+)$/.exec(line));
  return WINDOWS_NAMES.map((name) =>
    values
      .find((value) => value?.[1] === name)?.[2]
      ?.replace(/%([^%]+)%/g, (text, variable) => process.env[variable] ?? text),
  );
};

const readUserDirs = async () => {
  const file = join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs");
  const text = await readFile(file, "utf8");
  return ["DESKTOP", "DOCUMENTS", "MUSIC", "DOWNLOAD"].map((name) =>
    new RegExp(`^XDG_${name}_DIR="(.*)"`, "m").exec(text)?.[1]?.replace("$HOME", () => homedir()),
  );
};
