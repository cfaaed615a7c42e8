import { createHash } from "node:crypto";
import { constants } from "node:fs";
import { open, readFile, stat } from "node:fs/promises";
import { basename, isAbsolute, resolve } from "node:path";
import { ipcChannels } from "@quavrelle/bridge";
import type { Dialogs, FileFilter, ShellWindow } from "@quavrelle/shell/api";
import type { DataFiles } from "../build.ts";
import { atomicWriteFile, withFileLock, writeInTurn } from "../files/atomic-write.ts";
import { exists } from "../files/read.ts";
import { forUser } from "../files/refusals.ts";
import { mainTexts } from "../locale.ts";
import { lastUseOf } from "../stores/recent.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import type { DocumentChannels } from "./channels.ts";

interface FileChannelParts {
  channels: DocumentChannels;
  files: DataFiles;
  dialogs: Dialogs;
  access: ScopedAccess;
  saveDialog: SaveDialog;
  /** Only what the user chose in a dialog may be written. */
  sandboxed: boolean;
}

/** Reading and writing the user's documents. */
export const registerFileChannels = ({
  channels,
  files,
  dialogs,
  access: { rememberBookmark, withScopedAccess },
  saveDialog,
  sandboxed,
}: FileChannelParts): void => {
  const versions = createSeenVersions((path) => lastUseOf(files.recent, path));

  const read = (path: string) =>
    forUser(path, async () => {
      const bytes = await readDocument(path);
      versions.remember(path, bytes);
      return bytes;
    });
  const write = (path: string, bytes: Uint8Array) =>
    forUser(path, async () => {
      await atomicWriteFile(path, bytes);
      versions.remember(path, bytes);
    });

  const mayReplace = async (path: string) => {
    const { changedTitle, replaceDetail, replace, cancel } = mainTexts();
    const answer = await dialogs.message({
      type: "question",
      message: changedTitle.replace("{name}", () => basename(path)),
      detail: replaceDetail,
      buttons: [replace, cancel],
      defaultButton: 1,
      closeButton: 1,
    });
    return answer === 0;
  };

  channels.answer(ipcChannels.dialogOpenFile, async ({ filters }, window) => {
    const chosen = await dialogs.openFile(window, { filters });
    if (!chosen?.path) return null;
    await rememberBookmark(chosen.path, chosen.bookmark);
    return { path: chosen.path, bytes: await read(chosen.path) };
  });

  channels.answer(ipcChannels.dialogSaveFile, async ({ defaultName, filters, bytes }, window) => {
    const chosen = await saveDialog(window, { defaultPath: defaultName, filters });
    if (chosen && bytes) await withFileLock(chosen.path, () => write(chosen.path, bytes));
    return chosen;
  });

  channels.answer(ipcChannels.fileRead, ({ path }) =>
    withScopedAccess([path], async () => {
      const bytes = await read(path);
      dialogs.startNear(path);
      return { bytes };
    }),
  );

  channels.answer(ipcChannels.fileWrite, ({ path, bytes }) =>
    withScopedAccess([path], () =>
      withFileLock(path, async () => {
        if ((await versions.isOther(path)) && !(await mayReplace(path))) return false;
        await write(path, bytes);
        return true;
      }),
    ),
  );

  channels.answer(ipcChannels.fileExport, async ({ path, bytes, filters, failIfExists }, window) => {
    if (sandboxed) {
      const chosen = await saveDialog(window, { defaultPath: basename(path), filters });
      if (!chosen) return null;
      await writeInTurn(chosen.path, bytes);
      return { path: chosen.path, viaDialog: true };
    }
    // An AI client may run on another system than the program, and name its files in that one's way.
    if (!isAbsolute(path)) throw new Error(`Not an absolute path on this computer: ${path}`);
    const target = resolve(path);
    return withFileLock(target, async () => {
      if (failIfExists && (await exists(target))) throw new Error(`File already exists: ${target}`);
      await atomicWriteFile(target, bytes);
      return { path: target, viaDialog: false };
    });
  });
};

/** Asks for a place to save to, attached to the window; null when the user cancels. */
export type SaveDialog = (
  window: ShellWindow,
  options: { defaultPath: string; filters: FileFilter[] },
) => Promise<{ path: string } | null>;

/** The save dialog of every channel; it remembers the leave that sandboxed builds get with a chosen path. */
export const createSaveDialog =
  (dialogs: Dialogs, { rememberBookmark }: ScopedAccess): SaveDialog =>
  async (window, options) => {
    const chosen = await dialogs.saveFile(window.isDestroyed() ? null : window, options);
    if (!chosen?.path) return null;
    await rememberBookmark(chosen.path, chosen.bookmark);
    return { path: chosen.path };
  };

const MB = 1024 * 1024;

/** The longest text that a page can hold: no song was ever saved that is larger, and all others open again. */
const LARGEST_SONG = 512 * MB;

/** Reads a file of the user's whole. Rejects for what is no file at all, such as a device, and for one that no song is as large as. */
const readDocument = async (path: string): Promise<Uint8Array> => {
  const refuse = (text: string) => {
    const size = String(LARGEST_SONG / MB);
    throw new Error(text.replace("{name}", () => basename(path)).replace("{size}", size));
  };
  // Opening a named pipe would otherwise wait for somebody to write into it.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const status = await file.stat();
    if (!status.isFile()) refuse(mainTexts().notAFile);
    if (status.size > LARGEST_SONG) refuse(mainTexts().tooLarge);
    return new Uint8Array(await file.readFile());
  } finally {
    await file.close();
  }
};

/**
 * Remembers the files as the user saw them last, so that nobody else's work is written over unseen. `lastUse` tells
 * when an earlier run opened or saved a file: work that a crash cut off is saved without its file being read again.
 */
const createSeenVersions = (lastUse: (path: string) => Promise<number | null>) => {
  const seen = new Map<string, string>();
  return {
    /** The user has read or written these bytes there. */
    remember: (path: string, bytes: Uint8Array): void => {
      seen.set(path, digestOf(bytes));
    },
    /** Whether there is something else by now. A file that was only touched is the same, and so is one never seen. */
    isOther: async (path: string): Promise<boolean> => {
      const found = await stat(path).catch(() => null);
      if (!found) return false;
      const digest = seen.get(path);
      if (digest) return digestOf(await readFile(path)) !== digest;
      return found.mtimeMs > ((await lastUse(path)) ?? Number.POSITIVE_INFINITY);
    },
  };
};

const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");
