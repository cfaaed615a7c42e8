import type { FileFilter } from "@quavrelle/bridge";
import { getTranslator } from "../../i18n/index.ts";

/** Characters that some file system refuses in a name. */
const UNSAFE_IN_FILE_NAMES = /[/\\:*?"<>|]/g;

/** The song's title as a file name without an extension. */
export const safeBaseName = (title: string): string =>
  (title.trim() || getTranslator().t("song.untitled")).replace(UNSAFE_IN_FILE_NAMES, "_");

export const suggestFileName = (title: string): string => `${safeBaseName(title)}.quavrelle`;
export const suggestGpFileName = (title: string): string => `${safeBaseName(title)}.gp`;

export const quavrelleFilter = (): FileFilter => ({ name: "Quavrelle", extensions: ["quavrelle"] });
export const gpFilter = (): FileFilter => ({
  name: getTranslator().t("file.filter.gpOpen"),
  extensions: ["gp", "gpx"],
});
export const gpExportFilter = (): FileFilter => ({
  name: getTranslator().t("file.filter.gp"),
  extensions: ["gp"],
});

/** What the open dialog offers; the first choice shows every file that can be opened. */
export const openFilters = (): FileFilter[] => [
  { name: getTranslator().t("file.filter.supported"), extensions: ["quavrelle", "gp", "gpx"] },
  quavrelleFilter(),
  gpFilter(),
];

export const isNativePath = (path: string): boolean => path.toLowerCase().endsWith(".quavrelle");
/** Files of Guitar Pro 3 to 5, which have another format altogether. */
export const isLegacyGpPath = (path: string): boolean => /\.gp[345]$/i.test(path);
