import { isLocalePreference } from "@quavrelle/i18n";
import { sanitizePrimaryDrumMidis } from "@quavrelle/model";
import type { UiSettingsFields } from "../contracts/index.ts";
import { clampAutosaveInterval, clampDisplayScale, clampVisibleFrets } from "./limits.ts";
import { sanitizePdfPreferences } from "./pdf-preferences.ts";

type Stored = Readonly<Record<string, unknown>>;
type Readers = {
  readonly [Field in keyof UiSettingsFields]?: (stored: Stored) => UiSettingsFields[Field] | undefined;
};

/** Zooms were once kept as the engraver's scale, which was this much larger. */
const LEGACY_DISPLAY_SCALE_FACTOR = 1.2;

/** In lower windows the audio output section would push the tracks out of sight. */
const ROOMY_WINDOW_HEIGHT = 860;

const flag = (key: string) => (stored: Stored) => {
  const value = stored[key];
  return typeof value === "boolean" ? value : undefined;
};

const number =
  (key: string, usable: (value: number) => number) =>
  (stored: Stored): number | undefined => {
    const value = stored[key];
    return typeof value === "number" && Number.isFinite(value) ? usable(value) : undefined;
  };

const oneOf =
  <Choice extends string>(key: string, ...choices: Choice[]) =>
  (stored: Stored): Choice | undefined =>
    choices.find((choice) => choice === stored[key]);

const readers: Readers = {
  displayScale: (stored) =>
    number("scoreZoom", clampDisplayScale)(stored) ??
    number("displayScale", (scale) => clampDisplayScale(scale / LEGACY_DISPLAY_SCALE_FACTOR))(stored),
  layoutMode: oneOf("layoutMode", "page", "horizontal"),
  autosaveIntervalSeconds: number("autosaveIntervalSeconds", clampAutosaveInterval),
  isInspectorOpen: flag("isInspectorOpen"),
  isTrackPanelOpen: flag("isTrackPanelOpen"),
  isBottomPanelOpen: (stored) => flag("isBottomPanelOpen")(stored) ?? flag("pedalboard.isDrawerOpen")(stored),
  isAudioOutputOpen: (stored) =>
    flag("isAudioOutputOpen")(stored) ?? !(globalThis.innerHeight < ROOMY_WINDOW_HEIGHT),
  isAudioInputOpen: flag("isAudioInputOpen"),
  theme: oneOf("theme", "system", "light", "dark"),
  localePreference: ({ locale }) => (isLocalePreference(locale) ? locale : undefined),
  fretSpacingMode: oneOf("fretSpacingMode", "equal", "scale"),
  visibleFrets: number("visibleFrets", clampVisibleFrets),
  pdfPreferences: ({ pdfOptions }) =>
    pdfOptions === undefined ? undefined : sanitizePdfPreferences(pdfOptions),
  stringVibration: flag("stringVibration"),
  primaryDrumMidis: ({ primaryDrumMidis }) =>
    primaryDrumMidis === undefined ? undefined : sanitizePrimaryDrumMidis(primaryDrumMidis),
  showBarFillMarks: flag("showBarFillMarks"),
  showSystemBreakMarks: flag("showSystemBreakMarks"),
  isAutoReflowEnabled: flag("isAutoReflowEnabled"),
  isRestFillEnabled: flag("isRestFillEnabled"),
};

/** The fields that the stored values are good for. Each is judged by itself; what is unusable is left out. */
export function readUiSettings(stored: Stored): Partial<UiSettingsFields> {
  const fields = Object.entries(readers).map(([field, read]) => [field, read(stored)]);
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}
