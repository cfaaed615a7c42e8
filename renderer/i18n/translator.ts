import type { Translator } from "@quavrelle/i18n";
import { useStore } from "zustand";
import { uiSettingsStore } from "../settings/index.ts";

/** The page's translator, for components: they are drawn again when the user changes the language. */
export const useT = (): Translator => useStore(uiSettingsStore, (state) => state.translator);

/** The translator of this moment, for code outside components. Ask again for each text: the language may change. */
export const getTranslator = (): Translator => uiSettingsStore.getState().translator;
