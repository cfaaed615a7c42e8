import type { catalogue, desktop } from "./en/index.ts";

/** One text for each plural category that the language has; "other" also serves where one is missing. */
export type PluralForms = { readonly other: string } & {
  readonly [category in Intl.LDMLPluralRule]?: string;
};

/** What stands under a key: one text, or one for each plural category. */
export type Message = string | PluralForms;

/** Some part of a catalogue. */
export type Messages = { readonly [key: string]: Message };

export type MessageKey = keyof typeof catalogue;

/** One file of a language, measured against its English file: a missing or an extra key does not compile. */
export type Translation<English extends Messages> = { readonly [key in keyof English]: Message };

/** All texts of a language under their keys. */
export type Catalogue = { readonly [key in MessageKey]: Message };

export type DesktopTexts = { readonly [key in keyof typeof desktop]: string };

/** What the `index.ts` of a language's folder exports. */
export interface Language {
  readonly catalogue: Catalogue;
  readonly desktop: DesktopTexts;
}
