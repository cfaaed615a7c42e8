import { createTranslator, type MessageKey } from "@quavrelle/i18n";

/** What clients read is English, whatever language the user speaks. */
const english = createTranslator("en", () => {});

export const aiLabel = (key: string): string => english.t(key as MessageKey);

/** The key when there is a text for it, else null. */
export const knownKey = (key: string): MessageKey | null =>
  aiLabel(key) === key ? null : (key as MessageKey);
