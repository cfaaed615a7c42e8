import { mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, extname, isAbsolute, join, parse, resolve } from "node:path";
import type { FrameAnswers } from "../frame/contract.ts";

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

/** The nearest folder on the way up that is there. */
const existingFolder = async (path: string): Promise<string> => {
  for (let folder = path; ; folder = dirname(folder)) {
    const isFolder = await stat(folder).then(
      (found) => found.isDirectory(),
      () => false,
    );
    if (isFolder || folder === dirname(folder)) return folder;
  }
};

/** Where the last file went. */
let lastFolder = join(homedir(), "Documents");

/** Where a file dialog starts: a bare name goes where the last file went. */
export const splitDefaultPath = async (path: string): Promise<{ folder: string; name: string }> => ({
  folder: await existingFolder(isAbsolute(path) ? dirname(path) : lastFolder),
  name: basename(path),
});

/** What the file dialogs want to know of the disk. */
export const folderAnswers: FrameAnswers = {
  listFolder: async (asked) => {
    const path = resolve(asked);
    const found = await readdir(path, { withFileTypes: true });
    const entries = await Promise.all(
      found
        .filter(({ name }) => !name.startsWith("."))
        .map(async ({ name }) => {
          const status = await stat(join(path, name)).catch(() => null);
          return status && { name, isFolder: status.isDirectory(), changed: status.mtimeMs };
        }),
    );
    const trail = [];
    for (let at = path; ; at = dirname(at)) {
      trail.unshift({ name: parse(at).base || at, path: at });
      if (at === dirname(at)) break;
    }
    return { path, trail, entries: entries.filter((entry) => entry !== null) };
  },

  makeFolder: async ({ folder, name }) => {
    const path = join(folder, name);
    await mkdir(path);
    return path;
  },

  places: async () => {
    const names = ["Desktop", "Documents", "Music", "Downloads"];
    const paths = names.map((name) => ({ name, path: join(homedir(), name) }));
    const there = await Promise.all(paths.map(({ path }) => exists(path)));
    return [{ name: "", path: homedir() }, ...paths.filter((_, i) => there[i])];
  },

  resolveFile: async ({ folder, name, filters }) => {
    const typed = name.startsWith("~/") ? join(homedir(), name.slice(2)) : name.trim();
    const plain = isAbsolute(typed) ? resolve(typed) : resolve(folder, typed);
    const isFolder = await stat(plain).then(
      (found) => found.isDirectory(),
      () => false,
    );
    if (isFolder) return { path: plain, exists: true, isFolder };
    const extensions = filters.flatMap((filter) => filter.extensions);
    const has = extensions.includes(extname(plain).slice(1).toLowerCase());
    const path = has || !extensions[0] ? plain : `${plain}.${extensions[0]}`;
    lastFolder = dirname(path);
    return { path, exists: await exists(path), isFolder: false };
  },
};
