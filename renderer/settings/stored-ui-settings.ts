import { isLocalePreference } from "@quavrelle/i18n";
import { compact, sanitizePrimaryDrumMidis } from "@quavrelle/model";
import type { UiSettingsFields } from "../contracts/index.ts";
import { clampAutosaveInterval, clampDisplayScale, clampVisibleFrets } from "./limits.ts";
import { sanitizePdfPreferences } from "./pdf-preferences.ts";
import type { SettingsKeys } from "./settings-keys.ts";

type Stored = Readonly<Record<string, unknown>>;
type Reader<Value> = (value: unknown) => Value | undefined;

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

/** Zooms were once kept as the engraver's scale, which was this much larger. */
const LEGACY_DISPLAY_SCALE_FACTOR = 1.2;

/** In lower windows the audio output section would push the tracks out of sight. */
const ROOMY_WINDOW_HEIGHT = 860;

/** What holds where nothing usable stands under the field's own key. */
const fallbacks = (stored: Stored): Partial<UiSettingsFields> =>
  compact<Partial<UiSettingsFields>>({
    displayScale: number((scale) => clampDisplayScale(scale / LEGACY_DISPLAY_SCALE_FACTOR))(
      stored.displayScale,
    ),
    isBottomPanelOpen: flag(stored["pedalboard.isDrawerOpen"]),
    isAudioOutputOpen: !(globalThis.innerHeight < ROOMY_WINDOW_HEIGHT),
  });

/** The fields that the stored values are good for. Each is judged by itself; what is unusable is left out. */
export function readUiSettings(stored: Stored): Partial<UiSettingsFields> {
  const fields = Object.entries(KEPT).map(([field, [key, read]]) => [
    field,
    stored[key] === undefined ? undefined : read(stored[key]),
  ]);
  return { ...fallbacks(stored), ...compact(Object.fromEntries(fields)) };
}
