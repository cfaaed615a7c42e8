import { createTranslator, type Translator } from "@quavrelle/i18n";
import type { NoteValue } from "@quavrelle/model";
import { createPageStore, type UiSettingsFields } from "../contracts/index.ts";
import type { GuitarPro } from "./documents/guitar-pro.ts";

type SettingsRead = Pick<
  UiSettingsFields,
  | "autosaveIntervalSeconds"
  | "isAutoReflowEnabled"
  | "isRestFillEnabled"
  | "inputDuration"
  | "inputDots"
  | "translator"
>;

/** What editing uses of the UI settings store. */
export interface EditingSettings {
  getState(): SettingsRead;
  subscribe(listener: (state: SettingsRead, previous: SettingsRead) => void): () => void;
  setInputDuration(duration: NoteValue): void;
}

/** What editing uses of rooms that themselves build on editing. */
export interface EditingNeighbours {
  readonly settings: EditingSettings;
  /** Loads the reader and writer of Guitar Pro files when the first such file needs them. */
  loadGuitarPro(): Promise<GuitarPro>;
}

const initialSettings: SettingsRead = {
  autosaveIntervalSeconds: 30,
  isAutoReflowEnabled: false,
  isRestFillEnabled: false,
  inputDuration: "quarter",
  inputDots: 0,
  translator: createTranslator("en"),
};

let neighbours: EditingNeighbours = {
  settings: createPageStore(initialSettings, ({ setState }) => ({
    setInputDuration: (inputDuration: NoteValue) => setState({ inputDuration }),
  })),
  loadGuitarPro: () => Promise.reject(new Error("The Guitar Pro reader is not connected")),
};

/**
 * Gives editing its neighbours. The application does it once, before it starts anything else;
 * without them editing runs on the settings' defaults.
 */
export function connectEditing(given: Partial<EditingNeighbours>): void {
  neighbours = { ...neighbours, ...given };
}

export const editingSettings = (): EditingSettings => neighbours.settings;
export const loadGuitarPro = (): Promise<GuitarPro> => neighbours.loadGuitarPro();
export const translate: Translator["t"] = (key, params) =>
  neighbours.settings.getState().translator.t(key, params);
