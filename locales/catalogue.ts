import type { en } from "./en/index.ts";

/** One text for each plural category that the language has; "other" also serves where one is missing. */
export type PluralForms = { readonly other: string } & {
  readonly [category in Intl.LDMLPluralRule]?: string;
};

/** What stands under a key: one text, or one for each plural category. */
export type Message = string | PluralForms;

/** Some part of a catalogue. */
export type Messages = { readonly [key: string]: Message };

export type MessageKey = keyof typeof en;

/** One file of a language, measured against its English file: a missing or an extra key does not compile. */
export type Translation<English extends Messages> = { readonly [key in keyof English]: Message };

/** A whole language. */
export type Catalogue = { readonly [key in MessageKey]: Message };
