export * from "./export.ts";
export { newDocument } from "./new-document.ts";
export { openFromDialog, openPath, openSample } from "./open.ts";
export * from "./print.ts";
export { loadRecentFiles } from "./recent-files.ts";
export * from "./recovery.ts";
export { saveToFile, saveToNewFile } from "./save.ts";
export * from "./unsaved-changes.ts";
