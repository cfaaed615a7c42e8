/*
 * Builds the main process around the shell it is given, up to the first window. Listeners for
 * opened documents come first, then the check for a running instance, then the data folder,
 * language and pages, and last the channels and the window. `delivery` is the state that most of
 * this shares: open requests, menu actions, the page's ready signal and the window factory all go
 * through it. A quit is held at the end until file writes have settled or a time limit has passed.
 */
import { basename, resolve } from "node:path";
import { ipcChannels } from "@quavrelle/bridge";
import { isLocale } from "@quavrelle/i18n";
import type { Shell, ShellApp } from "@quavrelle/shell/api";
import { initializeMcpService } from "./ai-clients/service.ts";
import { buildKindOf, dataFilesIn, isolatedDataDirectory, isSandboxed, type Release } from "./build.ts";
import { createDocumentChannels, registerEditChannels, registerStoreChannels } from "./channels/channels.ts";
import { createSaveDialog, registerFileChannels } from "./channels/file-channels.ts";
import { configureStagingDir, filesSettled, stagingDirFor } from "./files/atomic-write.ts";
import { createSeenDocuments } from "./files/documents.ts";
import { sweepUserDataTempFiles } from "./files/sweep.ts";
import { chosenLocale, mainTexts, mainTranslator, setMainLocale } from "./locale.ts";
import { initializeFileLogging } from "./log.ts";
import { openManualTopic } from "./manual.ts";
import { installApplicationMenu } from "./menu/menu.ts";
import { registerPdfHandlers } from "./print/print.ts";
import { lastUseOf } from "./stores/recent.ts";
import { createScopedAccess, freeAccess } from "./stores/scoped-access.ts";
import {
  audioInputPermissionDecision,
  isAudioInputEnabled,
  loadAudioInputPermission,
  setAudioInputEnabled,
} from "./stores/settings.ts";
import { createHttpSender } from "./telemetry/client.ts";
import { isNoticeDue, noUsage, registerTelemetryChannels, startUsage } from "./telemetry/usage.ts";
import { createUpdates } from "./update.ts";
import { loadWindowBounds } from "./window/bounds.ts";
import {
  createCloseGuard,
  createDelivery,
  createDocumentWindow,
  openablePathsFromArgv,
  strangersFromArgv,
} from "./window/document-window.ts";
import { createPageFiles } from "./window/page-files.ts";
import { prepareStartPage } from "./window/start-page.ts";

interface HostOptions {
  /** The folder with the built pages. */
  pagesDirectory: string;
  /** Draws the start screen ahead; without it the page does. */
  startPageScript?: string;
  /**
   * Null leaves the site null and usage data off.
   */
  release: Release | null;
}

const userModelId = "org.quavrelle.Quavrelle";
/** For usage data, in milliseconds. */
const sendLimit = 5000;

/**
 * Starts the program on a desktop: hands over to a running one, or else makes the data folder sound,
 * answers the pages, and opens a window with the documents that were asked for.
 */
