/*
 * Plays the desktop in tests: windows, events and channels live in plain objects, and the dialogs
 * are spies. Code under test registers its handlers and listeners through shell; the test then
 * acts as the page with request and notice, or as the desktop with emit. Each window has an event
 * registry of its own, apart from the app's, and the last one to close makes the app emit
 * all-windows-closed. What the code sets, such as the menu or the page handler, lands in state.
 */
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type {
  AppEvents,
  HiddenPage,
  MenuTemplate,
  PageChannels,
  PageResponse,
  PdfOptions,
  Shell,
  ShellApp,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from "@quavrelle/shell/api";
import { onTestFinished, vi } from "vitest";

/**
 * With never[] as parameters, listeners of any signature fit.
 */
type Listener = (...args: never[]) => void;

/** Listeners by event name. */
const createEvents = <Events extends Record<keyof Events, Listener>>() => {
  const listeners = new Map<keyof Events, Set<Listener>>();
  return {
    on<E extends keyof Events>(event: E, listener: Events[E]) {
      const set = listeners.get(event) ?? new Set();
      listeners.set(event, set.add(listener));
      return () => void set.delete(listener);
    },
    emit<E extends keyof Events>(event: E, ...args: Parameters<Events[E]>) {
      // Runs over a copy, so a listener that adds or removes others doesn't change the round under
      // way.
      for (const listener of [...(listeners.get(event) ?? [])]) listener(...args);
    },
  };
};

const preventable = () => {
  const event = {
    prevented: false,
    // Writes to event and not to this, so it works even when a listener takes the method off the
    // object.
    preventDefault() {
      event.prevented = true;
    },
  };
  return event;
};

/** A window that remembers what it was told. */
export class FakeWindow implements ShellWindow {
  readonly id: number;
  readonly options: WindowOptions;
  readonly events = createEvents<WindowEvents>();
  /**
   * Fields are set in order, so events must stand above this line.
   */
  readonly on = this.events.on;
  readonly sent: [channel: string, payload: unknown][] = [];
  destroyed = false;
  focused = false;
  title = "";
  url = "";
  bounds = { x: 10, y: 20, width: 1280, height: 840 };

  constructor(id: number, options: WindowOptions) {
    this.id = id;
    this.options = options;
  }

  isDestroyed = () => this.destroyed;
  isMaximised = () => false;
  isFocused = () => this.focused;
  normalBounds = () => this.bounds;
  uncovered = async () => {};
  send = (channel: string, payload?: unknown) => void this.sent.push([channel, payload]);
  async load(url: string) {
    this.url = url;
  }
  focus() {
    this.focused = true;
  }
  setTitle(title: string) {
    this.title = title;
  }
  setDocumentEdited = vi.fn();
  centreContent = async (width: number, height: number) => ({ x: 5, y: 6, width, height });
  editCommand = vi.fn();
  print = vi.fn<ShellWindow["print"]>(async () => ({ ok: true }));
  /**
   * The flag is set before the event, since the closed listener in createFakeShell reads it to
   * find out whether a window is left. The guard lets closed fire only once.
   */
  destroy = () => {
    if (this.destroyed) return;
    this.destroyed = true;
    this.events.emit("closed");
  };
  /**
   * A close listener may call preventDefault, and the window then stays open; destroy() asks
   * nobody.
   */
  close = () => {
    const event = preventable();
    this.events.emit("close", event);
    if (!event.prevented) this.destroy();
  };
}

/** A print page that was laid out as told. */
export const createFakePage = (rendered: object, { pdf = "", measured = { width: 0, height: 0 } } = {}) => ({
  callHook: vi.fn(async (name: string, _?: string): Promise<never> => {
    // Every hook name other than __imageMeasure gets the same rendered object.
    return (name === "__imageMeasure" ? measured : rendered) as never;
  }),
  settled: async () => {},
  printToPdf: vi.fn(async (_: PdfOptions) => new TextEncoder().encode(pdf)),
  capturePng: vi.fn(async (_: number, __: number) => new Uint8Array([1, 2, 3])),
  on: () => () => {},
  destroy: vi.fn(),
});

/** A folder of its own for one test, removed afterwards. On a Mac the usual place lies behind a link. */
export const temporaryFolder = (): string => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "quavrelle-")));
  // Vitest takes this only while a test is running, so a folder can't be made at module level.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
};

