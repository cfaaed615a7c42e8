export * from "./limits.ts";
export * from "./pdf-preferences.ts";
export { initializeSettingsSync, whenSettingsHydrated } from "./settings-sync.ts";
export { uiSettingsStore } from "./ui-settings-store.ts";
