import type { PdfPreferences } from "@quavrelle/bridge";
import type { USUAL_PRINT_SCALE } from "@quavrelle/engrave";
import {
  createTranslator,
  isLocalePreference,
  type Locale,
  type LocalePreference,
  loadLanguage,
  negotiateLocale,
  type Translator,
} from "@quavrelle/i18n";
import {
  clamp,
  compact,
  DEFAULT_PRIMARY_DRUM_MIDIS,
  isRecord,
  sanitizePrimaryDrumMidis,
} from "@quavrelle/model";
import { createPageStore, type KeptInSettings, type PageStore, type SettingsKeys } from "./page-store.ts";
import type { ThemeSetting } from "./theme.ts";

/** What the user chose for the window, kept between sessions for the most part. */
export interface UiSettingsFields {
  /** Zoom of the score, 0.5 to 2 in steps of 0.1. */
  readonly displayScale: number;
  readonly layoutMode: LayoutMode;
  /** Whole seconds, 10 to 120. */
  readonly autosaveIntervalSeconds: number;
  readonly isInspectorOpen: boolean;
  readonly isTrackPanelOpen: boolean;
  readonly isBottomPanelOpen: boolean;
  readonly isAudioOutputOpen: boolean;
  readonly isAudioInputOpen: boolean;
  readonly bottomPanelTab: BottomPanelTab;
  readonly theme: ThemeSetting;
  readonly localePreference: LocalePreference;
  /** Replaced whenever the locale changes; its identity tells that texts must be read anew. */
  readonly translator: Translator;
  readonly fretSpacingMode: FretSpacingMode;
  readonly visibleFrets: number;
  readonly pdfPreferences: PdfPreferences;
  readonly stringVibration: boolean;
  readonly primaryDrumMidis: readonly number[];
  readonly showBarFillMarks: boolean;
  readonly showSystemBreakMarks: boolean;
  readonly isAutoReflowEnabled: boolean;
  readonly isRestFillEnabled: boolean;
  readonly inspectorFocusRequest: InspectorFocusRequest | null;
}

interface UiSettingsActions extends KeptInSettings {
  setDisplayScale(value: number): void;
  setLayoutMode(mode: LayoutMode): void;
  setAutosaveIntervalSeconds(seconds: number): void;
  setTheme(theme: ThemeSetting): void;
  /** Sets the preference and its translator together, as soon as the texts are loaded. */
  setLocalePreference(preference: LocalePreference): Promise<void>;
  setFretSpacingMode(mode: FretSpacingMode): void;
  setVisibleFrets(count: number): void;
  setPdfPreferences(preferences: PdfPreferences): void;
  setStringVibration(on: boolean): void;
  setPrimaryDrumMidis(midis: readonly number[]): void;
  setShowBarFillMarks(on: boolean): void;
  setShowSystemBreakMarks(on: boolean): void;
  setAutoReflowEnabled(on: boolean): void;
  setRestFillEnabled(on: boolean): void;
  toggleInspector(): void;
  toggleTrackPanel(): void;
  toggleBottomPanel(): void;
  toggleAudioOutput(): void;
  toggleAudioInput(): void;
  openBottomPanel(tab: BottomPanelTab): void;
  closeBottomPanel(): void;
  /** Opens the inspector and asks it to focus a row; the inspector clears the request. */
  requestInspectorFocus(field: InspectorField): void;
  clearInspectorFocusRequest(): void;
}

type UiSettingsStore = PageStore<UiSettingsFields, UiSettingsActions>;

export type LayoutMode = "page" | "horizontal";
export type BottomPanelTab = "pedalboard" | "fretboard" | "warnings";
export type FretSpacingMode = "equal" | "scale";
type InspectorField = "text" | "chordName" | "lyrics";

/** Asks the inspector to focus a row; `seq` grows by one with every request. */
export interface InspectorFocusRequest {
  readonly field: InspectorField;
  readonly seq: number;
}

const MIN_DISPLAY_SCALE = 0.5;
const MAX_DISPLAY_SCALE = 2;
export const DISPLAY_SCALE_STEP = 0.1;

export const MIN_AUTOSAVE_SECONDS = 10;
export const MAX_AUTOSAVE_SECONDS = 120;

export const MIN_VISIBLE_FRETS = 12;
export const MAX_VISIBLE_FRETS = 24;

export const MIN_PDF_SCALE = 0.7;
export const MAX_PDF_SCALE = 1.2;

const defaultPdfPreferences: PdfPreferences = {
  paper: "a4",
  // Of its type alone: the engraver itself is loaded with the first song.
  scale: 0.9 satisfies typeof USUAL_PRINT_SCALE,
  landscape: false,
  includeHeader: true,
  includePageNumbers: true,
};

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
  inspectorFocusRequest: null,
};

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

/** The last choice: an earlier one may still be loading. */
let chosenLanguage: LocalePreference = "system";

type Panel =
  "isInspectorOpen" | "isTrackPanelOpen" | "isBottomPanelOpen" | "isAudioOutputOpen" | "isAudioInputOpen";

/** The fields of a chosen language. Its texts must be loaded before they are read. */
function speaking(localePreference: LocalePreference) {
  return { localePreference, translator: createTranslator(resolveLocale(localePreference)) };
}

/** The language to speak for a preference; "system" follows the languages that the page was given. */
export function resolveLocale(preference: LocalePreference): Locale {
  return preference === "system" ? negotiateLocale(systemLocaleTags()) : preference;
}

function systemLocaleTags(): readonly string[] {
  const { languages = [], language } = globalThis.navigator ?? {};
  if (languages.length > 0) return languages;
  return language ? [language] : [];
}

/** The nearest zoom step within the limits. */
const clampDisplayScale = (scale: number): number =>
  Math.round(clamp(scale, MIN_DISPLAY_SCALE, MAX_DISPLAY_SCALE) * 10) / 10;

