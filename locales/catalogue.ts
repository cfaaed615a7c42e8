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

/** A whole language: a missing or an extra key does not compile where this is satisfied. */
export type Catalogue = { readonly [key in MessageKey]: Message };
