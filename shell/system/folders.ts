import { lstat, mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, extname, isAbsolute, join, parse, resolve } from "node:path";
import {
  type FolderEntry,
  type FrameAnswers,
  NO_ANSWER,
  NO_FOLDER,
  NOT_ALLOWED,
  UNFIT_NAME,
} from "../frame/contract.ts";
import { askDisk } from "./ask-disk.ts";
import { userFolders } from "./user-folders.ts";

/** What stands at the path; null when there is nothing. */
const look = (path: string) =>
  askDisk(path, (asked) => stat(asked)).catch((error: Error) => {
    if (error.message === NO_ANSWER) throw error;
    return null;
  });

const isFolder = async (path: string) => (await look(path))?.isDirectory() ?? false;

/** The nearest folder on the way up that is there. */
const existingFolder = async (path: string): Promise<string> => {
  try {
    for (let folder = path; ; folder = dirname(folder))
      if (folder === dirname(folder) || (await isFolder(folder))) return folder;
  } catch {
    return homedir();
  }
};

/** Where the last file went, or came from. */
let lastFolder: string | null = null;

/** The next file dialogs start beside this file. */
export const startNear = (path: string): void => {
  lastFolder = dirname(path);
};

/** Where a file dialog starts: a bare name goes to the last folder. */
export const splitDefaultPath = async (path: string): Promise<{ folder: string; name: string }> => ({
  folder: await existingFolder(
    isAbsolute(path) ? dirname(path) : (lastFolder ?? (await userFolders()).documents),
  ),
  name: basename(path),
});

/**
 * Windows takes a colon for the door to a hidden part of the file, which no stick or mail carries along, and refuses
 * the other characters in words that nobody understands. Files named as its devices can't be copied or deleted.
 */
const UNFIT_ON_WINDOWS = /[<>:"|?*]|(^|[\\/])(con|prn|aux|nul|com\d|lpt\d)(?![^.\\/])/i;

const refuseUnfitName = (name: string): void => {
  if (process.platform === "win32" && UNFIT_ON_WINDOWS.test(name.replace(/^[a-z]:(?=[\\/]|$)/i, "")))
    throw new Error(UNFIT_NAME);
};

/** Fails in words that the dialogs know, for what the system refused to do in the folder. */
const tellOfRefusal =
  (folder: string) =>
  (error: NodeJS.ErrnoException): never => {
    const { code = "" } = error;
    if (["EACCES", "EPERM", "EROFS"].includes(code)) throw new Error(NOT_ALLOWED);
    if (["ENOENT", "ENOTDIR"].includes(code)) throw new Error(NO_FOLDER + folder);
    if (["EIO", "ENODEV", "ENOTCONN", "ENXIO", "ESTALE", "ETIMEDOUT"].includes(code))
      throw new Error(NO_ANSWER);
    throw error;
  };

const WINDOWS_FOLDERS = ["appdata", "programdata", "$recycle.bin", "system volume information"];

/**
 * Whether Windows keeps the folder for itself. To many it has links, for programs that look where earlier versions had
 * them, and lets nobody in.
 */
const isOfWindows = async (path: string): Promise<boolean> => {
  if (process.platform !== "win32") return false;
  if (WINDOWS_FOLDERS.includes(basename(path).toLowerCase())) return true;
  const lookInside = async (folder: string) => {
    if ((await lstat(folder)).isSymbolicLink()) await readdir(folder);
  };
  return askDisk(path, lookInside).then(
    () => false,
    () => true,
  );
};

/**
 * So many drives that have gone may lie in one folder, as the shares of a computer that is off do. More silence is that of the
 * folder's own drive. Half of the threads for files are left.
 */
const MOST_SILENT = 7;

/** What the file dialogs want to know of the disk. */
export const folderAnswers: FrameAnswers = {
  listFolder: async (asked) => {
    const path = resolve(asked);
    const names = await askDisk(path, (folder) => readdir(folder)).catch(tellOfRefusal(path));
    const entries: FolderEntry[] = [];
    let silentCount = 0;
    // One after the other: a drive that dies meanwhile keeps each question waiting.
    for (const name of names) {
      const status = await look(join(path, name)).catch((error) => {
        silentCount += 1;
        if (silentCount > MOST_SILENT) throw error;
        return null;
      });
      const isFolder = status?.isDirectory() ?? false;
      if (status && !(isFolder && (await isOfWindows(join(path, name)))))
        entries.push({ name, isFolder, changed: status.mtimeMs });
    }
    const trail = [];
    for (let at = path; ; at = dirname(at)) {
      trail.unshift({ name: parse(at).base || at, path: at });
      if (at === dirname(at)) break;
    }
    return { path, trail, entries };
  },

  makeFolder: async ({ folder, name }) => {
    refuseUnfitName(name);
    const path = join(folder, name);
    // One that is there is as good.
    if (await isFolder(path)) return path;
    // The Explorer could neither open nor delete it.
    if (process.platform === "win32" && /[. ]$/.test(name)) throw new Error(UNFIT_NAME);
    await mkdir(path).catch(tellOfRefusal(folder));
    return path;
  },

  places: async () => {
    const places = [{ name: "", path: homedir() }];
    // Linux desktops name the home folder for one that the user has removed.
    for (const path of [...Object.values(await userFolders()), ...drives()])
      if (resolve(path) !== homedir() && (await isFolder(path).catch(() => false)))
        places.push({ name: basename(path) || path, path });
    return places;
  },

  resolveFile: async ({ purpose, folder, name, filters }) => {
    refuseUnfitName(name);
    const typed = name.startsWith("~/") ? join(homedir(), name.slice(2)) : name;
    const plain = isAbsolute(typed) ? resolve(typed) : resolve(folder, typed);
    if (await isFolder(plain)) return { path: plain, exists: true, isFolder: true };
    const place = dirname(plain);
    if (!(await isFolder(place))) return { path: place, exists: false, isFolder: true };
    const extensions = filters.flatMap((filter) => filter.extensions);
    const has = extensions.includes(extname(plain).slice(1).toLowerCase());
    const named = has ? [plain] : extensions.map((extension) => `${plain}.${extension}`);
    // What is there can be opened by any name. Why it is of no use, its reader says best.
    for (const path of purpose === "open" ? [plain, ...named] : [])
      if (await look(path)) return { path, exists: true, isFolder: false };
    const path = named[0] ?? plain;
    return { path, exists: (await look(path)) !== null, isFolder: false };
  },
};

/** All that Windows may have but the floppy disks. */
const drives = (): string[] =>
  process.platform === "win32" ? [..."CDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `${letter}:\\`) : [];
