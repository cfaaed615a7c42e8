import { ipcChannels, type MenuActionId } from "@quavrelle/bridge";
import type { ShellWindow } from "@quavrelle/shell/api";
import { push } from "../channels/push.ts";

/** Something for the document window that its page may not be ready for yet. */
type DeliveryItem = { kind: "menu"; id: MenuActionId } | { kind: "openPath"; path: string };

/**
 * The document windows, and what is on its way to them. Menu actions and open requests wait in order until
 * a page says that it is ready; where there is no window, one is made.
 */
export const createDelivery = () => {
  const windows = new Set<ShellWindow>();
  const ready = new Set<ShellWindow>();
  const everOpened = new WeakSet<ShellWindow>();
  let pending: DeliveryItem[] = [];
  let createMainWindow: (() => Promise<unknown>) | null = null;
  let creation: Promise<void> | null = null;

  const alive = (set: Set<ShellWindow>) => [...set].filter((window) => !window.isDestroyed());
  const liveMainWindows = () => alive(windows);
  const readyDeliveryWindow = () => pickDeliveryWindow(alive(ready));

  const ensureMainWindow = () => {
    if (!createMainWindow || windows.size || creation) return;
    creation = createMainWindow()
      .then(() => {})
      .catch((error) => console.error("[window] failed to create the main window:", error))
      .finally(() => {
        creation = null;
      });
  };

  const dispatch = (item: DeliveryItem) => {
    const target = readyDeliveryWindow();
    if (target) return deliver(target, item);
    pending.push(item);
    ensureMainWindow();
  };

  return {
    liveMainWindows,
    /** The window that actions and tool calls go to, or null while no page is ready. */
    readyDeliveryWindow,
    ensureMainWindow,
    requestOpenPath: (path: string) => dispatch({ kind: "openPath", path }),
    dispatchMenuAction: (id: MenuActionId) => dispatch({ kind: "menu", id }),
    /** True also after the window has closed: its page's last words may still be on their way. */
    isMainWindow: (window: ShellWindow) => everOpened.has(window),

    /** Before this, nothing makes a window. */
    setMainWindowFactory(factory: () => Promise<unknown>) {
      createMainWindow = factory;
    },

    registerMainWindow(window: ShellWindow) {
      windows.add(window);
      everOpened.add(window);
      window.on("page-gone", () => void ready.delete(window));
      window.on("closed", () => {
        windows.delete(window);
        ready.delete(window);
      });
    },

    /** The window's page has subscribed: everything that waited goes to it. */
    markReady(window: ShellWindow) {
      if (!windows.has(window)) return;
      ready.add(window);
      const items = pending;
      pending = [];
      for (const item of items) deliver(window, item);
    },

    focusMainWindow() {
      pickDeliveryWindow(liveMainWindows())?.focus();
    },
  };
};

export type Delivery = ReturnType<typeof createDelivery>;

const pickDeliveryWindow = (candidates: ShellWindow[]): ShellWindow | null =>
  candidates.find((window) => window.isFocused()) ?? candidates[0] ?? null;

const deliver = (window: ShellWindow, item: DeliveryItem) => {
  if (window.isDestroyed()) return;
  if (item.kind === "menu") push(window, ipcChannels.menuAction, item.id);
  else push(window, ipcChannels.fileOpenPath, item.path);
};
