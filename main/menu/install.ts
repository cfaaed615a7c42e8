import type { MenuActionId } from "@quavrelle/bridge";
import type { Shell } from "@quavrelle/shell/api";
import { mainTranslator } from "../locale.ts";
import { openManual } from "../manual.ts";
import { buildApplicationMenu } from "./menu.ts";

interface InstallParts {
  shell: Shell;
  dispatch: (id: MenuActionId) => void;
  checkUpdates: (() => void) | undefined;
  site: string | null;
  logFolder: string;
}

/** Builds the menu bar in the main translator's language. */
export const installApplicationMenu = ({
  shell,
  dispatch,
  checkUpdates,
  site,
  logFolder,
}: InstallParts): void => {
  const translator = mainTranslator();
  const { app, log, opener } = shell;
  const calls = {
    checkUpdates,
    openManual: site ? () => void openManual(shell, site) : undefined,
    openLogs: () =>
      void opener.folder(logFolder).catch((error) => log.warn("[main] could not open the logs", error)),
  };
  shell.setMenu(buildApplicationMenu({ translator, platform: app.platform, dispatch, calls }));
};
