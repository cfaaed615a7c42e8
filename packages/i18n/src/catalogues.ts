import { type Catalogue, en } from "@quavrelle/locales";
import type { Locale } from "./locale.ts";

/** The languages that have a catalogue so far. The others speak English until theirs is listed here. */
export const CATALOGUES: { readonly [locale in Locale]?: Catalogue } = { en };
