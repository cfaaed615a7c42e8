import type { LocalePreference, Translator } from "@quavrelle/i18n";
import type { NoteValue } from "@quavrelle/model";
import type { KeptInSettings, PageStore } from "./page-store.ts";

export type LayoutMode = "page" | "horizontal";
export type ThemeSetting = "system" | "light" | "dark";
export type BottomPanelTab = "pedalboard" | "fretboard" | "warnings";
export type FretSpacingMode = "equal" | "scale";
export type InspectorField = "text" | "chordName" | "lyrics";

export interface PdfPreferences {
  readonly paper: "a4" | "letter";
  /** 0.7 to 1.2. */
  readonly scale: number;
  readonly landscape: boolean;
  readonly includeHeader: boolean;
  readonly includePageNumbers: boolean;
}

/** Asks the inspector to focus a row; `seq` grows by one with every request. */
export interface InspectorFocusRequest {
  readonly field: InspectorField;
  readonly seq: number;
}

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
  /** The length that the next entered note gets. */
  readonly inputDuration: NoteValue;
  readonly inputDots: 0 | 1 | 2;
  readonly inspectorFocusRequest: InspectorFocusRequest | null;
}

export interface UiSettingsActions extends KeptInSettings {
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
  setInputDuration(duration: NoteValue): void;
  setInputDots(dots: 0 | 1 | 2): void;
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

/** What the user chose for the window, kept between sessions for the most part. */
export type UiSettingsStore = PageStore<UiSettingsFields, UiSettingsActions>;
