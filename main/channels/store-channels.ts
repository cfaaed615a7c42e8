import { ipcChannels } from "@quavrelle/bridge";
import type { DataFiles } from "../data-files.ts";
import { clearAutosave, listAutosaves, readAutosave, writeAutosave } from "../stores/autosave.ts";
import { addRecentFile, keepExistingFiles, readRecentEntries } from "../stores/recent.ts";
import type { ScopedAccess } from "../stores/scoped-access.ts";
import { settingsForPage, writePageSetting } from "../stores/settings.ts";
import type { DocumentChannels } from "./page-channels.ts";

/** Autosaves, the recent list and the settings. */
export const registerStoreChannels = (
  { answer }: DocumentChannels,
  files: DataFiles,
  { withScopedAccess }: ScopedAccess,
): void => {
  answer(ipcChannels.autosaveWrite, ({ key, json }) => writeAutosave(files.autosaves, key, json));
  answer(ipcChannels.autosaveList, () => listAutosaves(files.autosaves));
  answer(ipcChannels.autosaveRead, (key) => readAutosave(files.autosaves, key));
  answer(ipcChannels.autosaveClear, (key) => clearAutosave(files.autosaves, key));

  answer(ipcChannels.recentList, async () => {
    const entries = await readRecentEntries(files.recent);
    const paths = entries.map(({ path }) => path);
    return withScopedAccess(paths, () => keepExistingFiles(entries));
  });
  answer(ipcChannels.recentAdd, (entry) => addRecentFile(files.recent, entry, new Date()));

  answer(ipcChannels.settingsGetAll, () => settingsForPage(files.settings));
  answer(ipcChannels.settingsSet, ({ key, value }) => writePageSetting(files.settings, key, value));
};
