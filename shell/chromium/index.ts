/*
 * Wires the parts of a Chromium shell together and returns the object through which a host drives
 * them. The visible browser starts at the first call that needs it, and the hidden one has a
 * launcher of its own. Menu, speech, page handler and permission rule are variables that closures
 * read when they are called, so the setters work before and after the start. Some parts get
 * functions instead of values, because what they need is created further down.
 */
import { delimiter, dirname, join } from "node:path";
import type { Protocol } from "devtools-protocol";
import type { AppEvents, Shell, ShellOptions, ShellTexts } from "../api.ts";
import type { FrameSpeech } from "../frame/contract.ts";
import { programFolders } from "../system/find-browser.mjs";
import { folderAnswers } from "../system/folders.ts";
import { createLog } from "../system/log.ts";
import { opener } from "../system/opener.ts";
import { reportFailure } from "../system/report-failure.ts";
import { canReplaceItself, createUpdateClient } from "../system/update-client.ts";
import { userFolders } from "../system/user-folders.ts";
import { createApp, type PageServer } from "./app.ts";
import { type Browser, launchBrowser } from "./browser.ts";
import type { Session } from "./cdp.ts";
import { createChannels } from "./channels.ts";
import { createClipboard } from "./clipboard.ts";
import { createDialogs } from "./dialogs.ts";
import { Emitter } from "./emitter.ts";
import { createHiddenBrowser } from "./hidden-browser.ts";
import { openHiddenPage } from "./hidden-page.ts";
import { buildMenu } from "./menu.ts";
import type { Answerer } from "./origin.ts";
import { OutgoingBytes } from "./outgoing-bytes.ts";
import { applyPermissions } from "./permissions.ts";
import { createProgramEnd } from "./program-end.ts";
import { createWindows } from "./windows.ts";

/** After this the window has painted, also on a busy computer, and what can wait may start. */
const SETTLED_MS = 2000;

/** A desktop shell on the installed Chromium, Chrome or Edge. */
export const createShell = (options: ShellOptions): Shell => {
  // Whatever the system is asked by name, and what that asks in turn, is never found beside a song.
  process.env.PATH = programFolders().join(delimiter) || dirname(process.execPath);
  const events = new Emitter<AppEvents>();
  const channels = createChannels();
  const outgoing = new OutgoingBytes();
  let speech: FrameSpeech = { language: "en", texts: {} as ShellTexts };
  /** The visible browser, as soon as it answers. */
  let running: Session | null = null;
  let decidePermission: Parameters<Shell["setPermissions"]>[0] = () => false;
  let servePage: PageServer = async () => ({ status: 404, type: "text/plain", body: "Not Found" });
  const hostPages: Answerer = (path) => servePage(`app://bundle${path}`);

  const launch = (hidden: boolean) =>
    launchBrowser({
      profile: join(app.dataDirectory(), hidden ? "browser-hidden" : "browser"),
      hidden,
      windowClass: options.name,
      flags: hidden || options.packaged ? [] : (process.env.QUAVRELLE_BROWSER_FLAGS?.split(" ") ?? []),
      answerers: hidden ? [hostPages] : [outgoing.answer, windows.answer, hostPages],
    });

  // Uses `programEnd` and `windows`, which are declared below, so nothing may call it before they
  // are set.
  const startBrowser = async () => {
    const started = await launch(false);
    const { session, ended } = started;
    running = session;
    ended.then(programEnd.browserEnded);
    session.on("Target.targetDestroyed", ({ targetId }) => windows.ended(targetId));
    // Windows that slipped past the guards of the pages, as by Ctrl+N while the first page still loads.
    const closeForeign = ({ targetInfo }: { targetInfo: Protocol.Target.TargetInfo }) => {
      const { type, openerId, targetId, url } = targetInfo;
      if (type === "page" && (openerId || url.startsWith("chrome:")))
        session.send("Target.closeTarget", { targetId }).catch(() => {});
    };
    session.on("Target.targetCreated", closeForeign);
    session.on("Target.targetInfoChanged", closeForeign);
    // The listeners above stand first, because discovery reports the targets that exist already as
    // well as new ones.
    await Promise.all([
      session.send("Target.setDiscoverTargets", { discover: true }),
      applyPermissions(session, decidePermission),
    ]);
    return started;
  };
  let starting: Promise<Browser> | null = null;
  const browser = () => {
    // Callers at the same time share one start, since the promise is stored before anything is
    // awaited. A failed start stays stored too, and later callers get the same error.
    starting ??= startBrowser();
    return starting;
  };

  const clipboard = createClipboard(browser);
  const hiddenBrowser = createHiddenBrowser(() => launch(true));
  // `starting` is null if no visible browser was ever asked for, and then ending the program
  // starts none just to close it.
  const programEnd = createProgramEnd(
    events,
    () => windows,
    () => Promise.all([hiddenBrowser.close(), starting?.then(({ close }) => close())]),
  );
  let menu = buildMenu([], programEnd.quit);
  const windows = createWindows(options.frameDirectory, browser, {
    outgoing,
    channels: channels.forWindows,
    frameState: () => ({ menu: menu.items, speech, title: options.name }),
    // Ids count from 1 in each built menu, so a click is looked up in the current one; an unknown
    // id does nothing.
    clickMenuItem: (id) => menu.clicks.get(id)?.(),
    answerFrame: folderAnswers,
    documentLoaded: () =>
      setTimeout(() => {
        clipboard.prepare();
        // The first file dialog need not wait for them.
        void userFolders();
      }, SETTLED_MS).unref(),
  });
  const app = createApp(options, events, {
    start: async () => {
      await browser();
    },
    quit: programEnd.quit,
    goesOn: programEnd.goesOn,
    servePages: (handler) => {
      servePage = handler;
    },
  });

  const { updates } = options;
  // Spreading `undefined` or `false` adds nothing, so `updater` exists only with update options
  // and a program that can replace itself.
  return {
    ...(updates && canReplaceItself(updates) && { updater: createUpdateClient(updates, programEnd.quit) }),
    app,
    opener,
    reportFailure,
    log: createLog(),
    channels: channels.forHost,
    dialogs: createDialogs(windows),
    clipboard,
    createWindow: async (windowOptions) => {
      const window = await windows.open(windowOptions);
      window.on("closed", programEnd.windowClosed);
      return window;
    },
    createHiddenPage: async (url) => {
      const { browser: hidden, release } = await hiddenBrowser.use();
      return openHiddenPage(hidden, url, release);
    },
    setMenu: (items) => {
      menu = buildMenu(items, programEnd.quit);
      for (const window of windows.all()) window.frame.tell("menu", menu.items);
    },
    setLanguage: (language, texts) => {
      speech = { language, texts };
      for (const window of windows.all()) window.frame.tell("speech", speech);
    },
    setPermissions: async (decide) => {
      // Stored first, so a browser that starts later takes it from `startBrowser`; one that
      // already runs gets it at once.
      decidePermission = decide;
      if (running) await applyPermissions(running, decide);
    },
    // Starts the browser if none runs yet. Available areas leave out taskbars: a screen of 1920 by
    // 1080 with a bar of 40 at the bottom gives a height of 1040.
    workAreas: async () => {
      const { screenInfos } = await (await browser()).session.send("Emulation.getScreenInfos");
      return screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
        x: availLeft,
        y: availTop,
        width: availWidth,
        height: availHeight,
      }));
    },
  };
};
