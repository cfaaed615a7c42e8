import { ipcChannels } from "@quavrelle/bridge";
import type { ShellApp, ShellWindow } from "@quavrelle/shell/api";
import type { DocumentChannels } from "../channels/page-channels.ts";
import { push } from "../channels/push.ts";

/**
 * Keeps a window with unsaved changes open until its page has asked the user. A quit that the user
 * cancels there ends with `quitCancelled`, and everything runs on.
 */
export const createCloseGuard = (app: ShellApp, channels: DocumentChannels, quitCancelled: () => void) => {
  const dirty = new WeakSet<ShellWindow>();
  const approved = new WeakSet<ShellWindow>();
  let quitting = false;

  app.on("before-quit", () => {
    quitting = true;
  });

  channels.answer(ipcChannels.appSetDirty, ({ dirty: isDirty, title }, window) => {
    if (isDirty) dirty.add(window);
    else dirty.delete(window);
    window.setDocumentEdited(isDirty);
    window.setTitle(isDirty ? `● ${title}` : title);
  });

  channels.listen(ipcChannels.windowCloseConfirm, (_, window) => {
    approved.add(window);
    window.close();
    if (quitting) app.quit();
  });

  channels.listen(ipcChannels.windowCloseCancel, () => {
    quitting = false;
    quitCancelled();
  });

  /** Attaches the guard to a document window. */
  return (window: ShellWindow) =>
    window.on("close", (event) => {
      if (approved.has(window) || !dirty.has(window)) return;
      push(window, ipcChannels.windowCloseRequest, undefined);
      event.preventDefault();
    });
};
