export * from "./admit-song.ts";
export * from "./export-gp.ts";
export * from "./names.ts";
export * from "./open.ts";
export * from "./save.ts";
export * from "./save-open-document.ts";