const clampAutosaveInterval = (seconds: number): number =>
  clamp(Math.round(seconds), MIN_AUTOSAVE_SECONDS, MAX_AUTOSAVE_SECONDS);

const clampVisibleFrets = (count: number): number => clamp(count, MIN_VISIBLE_FRETS, MAX_VISIBLE_FRETS);

/** The scale of a printed score; the zoom of the window has limits of its own. */
const clampScale = (scale: number): number => clamp(scale, MIN_PDF_SCALE, MAX_PDF_SCALE);

type Stored = Readonly<Record<string, unknown>>;
type Reader<Value> = (value: unknown) => Value | undefined;

/** The fields that the stored values are good for. Each is judged by itself; what is unusable is left out. */
export function readUiSettings(stored: Stored): Partial<UiSettingsFields> {
  const fields = Object.entries(KEPT).map(([field, [key, read]]) => [
    field,
    stored[key] === undefined ? undefined : read(stored[key]),
  ]);
  return { ...fallbacks(stored), ...compact(Object.fromEntries(fields)) };
}

const flag: Reader<boolean> = (value) => (typeof value === "boolean" ? value : undefined);

const number =
  (usable: (value: number) => number): Reader<number> =>
  (value) =>
    typeof value === "number" && Number.isFinite(value) ? usable(value) : undefined;

const oneOf =
  <Choice extends string>(...choices: Choice[]): Reader<Choice> =>
  (value) =>
    choices.find((choice) => choice === value);

/** What is kept between sessions: the key in the settings file, and what a value that stands there is good for. */
const KEPT: {
  readonly [Field in keyof UiSettingsFields]?: readonly [key: string, read: Reader<UiSettingsFields[Field]>];
} = {
  displayScale: ["scoreZoom", number(clampDisplayScale)],
  layoutMode: ["layoutMode", oneOf("page", "horizontal")],
  autosaveIntervalSeconds: ["autosaveIntervalSeconds", number(clampAutosaveInterval)],
  isInspectorOpen: ["isInspectorOpen", flag],
  isTrackPanelOpen: ["isTrackPanelOpen", flag],
  isBottomPanelOpen: ["isBottomPanelOpen", flag],
  isAudioOutputOpen: ["isAudioOutputOpen", flag],
  isAudioInputOpen: ["isAudioInputOpen", flag],
  theme: ["theme", oneOf("system", "light", "dark")],
  localePreference: ["locale", (value) => (isLocalePreference(value) ? value : undefined)],
  fretSpacingMode: ["fretSpacingMode", oneOf("equal", "scale")],
  visibleFrets: ["visibleFrets", number(clampVisibleFrets)],
  pdfPreferences: ["pdfOptions", sanitizePdfPreferences],
  stringVibration: ["stringVibration", flag],
  primaryDrumMidis: ["primaryDrumMidis", sanitizePrimaryDrumMidis],
  showBarFillMarks: ["showBarFillMarks", flag],
  showSystemBreakMarks: ["showSystemBreakMarks", flag],
  isAutoReflowEnabled: ["isAutoReflowEnabled", flag],
  isRestFillEnabled: ["isRestFillEnabled", flag],
};

export const uiSettingsKeys: SettingsKeys<UiSettingsFields> = Object.fromEntries(
  Object.entries(KEPT).map(([field, [key]]) => [field, key]),
);

/** What holds where nothing usable stands under the field's own key. */
const fallbacks = (stored: Stored): Partial<UiSettingsFields> =>
  compact<Partial<UiSettingsFields>>({
    displayScale: number((scale) => clampDisplayScale(scale / LEGACY_DISPLAY_SCALE_FACTOR))(
      stored.displayScale,
    ),
    isBottomPanelOpen: flag(stored["pedalboard.isDrawerOpen"]),
    isAudioOutputOpen: !(globalThis.innerHeight < ROOMY_WINDOW_HEIGHT),
  });

/** Zooms were once kept as the engraver's scale, which was this much larger. */
const LEGACY_DISPLAY_SCALE_FACTOR = 1.2;

/** In lower windows the audio output section would push the tracks out of sight. */
const ROOMY_WINDOW_HEIGHT = 860;

type Paper = PdfPreferences["paper"];

const PAPER_NAMES: Readonly<Record<Paper, string>> = { a4: "A4", letter: "Letter" };

/** The sizes of paper to choose from. They are called alike in every language. */
export const PAPERS = (Object.keys(PAPER_NAMES) as Paper[]).map((value) => ({
  value,
  label: PAPER_NAMES[value],
}));

/** Reads stored preferences, whatever their shape: each field by itself, with its default where it is unusable. */
function sanitizePdfPreferences(stored: unknown): PdfPreferences {
  const values = isRecord(stored) ? stored : {};
  const flagOf = (name: "landscape" | "includeHeader" | "includePageNumbers") =>
    flag(values[name]) ?? defaultPdfPreferences[name];
  return {
    paper: PAPERS.find(({ value }) => value === values.paper)?.value ?? defaultPdfPreferences.paper,
    scale: Number.isFinite(values.scale) ? clampScale(values.scale as number) : defaultPdfPreferences.scale,
    landscape: flagOf("landscape"),
    includeHeader: flagOf("includeHeader"),
    includePageNumbers: flagOf("includePageNumbers"),
  };
}

/** What to remember of the options of a PDF or print job: all but the choice of tracks. */
export const pdfPreferencesOf = (options: PdfPreferences): PdfPreferences => ({
  paper: options.paper,
  scale: clampScale(options.scale),
  landscape: options.landscape === true,
  includeHeader: options.includeHeader,
  includePageNumbers: options.includePageNumbers,
});
