import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Off, WindowOptions } from "../api.ts";
import type { Browser } from "./browser.ts";
import type { Session } from "./cdp.ts";
import { type Answerer, ORIGIN } from "./origin.ts";
import { ChromiumWindow, type WindowSurroundings } from "./window.ts";

const contentTypes: Record<string, string> = {
  html: "text/html; charset=utf-8",
  js: "text/javascript; charset=utf-8",
  css: "text/css; charset=utf-8",
  svg: "image/svg+xml",
};

/** The open windows, and the pages of their frames. */
export const createWindows = (
  frameDirectory: string,
  browser: () => Promise<Browser>,
  surroundings: Omit<WindowSurroundings, "browser">,
) => {
  const byTarget = new Map<string, ChromiumWindow>();
  /** Windows on their way, by the path of their first page. */
  const awaited = new Map<string, (targetId: string) => Promise<void>>();
  let nextId = 1;

  const frameFile = async (name: string) => ({
    status: 200,
    type: contentTypes[name.split(".").pop()!] ?? "application/octet-stream",
    body: await readFile(join(frameDirectory, name)),
  });

  /**
   * A new window's page waits until the window is prepared. The frame finds its state in its page and the document's
   * address too, and so needs no answer before that loads.
   */
  const framePage = async (path: string, targetId: string) => {
    const prepare = awaited.get(path);
    awaited.delete(path);
    await prepare?.(targetId);
    const { body, ...page } = await frameFile("index.html");
    const state = byTarget.get(targetId)?.frameState();
    const html = body
      .toString()
      .replace(/(?<=id="state">)/, () => JSON.stringify(state).replaceAll("<", "\\u003c"))
      .replace(/(?<=id="document".* src=")about:blank/, (none) => state?.url?.replaceAll('"', "%22") ?? none);
    return { ...page, body: html };
  };

  const answer: Answerer = (path, frameId) => {
    const [, file] = /^\/__shell\/frame\/([\w-]+\.\w+)$/.exec(path) ?? [];
    if (file) return frameFile(file);
    return path.startsWith("/__shell/window/") ? framePage(path, frameId) : null;
  };

  const all = () => [...byTarget.values()].filter((window) => !window.isBare);

  return {
    answer,
    /** Without those that only carry a message. */
    all,
    /** Where a dialog belongs. */
    front: (): ChromiumWindow | undefined => all().find((window) => window.isFocused()) ?? all()[0],
    /** The browser has closed the window of this page. */
    ended: (targetId: string) => {
      const window = byTarget.get(targetId);
      byTarget.delete(targetId);
      window?.ended();
    },
    endAll: () => {
      for (const window of byTarget.values()) window.ended();
      byTarget.clear();
    },
    /** A bare window has neither menu bar nor document. */
    open: async (options: WindowOptions, { isBare = false } = {}): Promise<ChromiumWindow> => {
      const running = await browser();
      const id = nextId++;
      const path = `/__shell/window/${id}`;
      const watch = watchOpening(running.session, ORIGIN + path);
      const opening = new Promise<ChromiumWindow>((resolve, reject) => {
        awaited.set(path, async (targetId) => {
          const opened = new ChromiumWindow(id, targetId, options, isBare, {
            ...surroundings,
            browser: running,
          });
          byTarget.set(targetId, opened);
          await opened.prepare().then(() => resolve(opened), reject);
        });
        running.openWindow(ORIGIN + path);
      });
      return Promise.race([opening, watch.closed]).finally(watch.end);
    },
  };
};

/** Hears when the user closes the window that is to show this address before its page has been prepared. */
const watchOpening = (session: Session, url: string) => {
  const offs: Off[] = [];
  const closed = new Promise<never>((_, reject) => {
    let opening = "";
    offs.push(
      session.on("Target.targetCreated", ({ targetInfo }) => {
        if (targetInfo.url === url) opening = targetInfo.targetId;
      }),
      session.on("Target.targetDestroyed", ({ targetId }) => {
        if (targetId === opening) reject(new Error("The window was closed while it opened."));
      }),
    );
  });
  return {
    closed,
    end: () => {
      for (const off of offs) off();
    },
  };
};

export type Windows = ReturnType<typeof createWindows>;
