import {
  ipcChannels,
  type NativeEditCommand,
  type NoticeChannel,
  type PushChannel,
  type RequestChannel,
} from "@quavrelle/bridge";
import type { Clipboard, PageChannels, ShellWindow } from "@quavrelle/shell/api";
import type { DataFiles } from "../build.ts";
import type { SeenDocuments } from "../files/documents.ts";
import { forUser } from "../files/refusals.ts";
import { clearAutosave, listAutosaves, readAutosave, writeAutosave } from "../stores/autosave.ts";
import { addRecentFile, listRecentFiles } from "../stores/recent.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import { settingsForPage, writePageSetting } from "../stores/settings.ts";

/** The main process's end of the channel table. */
export interface DocumentChannels {
  /** Answers a request; what the handler throws reaches the page as its message. */
  answer<Payload, Result>(
    channel: RequestChannel<Payload, Result>,
    handler: (payload: Payload, from: ShellWindow) => Result | Promise<Result>,
  ): void;
  listen<Payload>(
    channel: NoticeChannel<Payload>,
    listener: (payload: Payload, from: ShellWindow) => void,
  ): void;
}

/** Hears document windows only: whatever else can speak on the shell's channels gets no answer. */
export const createDocumentChannels = (
  channels: PageChannels,
  isDocumentWindow: (window: ShellWindow) => boolean,
): DocumentChannels => ({
  answer: (channel, handler) =>
    channels.handle(channel, (from, payload) => {
      if (!isDocumentWindow(from)) throw new Error("Not a document window");
      return handler(payload as Parameters<typeof handler>[0], from);
    }),
  listen: (channel, listener) =>
    channels.on(channel, (from, payload) => {
      if (isDocumentWindow(from)) listener(payload as Parameters<typeof listener>[0], from);
    }),
});

/** Tells one window. */
export const push = <Payload>(window: ShellWindow, channel: PushChannel<Payload>, payload: Payload): void =>
  window.send(channel, payload);

const editCommands: readonly NativeEditCommand[] = ["undo", "redo", "cut", "copy", "paste"];

/** The clipboard, and the platform's own editing of text fields. */
export const registerEditChannels = ({ answer, listen }: DocumentChannels, clipboard: Clipboard): void => {
  answer(ipcChannels.clipboardWriteText, async (text) => {
    if (typeof text === "string") await clipboard.writeText(text);
  });
  answer(ipcChannels.clipboardReadText, () => clipboard.readText());
  listen(ipcChannels.editNative, (command, window) => {
    if (editCommands.includes(command)) window.editCommand(command);
  });
};

/** Autosaves, the recent list and the settings. */
export const registerStoreChannels = (
  { answer }: DocumentChannels,
  files: DataFiles,
  access: ScopedAccess,
  documents: SeenDocuments,
): void => {
  // Users know the program's folder, and not what lies in it.
  answer(ipcChannels.autosaveWrite, ({ key, bytes }) =>
    forUser(files.directory, () => writeAutosave(files.autosaves, key, bytes)),
  );
  answer(ipcChannels.autosaveList, () => listAutosaves(files.autosaves));
  answer(ipcChannels.autosaveRead, (key) => readAutosave(files.autosaves, key));
  answer(ipcChannels.autosaveClear, (key) => clearAutosave(files.autosaves, key));

  answer(ipcChannels.recentList, () => listRecentFiles(files.recent, access));
  answer(ipcChannels.recentAdd, async (entry) => {
    // The page says so of what it shows.
    await addRecentFile(files.recent, { ...entry, digest: documents.show(entry.path) }, new Date());
    return listRecentFiles(files.recent, access);
  });

  answer(ipcChannels.settingsGetAll, () => settingsForPage(files.settings));
  answer(ipcChannels.settingsSet, ({ key, value }) => writePageSetting(files.settings, key, value));
};
