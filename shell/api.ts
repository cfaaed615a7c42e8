/**
 * What the program asks of a desktop. The host knows this file and nothing of any browser.
 *
 * Calls that give a promise can fail; the others never throw and do nothing once their window is gone.
 * Where a platform has no such thing (a dock icon, a document-edited mark), the call does nothing.
 */

/** Ends what was begun; calling it again does nothing. */
export type Off = () => void;

export interface Preventable {
  /** Must be called before the listener returns. */
  preventDefault(): void;
}

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Shell {
  readonly app: ShellApp;
  readonly channels: PageChannels;
  readonly dialogs: Dialogs;
  readonly clipboard: Clipboard;
  readonly opener: Opener;
  readonly log: LogFacility;
  /** Shows why the program can't start, by means of the system alone; resolves when the user has read it. Never fails. */
  reportFailure(message: string, detail: string): Promise<void>;
  /** Only where the program can replace itself. */
  readonly updater?: UpdateClient;
  /** Only where the system asks for leave to reopen a chosen file. */
  readonly scopedFiles?: ScopedFiles;

  /** Opens a window that is still empty, so that listeners are in place before `load` runs any page code. */
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  /** Loads a page that nobody sees, whose frames run all the same. Rejects when the page cannot be loaded. */
  createHiddenPage(url: string): Promise<HiddenPage>;
  /** Replaces the menu bar of every window, now and later. */
  setMenu(items: readonly MenuTemplate[]): void;
  /** The language of all windows, such as "pt-BR", and what the shell's own dialogs say in it. Comes before any of them. */
  setLanguage(language: string, texts: ShellTexts): void;
  /**
   * Asks `decide` about everything that a page can want, and keeps the answers until the next call.
   * `media` comes with its list of "audio" and "video".
   */
  setPermissions(decide: (permission: string, mediaTypes: string[] | undefined) => boolean): Promise<void>;
  /** The displays' areas without task bars. */
  workAreas(): Promise<Rect[]>;
}

/** The words of the shell's own dialogs. */
export interface ShellTexts {
  open: string;
  save: string;
  cancel: string;
  saveTitle: string;
  notThere: string;
  /** "{name}" stands for the folder's name. */
  noFolder: string;
  noAnswer: string;
  folderNotAllowed: string;
  unfitName: string;
  fileName: string;
  newFolder: string;
  home: string;
  /** "{name}" stands for the file's name. */
  replaceTitle: string;
  replaceDetail: string;
  replace: string;
  print: string;
  printer: string;
  copies: string;
  pages: string;
  allPages: string;
}

/** What the start of the program knows about itself. */
export interface ShellOptions {
  /** "Quavrelle": names the data folder and the windows' class. */
  name: string;
  version: string;
  packaged: boolean;
  /** The folder with icon and samples. */
  resourcesDirectory: string;
  /** Where the shell's own page, the frame of every window, has been built to. */
  frameDirectory: string;
  /** Without it the program never looks for new versions. */
  updates?: UpdateSource;
}

export interface UpdateSource {
  /** The HTTPS address that names the newest version. */
  feed: string;
  /** The Ed25519 key, as a PEM text, that downloaded files must be signed with. */
  publicKey: string;
  /** The installed program's folder, which a new version replaces as a whole. */
  directory: string;
}

export interface AppEvents {
  /** Another start was handed over to this one. */
  "second-instance": (args: string[], workingDirectory: string) => void;
  /** (macOS) A document was opened from outside; may come before `start` is done. */
  "open-document": (path: string) => void;
  /** (macOS) The dock icon was clicked. */
  activate: () => void;
  /** The last window closed while no quit was under way. */
  "all-windows-closed": () => void;
  /** `quit` was asked for; windows are closed next, and each may refuse. */
  "before-quit": () => void;
  /** All windows are closed. Preventing it keeps the process alive until `quit` is called again. */
  "will-quit": (event: Preventable) => void;
}

export interface ShellApp {
  readonly packaged: boolean;
  readonly store: "none" | "mac" | "windows";
  readonly version: string;
  readonly platform: "darwin" | "win32" | "linux";
  readonly arch: string;
  /** The program's own arguments, without the executable and the script. */
  readonly arguments: readonly string[];
  readonly resourcesDirectory: string;

