import type { Dialogs, FileFilter, ShellWindow } from "../api.ts";
import { splitDefaultPath, startNear } from "../system/folders.ts";
import type { ChromiumWindow } from "./window.ts";
import type { Windows } from "./windows.ts";

/**
 * All drawn by the window's frame. The browser's own dialog for opening takes a double click for "Cancel" on
 * some desktops, and it has none for saving that would tell the path.
 */
export const createDialogs = (windows: Pick<Windows, "front" | "open">): Dialogs => {
  /** What users are being asked for. */
  const asked = new Set<string>();
  const askFile = async (
    purpose: "open" | "save",
    window: ShellWindow | null,
    defaultPath: string,
    filters: readonly FileFilter[],
  ) => {
    const question = JSON.stringify([purpose, defaultPath, filters]);
    // A key that is held down, or pressed again before the dialog came, means that dialog.
    if (asked.has(question)) return null;
    asked.add(question);
    try {
      const place = await splitDefaultPath(defaultPath);
      const frame = ((window as ChromiumWindow | null) ?? windows.front())?.frame;
      const path = await frame?.ask("file", { purpose, ...place, filters });
      if (!path) return null;
      startNear(path);
      return { path };
    } finally {
      asked.delete(question);
    }
  };
  return {
    openFile: (window, { filters }) => askFile("open", window, "", filters),
    saveFile: (window, { defaultPath, filters }) => askFile("save", window, defaultPath, filters),
    startNear,
    message: async (options) => {
      const front = windows.front();
      const window = front ?? (await windows.open({ width: 460, height: 220 }, { isBare: true }));
      const answer = await window.frame.ask("message", options);
      if (!front) window.destroy();
      return answer ?? options.closeButton;
    },
  };
};
