import { ipcChannels, type NativeEditCommand } from "@quavrelle/bridge";
import type { Clipboard } from "@quavrelle/shell/api";
import type { DocumentChannels } from "./page-channels.ts";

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