  /** The user's own folder for this program; made, readable by its owner only, when it is first needed. */
  dataDirectory(): string;
  /** To be called before anything else uses the folder. */
  setDataDirectory(path: string): void;
  /**
   * False when the program already runs on this data folder: it has been given our arguments and
   * working directory, and this process should end.
   */
  requestSingleInstance(): Promise<boolean>;
  /**
   * Answers the requests of all pages for `app://` addresses, which are a secure origin of their own
   * with fetch, workers and stored data. Everything but `app:`, `data:` and `blob:` is refused.
   */
  servePages(handler: (url: string) => Promise<PageResponse>): void;
  /** Starts the window system. Windows, hidden pages and dialogs wait for it by themselves. */
  start(): Promise<void>;
  /** (Windows) Groups the program's windows in the task bar. */
  setUserModelId(id: string): void;
  on<E extends keyof AppEvents>(event: E, listener: AppEvents[E]): Off;
  /**
   * Raises "before-quit", closes the windows one after the other, raises "will-quit" and ends the process.
   * A window that refuses to close ends the attempt; calling it again goes on.
   */
  quit(): void;
  /** The languages that the user prefers, best first, such as "pt-BR". Empty when unknown. */
  preferredLanguages(): Promise<string[]>;
  /** The language of the process's own formats. */
  locale(): string;
}

export interface PageResponse {
  status: number;
  /** "text/html; charset=utf-8" */
  type: string;
  body: Uint8Array | string;
}

export interface WindowOptions {
  width: number;
  height: number;
  /** Both or neither; without them the platform places the window. */
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  maximised?: boolean;
  /** Seen before the page has painted. */
  backgroundColor?: { light: string; dark: string };
  /** A PNG or SVG file. */
  icon?: string;
  /**
   * The source text of a JavaScript function that is called with a `PageTransport` before any code of
   * the page, in the document itself but not in its frames. It may place an object on `window`.
   */
  bridgeScript?: string;
  /** Given to the bridge script. */
  pageArguments?: readonly string[];
}

/**
 * The page's end of the channels, as the bridge script receives it. Payloads as for `PageChannels`. Their bytes must not
 * change any more: they are not copied, and long ones take a while to leave.
 */
export interface PageTransport {
  readonly arguments: readonly string[];
  /** Rejects with an Error that carries the handler's message and nothing more. */
  request(channel: string, payload?: unknown): Promise<unknown>;
  notice(channel: string, payload?: unknown): void;
  subscribe(channel: string, listener: (payload: unknown) => void): Off;
}

/**
 * The program's end. Payloads and answers are JSON values that may hold a `Uint8Array` anywhere; large
 * ones travel in pieces and hold up nobody else. Only the document of a window can call, never a frame
 * inside it, a hidden page or a foreign origin.
 */
export interface PageChannels {
  /** Answers requests. What the handler throws rejects the page's promise with its message only. */
  handle(channel: string, handler: (from: ShellWindow, payload: unknown) => unknown): void;
  /** Takes notices, which have no answer. */
  on(channel: string, listener: (from: ShellWindow, payload: unknown) => void): void;
}

export interface WindowEvents {
  /** Size, position or maximised state changed. */
  bounds: () => void;
  focus: () => void;
  blur: () => void;
  /** The user or `close` wants the window closed. */
  close: (event: Preventable) => void;
  closed: () => void;
  /** The page crashed, or another one takes its place: nobody answers what was sent to it. */
  "page-gone": () => void;
  /**
   * The page, or a redirect, wants to leave for this address. Preventing it leaves the page where it
   * is. Addresses other than `app://` are refused in any case.
   */
  navigate: (event: Preventable, url: string) => void;
  /** The page wanted a new window, or a link in one; none is ever opened. */
  "new-window-request": (url: string) => void;
  /** Level "error", "warning", "info" or "debug". */
  console: (level: string, text: string) => void;
}

export interface ShellWindow {
  readonly id: number;
  isDestroyed(): boolean;
  /** Also while a maximised window is minimised. */
  isMaximised(): boolean;
  isFocused(): boolean;
  /** The bounds that the window has, or will return to, when it is not maximised. */
  normalBounds(): Rect;

  /** Shows an `app://` page; resolves when it has loaded. */
  load(url: string): Promise<void>;
  /** Resolves when none of the shell's dialogs stands over the page, or the window has gone. */
  uncovered(): Promise<void>;
  /** Sends to the page; what is sent before the page subscribes is lost. */
  send(channel: string, payload?: unknown): void;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Off;

  /** Brings the window to the front; a minimised one comes back as it was, maximised or not. */
  focus(): void;
  /** Raises "close" first. */
  close(): void;
  /** Closes without asking. */
  destroy(): void;
  setTitle(title: string): void;
  /** (macOS) The dot in the window's close button. */
  setDocumentEdited(edited: boolean): void;
  /** Gives the page's area this size and puts the window in the middle of its display; resolves with that area. */
  centreContent(width: number, height: number): Promise<Rect>;
  /** Acts on the text field that has the page's focus. */
  editCommand(command: EditCommandName): void;
  /**
   * Asks for printer and copies, and sends the PDF there. A dismissed dialog gives the reason
   * "Print job canceled", a system without printers "No printer".
   */
  print(job: PrintJob): Promise<{ ok: boolean; reason?: string }>;
}

