export {
  DISPLAY_SCALE_STEP,
  MAX_AUTOSAVE_SECONDS,
  MAX_VISIBLE_FRETS,
  MIN_AUTOSAVE_SECONDS,
  MIN_VISIBLE_FRETS,
} from "./limits.ts";
export { defaultPdfPreferences, MAX_PDF_SCALE, MIN_PDF_SCALE, pdfPreferencesOf } from "./pdf-preferences.ts";
export { initializeSettingsSync, prepareUiSettings, whenSettingsHydrated } from "./settings-sync.ts";
export { uiSettingsStore } from "./ui-settings-store.ts";
