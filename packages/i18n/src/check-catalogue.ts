import type { Message, Messages } from "@quavrelle/locales";
import type { Locale } from "./locale.ts";

/** What is wrong with a language's catalogue, a line for each fault. English is the measure. */
export function checkCatalogue(locale: Locale, catalogue: Messages, english: Messages): string[] {
  const categories = new Intl.PluralRules(locale).resolvedOptions().pluralCategories.toSorted().join(", ");
  const faults = Object.keys(catalogue)
    .filter((key) => !Object.hasOwn(english, key))
    .map((key) => `${key}: unknown key`);

  for (const [key, source] of Object.entries(english)) {
    const message = Object.hasOwn(catalogue, key) ? catalogue[key] : undefined;
    if (message === undefined) {
      faults.push(`${key}: missing`);
      continue;
    }
    const forms = formsOf(message);
    if (typeof message !== typeof source) faults.push(`${key}: plural forms on one side only`);
    else if (typeof message !== "string" && Object.keys(forms).toSorted().join(", ") !== categories)
      faults.push(`${key}: needs the plural forms ${categories}`);

    // A form for "one" may spell the number out ("once"), so it may do as any English form does.
    const allowed = new Set(Object.values(formsOf(source)).map(placeholdersOf));
    for (const [category, text] of Object.entries(forms)) {
      const expected = category === "other" ? [placeholdersOf(formsOf(source).other)] : [...allowed];
      if (!expected.includes(placeholdersOf(text)))
        faults.push(
          `${key}: has ${placeholdersOf(text) || "no placeholder"}, English ${expected.join(" or ")}`,
        );
    }
  }
  return faults;
}

const formsOf = (message: Message) => (typeof message === "string" ? { other: message } : message);

const placeholdersOf = (text: string) => [...new Set(text.match(/\{\w+\}/g))].toSorted().join(" ");