/** A desktop without a screen: windows, dialogs and pages are records that a test reads and answers. */
export const createFakeShell = (
  given: Partial<Pick<ShellApp, "packaged" | "store" | "platform" | "arguments">> & {
    dataDirectory?: string;
  } = {},
) => {
  const events = createEvents<AppEvents>();
  const windows: FakeWindow[] = [];
  const handlers = new Map<string, Parameters<PageChannels["handle"]>[1]>();
  const listeners = new Map<string, Parameters<PageChannels["on"]>[1]>();
  let dataDirectory = given.dataDirectory ?? temporaryFolder();
  const state = {
    menu: [] as readonly MenuTemplate[],
    ended: false,
    // Answers 404 to every page until servePages brings a handler.
    pages: async (_: string): Promise<PageResponse> => ({ status: 404, type: "", body: "" }),
    allowed: (_: string, __: string[] | undefined): boolean => false,
    hidden: null as HiddenPage | null,
  };

  // Each window may refuse its close, and one that stays open ends the quit before will-quit. That
  // event can be prevented too, so state.ended becomes true only when nobody objected.
  const quit = () => {
    events.emit("before-quit");
    for (const window of windows) if (!window.destroyed) window.close();
    if (windows.some((window) => !window.destroyed)) return;
    const event = preventable();
    events.emit("will-quit", event);
    if (!event.prevented) state.ended = true;
  };

  const shell = {
    app: {
      packaged: false,
      store: "none",
      version: "1.1.1",
      platform: "linux",
      arch: "x64",
      arguments: [],
      resourcesDirectory: "/resources",
      ...given,
      // Must follow the spread: given may hold dataDirectory as a plain string, which would
      // otherwise replace this function. It reads the variable at each call, so setDataDirectory
      // takes effect at once.
      dataDirectory: () => dataDirectory,
      setDataDirectory(path) {
        dataDirectory = path;
      },
      requestSingleInstance: vi.fn(async () => true),
      servePages(handler) {
        state.pages = handler;
      },
      start: async () => {},
      setUserModelId() {},
      on: events.on,
      quit: vi.fn(quit),
      preferredLanguages: vi.fn(async () => ["en-GB"]),
      locale: () => "en",
    },
    channels: {
      // One handler for a channel: a later one replaces it, unlike the event listeners above.
      handle: (channel, handler) => void handlers.set(channel, handler),
      on: (channel, listener) => void listeners.set(channel, listener),
    },
    dialogs: {
      openFile: vi.fn(async () => null),
      saveFile: vi.fn(async () => null),
      startNear: vi.fn(),
      message: vi.fn(async () => 0),
    },
    clipboard: { readText: vi.fn(async () => ""), writeText: vi.fn(async () => {}) },
    reportFailure: vi.fn(async () => {}),
    opener: { url: vi.fn(async () => {}), folder: vi.fn(async () => {}) },
    log: { start: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() },
    async createWindow(options) {
      const window = new FakeWindow(windows.length + 1, options);
      // Added before the caller gets the window, so all-windows-closed fires ahead of the caller's
      // own closed listeners.
      window.on("closed", () => {
        if (windows.every(({ destroyed }) => destroyed)) events.emit("all-windows-closed");
      });
      windows.push(window);
      return window;
    },
    async createHiddenPage() {
      if (!state.hidden) throw new Error("no hidden page");
      return state.hidden;
    },
    setMenu(items) {
      state.menu = items;
    },
    setLanguage() {},
    async setPermissions(decide) {
      state.allowed = decide;
    },
    workAreas: async () => [{ x: 0, y: 0, width: 1920, height: 1080 }],
  } satisfies Shell;

  return {
    shell: shell as typeof shell & Shell,
    windows,
    state,
    emit: events.emit,
    /** What a page's request comes back with. */
    request: async (window: ShellWindow, channel: string, payload?: unknown) =>
      handlers.get(channel)!(window, payload),
    // A channel without a listener gives a TypeError, thrown at once here but as a rejection from
    // request.
    notice: (window: ShellWindow, channel: string, payload?: unknown) =>
      listeners.get(channel)!(window, payload),
  };
};

export type FakeShell = ReturnType<typeof createFakeShell>;
