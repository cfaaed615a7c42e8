import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

interface UserFolders {
  desktop: string;
  documents: string;
  music: string;
  downloads: string;
}

let found: Promise<UserFolders> | undefined;

/** Where the user keeps things. Systems translate these folders, move them to other drives and to the cloud. */
export const userFolders = (): Promise<UserFolders> => {
  found ??= find().then(([desktop, documents, music, downloads]) => ({
    desktop: desktop || join(homedir(), "Desktop"),
    documents: documents || join(homedir(), "Documents"),
    music: music || join(homedir(), "Music"),
    downloads: downloads || join(homedir(), "Downloads"),
  }));
  return found;
};

const find = async (): Promise<(string | undefined)[]> => {
  try {
    if (process.platform === "win32") return await askWindows();
    if (process.platform === "linux") return await readUserDirs();
  } catch {
    // Then they have their usual names.
  }
  return [];
};

const askWindows = async () => {
  const command = `
    [Console]::OutputEncoding = [Text.Encoding]::UTF8
    $shell = New-Object -ComObject Shell.Application
    'Desktop', 'Personal', 'My Music', 'Downloads' | ForEach-Object { [string]$shell.NameSpace("shell:$_").Self.Path }`;
  const options = { windowsHide: true, timeout: 3000 } as const;
  const { stdout } = await promisify(execFile)(
    "powershell.exe",
    ["-NoProfile", "-Command", command],
    options,
  );
  return stdout.split(/\r?\n/).map((line) => line.replace(/^\uFEFF/, "").trim());
};

const readUserDirs = async () => {
  const file = join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs");
  const text = await readFile(file, "utf8");
  return ["DESKTOP", "DOCUMENTS", "MUSIC", "DOWNLOAD"].map((name) =>
    new RegExp(`^XDG_${name}_DIR="(.*)"`, "m").exec(text)?.[1]?.replace("$HOME", () => homedir()),
  );
};
