import type { Language } from "./catalogue.ts";

export type {
  Catalogue,
  DesktopTexts,
  Language,
  Message,
  MessageKey,
  Messages,
  PluralForms,
  Translation,
} from "./catalogue.ts";
export { untitled } from "./untitled.ts";

/** Every language that has a folder here, loaded when somebody speaks it. */
export const LANGUAGES: { readonly [locale: string]: () => Promise<Language> } = {
  en: () => import("./en/index.ts"),
  ja: () => import("./ja/index.ts"),
  es: () => import("./es/index.ts"),
  "pt-BR": () => import("./pt-BR/index.ts"),
  "zh-Hans": () => import("./zh-Hans/index.ts"),
};
