import { homedir } from "node:os";
import { join } from "node:path";
import { ipcChannels, type MenuActionId } from "@quavrelle/bridge";
import { bridgeScript } from "@quavrelle/bridge/page-script";
import type { Opener, Shell, ShellApp, ShellWindow, WindowOptions } from "@quavrelle/shell/api";
import { type DocumentChannels, push } from "../channels/channels.ts";
import { forwardRendererConsole } from "../log.ts";
import { minimumSize, parseWindowSizeOverride, trackWindowState, type WindowBounds } from "./bounds.ts";

interface DocumentWindowParts {
  shell: Shell;
  delivery: Delivery;
  /** Asks the page before a window with unsaved changes closes. */
  guardClose: (window: ShellWindow) => void;
  /** The maker's web site, with the manual that dialogs open. */
  site: string | null;
  /** Where the window's place is kept; null keeps it nowhere. */
  boundsFile: string | null;
}

/** Opens a document window and loads its page. */
export const createDocumentWindow = async (
  { shell, delivery, guardClose, site, boundsFile }: DocumentWindowParts,
  { x, y, width, height, isMaximized }: WindowBounds,
): Promise<ShellWindow> => {
  const recordingSize = parseWindowSizeOverride(process.env.QUAVRELLE_WINDOW_SIZE);
  const window = await shell.createWindow({
    ...chromeFor(shell),
    bridgeScript,
    pageArguments: [
      `--quavrelle-os=${osNames[shell.app.platform]}`,
      `--quavrelle-home=${homedir()}`,
      ...(site ? [`--quavrelle-site=${site}`] : []),
    ],
    width,
    height,
    ...(x !== undefined && y !== undefined && { x, y }),
    minWidth: minimumSize.width,
    minHeight: minimumSize.height,
    maximised: isMaximized && !recordingSize,
  });
  delivery.registerMainWindow(window);
  forwardRendererConsole(window, shell.log);
  guardClose(window);
  if (boundsFile) trackWindowState(window, boundsFile);
  guardLinks(window, shell.opener);
  if (recordingSize) {
    const area = await window.centreContent(recordingSize.width, recordingSize.height);
    const rect = [area.x, area.y, area.width, area.height].join(",");
    console.log(`[window] recording rect: screencapture -v -k -x -R ${rect} take.mov`);
  }
  await window.load("app://bundle/index.html");
  return window;
};

const osNames = { darwin: "mac", win32: "win", linux: "linux" } as const;

/** What differs between the platforms. */
const chromeFor = ({ app }: Shell): Partial<WindowOptions> => ({
  ...(app.platform === "darwin" && { backgroundColor: { dark: "#161618", light: "#ececee" } }),
  ...(app.platform === "linux" && { icon: join(app.resourcesDirectory, "icon.png") }),
});

/** Keeps the window's page where it is, and sends its links to the user's browser. */
export const guardLinks = (window: ShellWindow, opener: Opener): void => {
  window.on("navigate", (event, url) => {
    if (isAllowedNavigation(url)) return;
    event.preventDefault();
    console.warn(`[main] blocked a navigation to a disallowed origin: ${url}`);
  });
  window.on("new-window-request", (url) => {
    if (!isSafeExternalUrl(url)) return console.warn(`[main] ignored an unsafe external link: ${url}`);
    opener.url(url).catch((error) => console.error("[main] could not open the external link:", error));
  });
};

/** Pages stay among the program's own. */
const isAllowedNavigation = (url: string): boolean => schemeOf(url) === "app:";

const isSafeExternalUrl = (url: string): boolean => ["http:", "https:"].includes(schemeOf(url) ?? "");

const schemeOf = (url: string) => (URL.canParse(url) ? new URL(url).protocol : null);

/**
 * Keeps a window with unsaved changes, or one that exports a file, open until its page has asked the user. A quit that the user
 * cancels there ends with `quitCancelled`, and everything runs on.
 */
export const createCloseGuard = (app: ShellApp, channels: DocumentChannels, quitCancelled: () => void) => {
  /** Those with unsaved changes, or in the middle of an export. */
  const asked = new WeakSet<ShellWindow>();
  const approved = new WeakSet<ShellWindow>();
  let quitting = false;

  app.on("before-quit", () => {
    quitting = true;
  });

  channels.answer(ipcChannels.appSetDirty, ({ dirty: isDirty, isBusy, title }, window) => {
    if (isDirty || isBusy) asked.add(window);
    else asked.delete(window);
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
      if (approved.has(window) || !asked.has(window)) return;
      push(window, ipcChannels.windowCloseRequest, undefined);
      event.preventDefault();
    });
};

/** Something for the document window that its page may not be ready for yet. */
type DeliveryItem =
  { kind: "menu"; id: MenuActionId } | { kind: "openPath"; path: string } | { kind: "call"; act: () => void };

export type Delivery = ReturnType<typeof createDelivery>;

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
    /** Acts as soon as there is a window with its page. */
    whenReady: (act: () => void) => dispatch({ kind: "call", act }),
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

    /** Makes one when there is none. */
    focusMainWindow() {
      const window = pickDeliveryWindow(liveMainWindows());
      if (window) window.focus();
      else ensureMainWindow();
    },
  };
};

const pickDeliveryWindow = (candidates: ShellWindow[]): ShellWindow | null =>
  candidates.find((window) => window.isFocused()) ?? candidates[0] ?? null;

const deliver = (window: ShellWindow, item: DeliveryItem) => {
  if (window.isDestroyed()) return;
  if (item.kind === "call") item.act();
  else if (item.kind === "menu") push(window, ipcChannels.menuAction, item.id);
  else push(window, ipcChannels.fileOpenPath, item.path);
};

const extensions = [".quavrelle", ".gp", ".gp3", ".gp4", ".gp5", ".gpx"];

const isSong = (path: string) => extensions.some((extension) => path.toLowerCase().endsWith(extension));

const filesIn = (args: readonly string[]) => [
  ...new Set(args.filter((argument) => !argument.startsWith("-"))),
];

/** The documents among command-line arguments, in order, each once. */
export const openablePathsFromArgv = (args: readonly string[]): string[] => filesIn(args).filter(isSong);

/** The other files among them. */
export const strangersFromArgv = (args: readonly string[]): string[] =>
  filesIn(args).filter((path) => !isSong(path));
