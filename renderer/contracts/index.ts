export * from "./audio-input.ts";
export * from "./document-view.ts";
export * from "./page-store.ts";
export * from "./pedalboard.ts";
export * from "./playback-store.ts";
export * from "./score-store.ts";
export * from "./sounding.ts";
export * from "./ui-settings.ts";
