import { homedir } from "node:os";
import { basename, extname, isAbsolute, join, resolve } from "node:path";
import { type FileWriteRequest, ipcChannels } from "@quavrelle/bridge";
import type { Dialogs, FileFilter, ShellWindow } from "@quavrelle/shell/api";
import { askDisk } from "@quavrelle/shell/disk";
import { mendFile, replaceFile, withFileLock, writeInTurn } from "../files/atomic-write.ts";
import type { SeenDocuments } from "../files/documents.ts";
import { followLinks } from "../files/places.ts";
import { exists } from "../files/read.ts";
import { mainTexts } from "../locale.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import type { DocumentChannels } from "./channels.ts";

interface FileChannelParts {
  channels: DocumentChannels;
  documents: SeenDocuments;
  dialogs: Dialogs;
  access: ScopedAccess;
  saveDialog: SaveDialog;
  /** Only what the user chose in a dialog may be written. */
  sandboxed: boolean;
}

/** Reading and writing the user's documents. */
export const registerFileChannels = ({
  channels,
  documents,
  dialogs,
  access: { rememberBookmark, withScopedAccess },
  saveDialog,
  sandboxed,
}: FileChannelParts): void => {
  const confirm = async (
    path: string,
    question: string,
    detail: string,
    yes: string,
    defaultButton: 0 | 1,
  ) => {
    const answer = await dialogs.message({
      type: "question",
      message: question.replace("{name}", () => basename(path)),
      detail,
      buttons: [yes, mainTexts().cancel],
      defaultButton,
      closeButton: 1,
    });
    return answer === 0;
  };
  const mayReplace = (path: string, isOutdated: boolean) => {
    const { changedTitle, outdatedTitle, replaceDetail, replace } = mainTexts();
    return confirm(path, isOutdated ? outdatedTitle : changedTitle, replaceDetail, replace, 1);
  };
  /** Another place for a file whose own has gone; null when the user wants none. */
  const askNewPlace = async (path: string, window: ShellWindow) => {
    const { lostTitle, lostDetail, saveTitle } = mainTexts();
    if (!(await confirm(path, lostTitle, lostDetail, saveTitle, 0))) return null;
    const extension = extname(path).slice(1);
    // Not where the file was: that may look as ever, with another disk under it.
    const defaultPath = join(homedir(), basename(path));
    const filters = [{ name: extension, extensions: [extension] }];
    const chosen = await saveDialog(window, { defaultPath, filters });
    if (chosen) await documents.choose(chosen.path);
    return chosen?.path ?? null;
  };

  /** What is being written there is read once it stands, and what a failed write has left once it is whole again. */
  const readInTurn = (path: string) =>
    withFileLock(path, async () => {
      await followLinks(path)
        .then(mendFile)
        .catch(() => {});
      return documents.read(path);
    });

  channels.answer(ipcChannels.dialogOpenFile, async ({ filters }, window) => {
    const chosen = await dialogs.openFile(window, { filters });
    if (!chosen?.path) return null;
    await rememberBookmark(chosen.path, chosen.bookmark);
    return { path: chosen.path, bytes: await readInTurn(chosen.path) };
  });

  channels.answer(ipcChannels.dialogSaveFile, async ({ defaultName, filters, bytes }, window) => {
    const chosen = await saveDialog(window, { defaultPath: defaultName, filters });
    if (chosen) await documents.choose(chosen.path);
    if (chosen && bytes) await withFileLock(chosen.path, () => documents.write(chosen.path, bytes));
    return chosen;
  });

  channels.answer(ipcChannels.fileRead, ({ path, isOptional }) =>
    withScopedAccess([path], async () => {
      if (isOptional) return { bytes: await askDisk(path, documents.read) };
      const bytes = await readInTurn(path);
      dialogs.startNear(path);
      return { bytes };
    }),
  );

  /** Writes that can be cancelled, by the names that the page gives them. The request may still be on its way. */
  const jobs = new Map<string, AbortController>();
  const jobOf = (name: string) => {
    const job = jobs.get(name) ?? new AbortController();
    jobs.set(name, job);
    return job;
  };
  channels.listen(ipcChannels.fileCancelWrite, (name) => jobOf(name).abort());

  const writeWhereItBelongs = async (
    { path: asked, bytes, isOutdated = false }: FileWriteRequest,
    window: ShellWindow,
    signal?: AbortSignal,
  ) => {
    const isLost = await withScopedAccess([asked], () => documents.hasLostPlace(asked));
    const path = isLost ? await askNewPlace(asked, window) : asked;
    if (path === null) return null;
    return withScopedAccess([path], () =>
      withFileLock(path, async () => {
        // Where another program touches the file all the time, only a close look tells that it is the same.
        for (let tries = 0; ; tries++) {
          const { found, isOther } = await documents.look(path, isOutdated || tries >= 3);
          const isChanged = (isOutdated && found !== null) || isOther;
          if (isChanged && !isLost && !(await mayReplace(path, isOutdated))) return null;
          if (await documents.write(path, bytes, { signal, over: found })) return { path };
        }
      }),
    );
  };
  channels.answer(ipcChannels.fileWrite, async (request, window) => {
    const { job } = request;
    if (!job) return writeWhereItBelongs(request, window);
    const { signal } = jobOf(job);
    try {
      return await writeWhereItBelongs(request, window, signal);
    } catch (error) {
      if (signal.aborted) return null;
      throw error;
    } finally {
      jobs.delete(job);
    }
  });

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
      // The user has agreed to this very place.
      await replaceFile(target, bytes);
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
