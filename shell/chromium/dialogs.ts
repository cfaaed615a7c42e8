import type { Dialogs, ShellWindow } from "../api.ts";
import { splitDefaultPath } from "../system/folders.ts";
import type { ChromiumWindow } from "./window.ts";
import type { Windows } from "./windows.ts";

/** Files are opened by the system's own dialog; the others are drawn by the window's frame. */
export const createDialogs = (windows: Windows): Dialogs => {
  const own = (window: ShellWindow | null) => (window as ChromiumWindow | null) ?? windows.front();
  return {
    openFile: async (window, { filters }) => {
      const path = await own(window)?.chooseFile(filters.flatMap(({ extensions }) => extensions));
      return path ? { path } : null;
    },
    saveFile: async (window, { defaultPath, filters }) => {
      const place = await splitDefaultPath(defaultPath);
      const path = await own(window)?.frame.ask("save", { ...place, filters });
      return path ? { path } : null;
    },
    message: async ({ detail = "", ...rest }) => {
      const front = windows.front();
      const window = front ?? (await windows.open({ width: 460, height: 220 }, { isBare: true }));
      const answer = await window.frame.ask("message", { ...rest, detail });
      if (!front) window.destroy();
      return answer ?? rest.closeButton;
    },
  };
};
