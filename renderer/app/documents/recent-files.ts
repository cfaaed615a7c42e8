import { getIpcClient } from "@quavrelle/bridge";
import { getTranslator } from "../../i18n/index.ts";
import { windowStore } from "../window-store.ts";

/** Reads the list that the start screen shows. */
export async function loadRecentFiles(): Promise<void> {
  try {
    windowStore.setState({ recentFiles: await getIpcClient().recent.list() });
  } catch (error) {
    console.error("[recent] failed to list entries:", error);
    windowStore.setState(({ recentFiles }) => ({ recentFiles: recentFiles ?? [] }));
  }
}

/** Puts the file at the top of the list. A failure is logged only: the document itself is safe. */
export async function addRecentFile(path: string, title: string): Promise<void> {
  try {
    const entry = { path, title: title || getTranslator().t("song.untitled") };
    windowStore.setState({ recentFiles: await getIpcClient().recent.add(entry) });
  } catch (error) {
    console.error("[recent] failed to add entry:", error);
  }
}
