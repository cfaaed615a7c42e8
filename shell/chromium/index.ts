import { readFile } from "node:fs/promises";
import { join } from "node:path";
import {
  type AppEvents,
  type Dialogs,
  type PageChannels,
  type Shell,
  type ShellOptions,
  type ShellWindow,
  shellTexts,
  type WindowOptions,
} from "../api.ts";
import type { FrameState, MessageQuestion } from "../frame/contract.ts";
import { folderAnswers, splitDefaultPath } from "../system/folders.ts";
import { createLog } from "../system/log.ts";
import { opener } from "../system/opener.ts";
import { createApp, type PageServer } from "./app.ts";
import { type Browser, launchBrowser } from "./browser.ts";
import { createClipboard } from "./clipboard.ts";
import { Emitter } from "./emitter.ts";
import { createHiddenBrowser } from "./hidden-browser.ts";
import { openHiddenPage } from "./hidden-page.ts";
import { buildMenu } from "./menu.ts";
import { type Answerer, ORIGIN } from "./origin.ts";
import { OutgoingBytes } from "./page-end.ts";
import { applyPermissions } from "./permissions.ts";
import { ChromiumWindow } from "./window.ts";

/** How long listeners may still work when the browser has ended by itself. */
const LAST_WORDS_MS = 500;

const contentTypes: Record<string, string> = {
  html: "text/html; charset=utf-8",
  js: "text/javascript; charset=utf-8",
  css: "text/css; charset=utf-8",
  svg: "image/svg+xml",
};