export type EditCommandName = "undo" | "redo" | "cut" | "copy" | "paste";

export interface PrintJob {
  title: string;
  pdf: Uint8Array;
  pageSize: "A4" | "Letter";
}

export interface HiddenPage {
  /**
   * Calls a function on the page's global object and waits for its answer, a JSON value. Rejects with the
   * message of what it throws, or when the page is destroyed meanwhile.
   */
  callHook<T>(name: string, argument?: string): Promise<T>;
  /** Resolves after two animation frames, when the layout has settled. */
  settled(): Promise<void>;
  printToPdf(options: PdfOptions): Promise<Uint8Array>;
  /** A picture of the page's upper left area, exactly this many pixels on every display. */
  capturePng(width: number, height: number): Promise<Uint8Array>;
  on(event: "console", listener: WindowEvents["console"]): Off;
  destroy(): void;
}

/** Backgrounds are always printed. */
export interface PdfOptions {
  pageSize: "A4" | "Letter";
  landscape: boolean;
  /** In inches. */
  margins: { top: number; bottom: number; left: number; right: number };
  /** HTML in which the classes pageNumber and totalPages are filled in. Without both there is no area for them. */
  header?: string;
  footer?: string;
}

export type MenuRole = "services" | "hide" | "hideOthers" | "unhide" | "quit" | "windowMenu" | "help";

export type MenuTemplate =
  | { type: "separator" }
  | { label: string; submenu: readonly MenuTemplate[]; role?: "help" }
  | {
      label: string;
      click: () => void;
      /** "CmdOrCtrl+Shift+T"; shown at the right. */
      accelerator?: string;
      /** Whether the menu handles the key too; otherwise the page does. */
      registerAccelerator?: boolean;
      /** A key of the page that the label names in brackets at its end. Menus that can do so show it at the right instead. */
      pageKey?: string;
    }
  /** An item of the platform's own. One that the platform does not have is left out. */
  | { role: Exclude<MenuRole, "help">; label?: string };

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: readonly string[];
}

export interface ChosenFile {
  path: string;
  /** (App Store builds) Leave to open the file again later. */
  bookmark?: string;
}

/** Every dialog gives null, or its close button, when the user dismisses it. */
export interface Dialogs {
  openFile(
    window: ShellWindow | null,
    options: { filters: readonly FileFilter[] },
  ): Promise<ChosenFile | null>;
  /** Adds the first filter's extension when the name has none of them, and asks before it gives the path of an existing file. */
  saveFile(
    window: ShellWindow | null,
    options: { defaultPath: string; filters: readonly FileFilter[] },
  ): Promise<ChosenFile | null>;
  /** Tells of a file that the user opened without a dialog: the next ones start beside it. */
  startNear(path: string): void;
  /** Gives the index of the pressed button. */
  message(options: MessageOptions): Promise<number>;
}

export interface MessageOptions {
  type: "info" | "question";
  message: string;
  detail?: string;
  buttons: readonly string[];
  /** Index of the button that Enter presses. */
  defaultButton: number;
  /** Index given when the box is dismissed. */
  closeButton: number;
  /** It comes by itself: what the user was just typing or clicking answers nothing, and no key has a button yet. */
  isUnasked?: boolean;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
}

export interface Opener {
  /** Opens an http or https address in the user's browser; rejects for any other. */
  url(url: string): Promise<void>;
  /** Shows a folder in the system's file manager. */
  folder(path: string): Promise<void>;
}

export interface ScopedFiles {
  startAccess(bookmark: string): Off;
}

export interface UpdateClient {
  /** The version that the feed offers, or null when it offers none. */
  check(): Promise<{ version: string } | null>;
  /** Fetches and verifies what the last check found; it is put in place when the program ends. */
  download(): Promise<void>;
  /** Quits, and starts the new version when the program has ended. */
  quitAndInstall(): void;
  /** The user did not let the program end: whenever it does, it stays closed. */
  cancelRestart(): void;
}

export interface LogFacility {
  /** Before this, lines are dropped. Calls `archive` when the file would grow over `maxBytes`; it should move the file away. */
  start(options: {
    file: string;
    maxBytes: number;
    archive: (file: string) => void;
    /** Also records errors that nobody caught; the process then goes on. */
    captureUncaught: boolean;
  }): void;
  info(...parts: unknown[]): void;
  warn(...parts: unknown[]): void;
  error(...parts: unknown[]): void;
}
