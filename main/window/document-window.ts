import { join } from "node:path";
import { bridgeScript } from "@quavrelle/bridge/page-script";
import type { Shell, ShellWindow, WindowOptions } from "@quavrelle/shell/api";
import { forwardRendererConsole } from "../log/log.ts";
import { minimumSize, parseWindowSizeOverride, trackWindowState, type WindowBounds } from "./bounds.ts";
import type { Delivery } from "./delivery.ts";
import { guardLinks } from "./links.ts";

const osNames = { darwin: "mac", win32: "win", linux: "linux" } as const;

/** What differs between the platforms. */
const chromeFor = ({ app }: Shell): Partial<WindowOptions> => ({
  ...(app.platform === "darwin" && { backgroundColor: { dark: "#161618", light: "#ececee" } }),
  ...(app.platform === "linux" && { icon: join(app.resourcesDirectory, "icon.png") }),
});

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
