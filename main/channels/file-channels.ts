import { basename, isAbsolute, resolve } from "node:path";
import { ipcChannels } from "@quavrelle/bridge";
import type { Dialogs, FileFilter, ShellWindow } from "@quavrelle/shell/api";
import type { DataFiles } from "../data-files.ts";
import { atomicWriteFile, writeInTurn } from "../files/atomic-write.ts";
import { exists } from "../files/exists.ts";
import { withFileLock } from "../files/file-lock.ts";
import { readDocument } from "../files/read-document.ts";
import { createSeenVersions } from "../files/seen-versions.ts";
import { mainTexts } from "../locale.ts";
import { lastUseOf } from "../stores/recent.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import type { DocumentChannels } from "./page-channels.ts";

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

  const read = async (path: string) => {
    const bytes = await readDocument(path);
    versions.remember(path, bytes);
    return bytes;
  };
  const write = async (path: string, bytes: Uint8Array) => {
    await atomicWriteFile(path, bytes);
    versions.remember(path, bytes);
  };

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
    if (chosen) await withFileLock(chosen.path, () => write(chosen.path, bytes));
    return chosen;
  });

  channels.answer(ipcChannels.fileRead, ({ path }) =>
    withScopedAccess([path], async () => ({ bytes: await read(path) })),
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