/** A desktop shell on the installed Chromium, Chrome or Edge. */
export const createShell = (options: ShellOptions): Shell => {
  const events = new Emitter<AppEvents>();
  const log = createLog();
  const outgoing = new OutgoingBytes();
  const windows = new Set<ChromiumWindow>();
  const requestHandlers = new Map<string, Parameters<PageChannels["handle"]>[1]>();
  const noticeListeners = new Map<string, Parameters<PageChannels["on"]>[1]>();
  let texts = shellTexts;
  let isQuitting = false;
  let isEnding = false;
  let decidePermission: Parameters<Shell["setPermissions"]>[0] = () => false;
  let servePage: PageServer = async () => ({ status: 404, type: "text/plain", body: "Not Found" });

  // Pages and files

  /** Windows that were asked for, by the path of their first page. */
  const awaited = new Map<string, (targetId: string) => Promise<void>>();

  const frameFile = async (name: string) => ({
    status: 200,
    type: contentTypes[name.split(".").pop()!] ?? "application/octet-stream",
    body: await readFile(join(options.frameDirectory, name)),
  });

  const frameAnswerer: Answerer = (path, frameId) => {
    const [, file] = /^\/__shell\/frame\/([\w-]+\.\w+)$/.exec(path) ?? [];
    if (file) return frameFile(file);
    if (!path.startsWith("/__shell/window/")) return null;
    const prepare = awaited.get(path);
    awaited.delete(path);
    return (prepare?.(frameId) ?? Promise.resolve()).then(() => frameFile("index.html"));
  };
  const hostAnswerer: Answerer = (path) => servePage(`app://bundle${path}`);

  // The browser

  const launch = (hidden: boolean) =>
    launchBrowser({
      profile: join(app.dataDirectory(), hidden ? "browser-hidden" : "browser"),
      hidden,
      windowClass: options.name,
      flags: hidden || options.packaged ? [] : (process.env.QUAVRELLE_BROWSER_FLAGS?.split(" ") ?? []),
      answerers: hidden ? [hostAnswerer] : [outgoing.answer, frameAnswerer, hostAnswerer],
    });
  const hiddenBrowser = createHiddenBrowser(() => launch(true));

  const startBrowser = async () => {
    const browser = await launch(false);
    const { session } = browser;
    session.on("Target.targetCreated", ({ targetInfo }) => {
      // Whatever slipped past the guards of the pages.
      if (targetInfo.type === "page" && targetInfo.openerId)
        session.send("Target.closeTarget", { targetId: targetInfo.targetId }).catch(() => {});
    });
    session.on("Target.targetDestroyed", ({ targetId }) => {
      for (const window of windows) if (window.targetId === targetId) window.ended();
    });
    await Promise.all([
      session.send("Target.setDiscoverTargets", { discover: true }),
      applyPermissions(session, decidePermission),
    ]);
    browser.ended.then(() => {
      if (isEnding) return;
      isEnding = true;
      log.error("[shell] the browser has ended unexpectedly");
      console.error("[shell] the browser has ended unexpectedly");
      for (const window of windows) window.ended();
      setTimeout(() => process.exit(1), LAST_WORDS_MS);
    });
    return browser;
  };
  let starting: Promise<Browser> | null = null;
  const browser = () => {
    starting ??= startBrowser();
    return starting;
  };

  const end = async () => {
    if (isEnding) return;
    isEnding = true;
    await Promise.all([hiddenBrowser.close(), starting?.then((running) => running.close())]).catch(() => {});
    process.exit(0);
  };

  const quit = () => {
    events.emit("before-quit");
    isQuitting = true;
    for (const window of windows) {
      if (window.close()) continue;
      isQuitting = false;
      return;
    }
    if (windows.size === 0) finishQuit();
  };

  const finishQuit = () => {
    isQuitting = false;
    if (!isEnding && !events.prevented("will-quit")) end();
  };

  const app = createApp(options, events, {
    start: async () => {
      await browser();
    },
    quit,
    servePages: (handler) => {
      servePage = handler;
    },
  });

  // Menu and windows

  let menu = buildMenu([], quit);
  const frameState = (): Pick<FrameState, "menu" | "texts" | "title"> => ({
    menu: menu.items,
    texts,
    title: options.name,
  });

  let nextWindow = 1;
  const openWindow = async (windowOptions: WindowOptions, isBare: boolean): Promise<ChromiumWindow> => {
    const running = await browser();
    const id = nextWindow++;
    const path = `/__shell/window/${id}`;
    const window = await new Promise<ChromiumWindow>((resolve, reject) => {
      awaited.set(path, async (targetId) => {
        const opened = new ChromiumWindow(
          id,
          targetId,
          { ...windowOptions, isBare },
          {
            browser: running,
            outgoing,
            channels: {
              request: (from, channel, payload) => {
                const handler = requestHandlers.get(channel);
                if (!handler) throw new Error(`Nobody answers "${channel}".`);
                return handler(from, payload);
              },
              notice: (from, channel, payload) => noticeListeners.get(channel)?.(from, payload),
            },
            frameState,
            clickMenuItem: (item) => menu.clicks.get(item)?.(),
            answerFrame: folderAnswers,
          },
        );
        await opened.prepare().then(() => resolve(opened), reject);
      });
      running.openWindow(ORIGIN + path);
    });
    await window.started;
    return window;
  };

  const createWindow = async (windowOptions: WindowOptions): Promise<ShellWindow> => {
    const window = await openWindow(windowOptions, false);
    windows.add(window);
    window.on("closed", () => {
      windows.delete(window);
      if (windows.size > 0 || isEnding) return;
      if (isQuitting) finishQuit();
      else events.emit("all-windows-closed");
    });
    return window;
  };

  // Dialogs

  const frontWindow = () => [...windows].find((window) => window.isFocused()) ?? [...windows][0];
  const ownWindow = (window: ShellWindow | null) => (window as ChromiumWindow | null) ?? frontWindow();

  const dialogs: Dialogs = {
    openFile: async (window, { filters }) => {
      const path = await ownWindow(window)?.chooseFile(filters.flatMap(({ extensions }) => extensions));
      return path ? { path } : null;
    },
    saveFile: async (window, { defaultPath, filters }) => {
      const place = await splitDefaultPath(defaultPath);
      const path = await ownWindow(window)?.ask("save", { ...place, filters });
      return path ? { path } : null;
    },
    message: async ({ detail = "", ...rest }) => {
      const question: MessageQuestion = { ...rest, detail };
      const front = frontWindow();
      if (front) return (await front.ask("message", question)) ?? rest.closeButton;
      const window = await openWindow({ width: 460, height: 220 }, true);
      const answer = await window.ask("message", question);
      window.destroy();
      return answer ?? rest.closeButton;
    },
  };

  return {
    app,
    log,
    dialogs,
    opener,
    clipboard: createClipboard(browser),
    channels: {
      handle: (channel, handler) => requestHandlers.set(channel, handler),
      on: (channel, listener) => noticeListeners.set(channel, listener),
    },
    createWindow,
    createHiddenPage: async (url) => {
      const { browser: hidden, release } = await hiddenBrowser.use();
      return openHiddenPage(hidden, url, release);
    },
    setMenu: (items) => {
      menu = buildMenu(items, quit);
      for (const window of windows) window.tell("menu", menu.items);
    },
    setTexts: (changed) => {
      texts = { ...shellTexts, ...changed };
      for (const window of windows) window.tell("texts", texts);
    },
    setPermissions: async (decide) => {
      decidePermission = decide;
      if (starting) await applyPermissions((await starting).session, decide);
    },
    workAreas: async () => {
      const { screenInfos } = await (await browser()).session.send("Emulation.getScreenInfos");
      return screenInfos.map(({ availLeft: x, availTop: y, availWidth: width, availHeight: height }) => ({
        ...{ x, y, width, height },
      }));
    },
  };
};
