import type { Catalogue, Message, MessageKey, PluralForms } from "@quavrelle/locales";
import { createFormatters, type Formatters } from "./formatters.ts";
import { catalogueOf } from "./languages.ts";
import type { Locale } from "./locale.ts";

/** Values for the placeholders of a message; `count` also chooses its plural form. */
export type MessageParams = { readonly [name: string]: number | string | boolean };

/** Gives every text of the program in one language. It never changes: another language is another translator. */
export interface Translator {
  readonly locale: Locale;
  readonly format: Formatters;
  /**
   * The text of a key; the English one where the language has none. An unknown key comes back as it is.
   * Numbers are inserted plainly: what a reader should see in their own notation goes through `format` first.
   */
  t(key: MessageKey, params?: MessageParams): string;
}

/** Told of keys that the language lacks ("untranslated") or that no catalogue has ("unknown"). */
type MissingHandler = (key: string, kind: "untranslated" | "unknown") => void;

/** Its texts come from `loadLanguage`, which somebody must have waited for before the first is read. */
export function createTranslator(locale: Locale, onMissing: MissingHandler = reportUnknown): Translator {
  return {
    locale,
    format: createFormatters(locale),
    t: (key, params) => translate(key, locale, params, onMissing),
  };
}

function translate(
  key: MessageKey,
  locale: Locale,
  params: MessageParams | undefined,
  onMissing: MissingHandler,
): string {
  const message = lookup(catalogueOf(locale), key);
  if (message !== undefined) return render(message, locale, params);
  const english = lookup(catalogueOf("en"), key);
  onMissing(key, english === undefined ? "unknown" : "untranslated");
  return english === undefined ? key : render(english, "en", params);
}

/** Keys are also composed while running, so one may well be called "constructor". */
function lookup(catalogue: Catalogue | undefined, key: MessageKey): Message | undefined {
  return catalogue && Object.hasOwn(catalogue, key) ? catalogue[key] : undefined;
}

/** A message as its readers see it: the plural form of `count`, with every known placeholder filled in. */
export function render(message: Message, locale: Locale, params?: MessageParams): string {
  const text = typeof message === "string" ? message : pluralForm(message, locale, params?.count);
  return params ? interpolate(text, params) : text;
}

const pluralRules = new Map<Locale, Intl.PluralRules>();

function pluralForm(forms: PluralForms, locale: Locale, count: unknown): string {
  let rules = pluralRules.get(locale);
  if (!rules) {
    rules = new Intl.PluralRules(locale);
    pluralRules.set(locale, rules);
  }
  return forms[rules.select(typeof count === "number" ? count : 0)] ?? forms.other;
}

/** One pass with a replacer function: what a song's author typed is shown letter by letter, "$&" and "{name}" too. */
function interpolate(text: string, params: MessageParams): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? String(params[name] ?? placeholder) : placeholder,
  );
}

function reportUnknown(key: string, kind: "untranslated" | "unknown"): void {
  if (kind === "unknown") console.error(`[i18n] unknown message key: ${key}`);
}