export const startHost = async (
  shell: Shell,
  { pagesDirectory, startPageScript, release }: HostOptions,
): Promise<void> => {
  const { app, log } = shell;
  const delivery = createDelivery();
  // Relative paths count from the folder that the arguments were given in, which for a second
  // instance needn't be this process's own: "a/b" from /home/x becomes /home/x/a/b. An absolute
  // path stays as it is.
  const openPaths = (args: readonly string[], workingDirectory: string) => {
    for (const path of openablePathsFromArgv(args)) delivery.requestOpenPath(resolve(workingDirectory, path));
    for (const path of strangersFromArgv(args))
      delivery.whenReady(() => {
        // Read only when the callback runs: the texts are undefined until the first language has
        // loaded, and the language may have changed since.
        const { noSong, songFiles } = mainTexts();
        // The name goes in through a function because `replace` gives "$&" and the like a special
        // meaning in a plain replacement string, and a file name may contain them.
        void shell.dialogs.message({
          type: "info",
          message: noSong.replace("{name}", () => basename(path)),
          detail: songFiles,
          buttons: [mainTranslator().t("common.ok")],
          defaultButton: 0,
          closeButton: 0,
        });
      });
  };

  const isolated = isolatedDataDirectory(app);
  // Must come before `app.dataDirectory()` is read below, since the paths of settings, logs and
  // stores derive from it.
  if (isolated) app.setDataDirectory(resolve(isolated));
  // This listener and the next are added before the first await, so events that come while the
  // start is still waiting find them.
  app.on("open-document", delivery.requestOpenPath);
  app.on("second-instance", (args, workingDirectory) => {
    delivery.focusMainWindow();
    openPaths(args, workingDirectory);
  });
  // On a Mac as well: the menu bar belongs to the windows, so without one nothing could lead back.
  app.on("all-windows-closed", app.quit);
  // A second instance ends here, before it touches the log, the temporary files or the settings in
  // the data folder.
  if (!(await app.requestSingleInstance())) return app.quit();

  const files = dataFilesIn(app.dataDirectory());
  const build = buildKindOf(app);
  app.setUserModelId(userModelId);
  initializeFileLogging(log, files.logs);
  configureStagingDir(stagingDirFor(files.directory));
  // The setting is read inside the callback, so a decision never rests on the value from an
  // earlier time. Applied once the stored setting has loaded, and again when the page changes it.
  const applyPermissions = () =>
    shell.setPermissions((permission, mediaTypes) =>
      audioInputPermissionDecision(permission, mediaTypes, isAudioInputEnabled()),
    );
  const sandboxed = isSandboxed(app);
  const access =
    sandboxed && shell.scopedFiles
      ? createScopedAccess(files.bookmarks, shell.scopedFiles.startAccess)
      : freeAccess;
  // Left as a promise on purpose: the start page and `setMainLocale` below both wait for this one,
  // so the choice is made once and they agree.
  const locale = chosenLocale(files.settings, shell);
  // False for other kinds of build and undefined without a release; either way the usage code
  // below falls back to `noUsage`.
  const usageEndpoint = build === "direct-download" && release?.usageEndpoint;
  const hasStartScreen = openablePathsFromArgv(app.arguments).length === 0;
  const startPage =
    startPageScript && hasStartScreen
      ? prepareStartPage({
          script: startPageScript,
          pagesDirectory,
          files,
          access,
          locale,
          hasNotice: usageEndpoint ? isNoticeDue(files.usage) : false,
        })
      : undefined;
  app.servePages(createPageFiles(pagesDirectory, startPage));
  // The menu and message boxes need the loaded language, so nothing below may move above this. The
  // four run side by side, and if one rejects, `startHost` rejects and its caller reports the
  // failure.
  await Promise.all([
    app.start(),
    sweepUserDataTempFiles(files.directory, log.info),
    loadAudioInputPermission(files.settings).then(applyPermissions),
    locale.then((chosen) => setMainLocale(chosen, shell)),
  ]);

  const usage = usageEndpoint
    ? startUsage({ files, log, send: createHttpSender(usageEndpoint, sendLimit) })
    : noUsage;
  // Null for other builds or a shell without an updater; then nothing is scheduled and the menu
  // gets no `checkUpdates`.
  const updates =
    build === "direct-download" && shell.updater ? createUpdates(shell, shell.updater, files, usage) : null;
  updates?.schedule();
  finishBeforeQuit(app, usage.endSession);

  const site = release?.site ?? null;
  // A function, because the menu is installed again whenever the language changes.
  const installMenu = () =>
    installApplicationMenu({
      shell,
      site,
      dispatch: delivery.dispatchMenuAction,
      checkUpdates: updates?.checkInteractively,
      logFolder: files.logs,
    });
  installMenu();

  const channels = createDocumentChannels(shell.channels, delivery.isMainWindow);
  const saveDialog = createSaveDialog(shell.dialogs, access);
  // The file and store channels must share this one instance, or a document seen by one would be
  // unknown to the other.
  const documents = createSeenDocuments((path) => lastUseOf(files.recent, path));
  registerFileChannels({ channels, documents, dialogs: shell.dialogs, access, saveDialog, sandboxed });
  registerStoreChannels(channels, files, access, documents);
  registerEditChannels(channels, shell.clipboard);
  registerPdfHandlers(channels, shell, saveDialog);
  registerTelemetryChannels(channels, usage, log);
  const aiClients = initializeMcpService({
    shell,
    channels,
    delivery,
    saveDialog,
    usage,
    sandboxed,
    settingsFile: files.settings,
  });
  channels.listen(ipcChannels.appOpenManual, (topic) => void openManualTopic(shell, site, topic));
  channels.listen(ipcChannels.appReady, (_, window) => delivery.markReady(window));
  // The value comes from the page, so it is checked first. `setMainLocale` gives false for the
  // language already wanted and for one overtaken while loading: after "ja" and quickly "en", only
  // "en" installs a new menu.
  channels.listen(ipcChannels.appSetLocale, async (locale) => {
    if (isLocale(locale) && (await setMainLocale(locale, shell))) installMenu();
  });
  // Anything but a real `true` counts as off.
  channels.answer(ipcChannels.audioInputSetEnabled, async (enabled) => {
    if (setAudioInputEnabled(enabled === true)) await applyPermissions();
  });
  const guardClose = createCloseGuard(app, channels, () => {
    shell.updater?.cancelRestart();
    void aiClients.resume();
  });

  const openDocumentWindow = async () =>
    createDocumentWindow(
      { shell, delivery, guardClose, site, boundsFile: isolated ? null : files.settings },
      await loadWindowBounds(files.settings, () => shell.workAreas()),
    );
  // Must be set before `ensureMainWindow` is called below.
  delivery.setMainWindowFactory(() =>
    openDocumentWindow().catch((error) => {
      // The user may have closed it while it opened. The program must not run on unseen.
      if (delivery.liveMainWindows().length === 0) app.quit();
      // Thrown on, so that whoever asked for the window still learns that it failed.
      throw error;
    }),
  );
  delivery.ensureMainWindow();
  openPaths(app.arguments, process.cwd());
  app.on("activate", delivery.ensureMainWindow);
};

/**
 * In milliseconds. The two limits run one after the other, so together they hold a quit for about
 * 7 seconds at most.
 */
const lastWordsLimit = 2000;
/** A drive that has gone never finishes. What is whole on it stays whole. */
const writingLimit = 5000;

/**
 * Holds the end of the program until the files are written, and for a moment until `lastWords` are said.
 * Nothing is stopped before: the user may still have cancelled the quit in a window.
 */
const finishBeforeQuit = (app: ShellApp, lastWords: () => Promise<void>): void => {
  let finished = false;
  // The first event is held and sets the flag. The `app.quit()` at the end raises the event again,
  // and the flag lets that one through; without it the program would never end.
  app.on("will-quit", (event) => {
    if (finished) return;
    event.preventDefault();
    finished = true;
    // A failure of the last words is swallowed, so the wait for the files follows in any case.
    Promise.race([lastWords().catch(() => {}), atMost(lastWordsLimit)])
      .then(() => Promise.race([filesSettled(), atMost(writingLimit)]))
      .finally(() => setImmediate(() => app.quit()));
  });
};

/**
 * Resolves and never rejects, so in a race it only ends the waiting. With `unref` a timer that has
 * lost its race doesn't keep the process alive.
 */
const atMost = (limit: number) => new Promise((resolve) => setTimeout(resolve, limit).unref());
