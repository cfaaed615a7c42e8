import { createTranslator, type LocalePreference, loadLanguage } from "@quavrelle/i18n";
import { DEFAULT_PRIMARY_DRUM_MIDIS } from "@quavrelle/model";
import { createPageStore, type UiSettingsFields, type UiSettingsStore } from "../contracts/index.ts";
import { clampAutosaveInterval, clampDisplayScale, clampVisibleFrets, MIN_VISIBLE_FRETS } from "./limits.ts";
import { resolveLocale } from "./locale.ts";
import { defaultPdfPreferences } from "./pdf-preferences.ts";
import { readUiSettings } from "./stored-ui-settings.ts";

const speaking = (localePreference: LocalePreference) => ({
  localePreference,
  translator: createTranslator(resolveLocale(localePreference)),
});

const defaults: UiSettingsFields = {
  displayScale: 1,
  layoutMode: "page",
  autosaveIntervalSeconds: 30,
  isInspectorOpen: true,
  isTrackPanelOpen: true,
  isBottomPanelOpen: false,
  isAudioOutputOpen: true,
  isAudioInputOpen: true,
  bottomPanelTab: "pedalboard",
  theme: "system",
  ...speaking("system"),
  fretSpacingMode: "equal",
  visibleFrets: MIN_VISIBLE_FRETS,
  pdfPreferences: defaultPdfPreferences,
  stringVibration: false,
  primaryDrumMidis: DEFAULT_PRIMARY_DRUM_MIDIS,
  showBarFillMarks: true,
  showSystemBreakMarks: true,
  isAutoReflowEnabled: false,
  isRestFillEnabled: false,
  inputDuration: "quarter",
  inputDots: 0,
  inspectorFocusRequest: null,
};

type Panel =
  "isInspectorOpen" | "isTrackPanelOpen" | "isBottomPanelOpen" | "isAudioOutputOpen" | "isAudioInputOpen";

/** The last choice: an earlier one may still be loading. */
let chosenLanguage: LocalePreference = "system";

/** How the user has set up the window. `initializeSettingsSync` keeps most of it between sessions. */
export const uiSettingsStore: UiSettingsStore = createPageStore(defaults, ({ getState, setState }) => {
  const toggle = (panel: Panel) => () => setState({ [panel]: !getState()[panel] });
  return {
    setDisplayScale: (scale) => setState({ displayScale: clampDisplayScale(scale) }),
    setLayoutMode: (layoutMode) => setState({ layoutMode }),
    setAutosaveIntervalSeconds: (seconds) =>
      setState({ autosaveIntervalSeconds: clampAutosaveInterval(seconds) }),
    setTheme: (theme) => setState({ theme }),
    setLocalePreference: async (preference) => {
      chosenLanguage = preference;
      await loadLanguage(resolveLocale(preference));
      if (preference === chosenLanguage) setState(speaking(preference));
    },
    setFretSpacingMode: (fretSpacingMode) => setState({ fretSpacingMode }),
    setVisibleFrets: (count) => setState({ visibleFrets: clampVisibleFrets(count) }),
    setPdfPreferences: (pdfPreferences) => setState({ pdfPreferences }),
    setStringVibration: (stringVibration) => setState({ stringVibration }),
    setPrimaryDrumMidis: (primaryDrumMidis) => setState({ primaryDrumMidis }),
    setShowBarFillMarks: (showBarFillMarks) => setState({ showBarFillMarks }),
    setShowSystemBreakMarks: (showSystemBreakMarks) => setState({ showSystemBreakMarks }),
    setAutoReflowEnabled: (isAutoReflowEnabled) => setState({ isAutoReflowEnabled }),
    setRestFillEnabled: (isRestFillEnabled) => setState({ isRestFillEnabled }),
    setInputDuration: (inputDuration) => setState({ inputDuration }),
    setInputDots: (inputDots) => setState({ inputDots }),
    toggleInspector: toggle("isInspectorOpen"),
    toggleTrackPanel: toggle("isTrackPanelOpen"),
    toggleBottomPanel: toggle("isBottomPanelOpen"),
    toggleAudioOutput: toggle("isAudioOutputOpen"),
    toggleAudioInput: toggle("isAudioInputOpen"),
    openBottomPanel: (bottomPanelTab) => setState({ bottomPanelTab, isBottomPanelOpen: true }),
    closeBottomPanel: () => setState({ isBottomPanelOpen: false }),
    requestInspectorFocus: (field) => {
      const seq = (getState().inspectorFocusRequest?.seq ?? 0) + 1;
      setState({ isInspectorOpen: true, inspectorFocusRequest: { field, seq } });
    },
    clearInspectorFocusRequest: () => setState({ inspectorFocusRequest: null }),
    hydrateFromSettings: (values) => {
      const fields = readUiSettings(values);
      setState({ ...fields, ...(fields.localePreference && speaking(fields.localePreference)) });
    },
  };
});
