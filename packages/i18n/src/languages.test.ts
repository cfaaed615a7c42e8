import { LANGUAGES, type Language, type Message, type MessageKey } from "@quavrelle/locales";
import { describe, expect, test } from "vitest";
import { checkCatalogue } from "./check-catalogue.ts";
import type { Locale } from "./locale.ts";
import { type MessageParams, render } from "./translator.ts";

/** What is different in each language. A new one adds its line. */
const EXPECTED: { readonly [locale in Locale]?: { dottedQuarter: string; noTextHas: RegExp } } = {
  en: { dottedQuarter: "Dotted Quarter Note", noTextHas: /["'\n]|\.\.\./ },
  ja: { dottedQuarter: "付点4 分音符", noTextHas: /[“”‘’–！-～\u3000]|\.\.\.|\n(?!OFF のときは、)/ },
  es: { dottedQuarter: "Negra con Puntillo", noTextHas: /["'’\n]|\.\.\./ },
  "pt-BR": { dottedQuarter: "Semínima Pontuada", noTextHas: /["'’«»!\n]|\.\.\./ },
  "zh-Hans": {
    dottedQuarter: "附点四分音符",
    noTextHas:
      /["'‘’！？；\n]|\.\.\.|\p{sc=Han}[A-Za-z\d]|[A-Za-z\d]\p{sc=Han}|[，：（）].*[,:()]|[,:()].*[，：（）]/u,
  },
};

/** Hints that name something in the window, and the text that stands there. */
const NAMED_IN_HINTS: readonly (readonly [hint: MessageKey, named: MessageKey])[] = [
  ["dialog.about.licensesHint", "dialog.licenses.title"],
  ["dialog.calibration.outcome.complete", "dialog.calibration.redo"],
  ["dialog.mcp.tokenWarningBody", "dialog.mcp.regenerate"],
  ["dialog.record.againFrom", "dialog.record.again"],
  ["dialog.settings.audioCommandsOptionsNote", "panel.audioCommand.durationMenu"],
  ["dialog.settings.audioHint", "audio.section.title"],
  ["dialog.settings.barFillHint", "panel.bottom.tab.warnings"],
  ["dialog.settings.displayHint", "dialog.settings.fretSpacing.scale"],
  ["dialog.settings.languageHint", "dialog.settings.system"],
  ["dialog.settings.soundDefaultsHint", "pedal.scope.setAppDefault"],
  ["panel.capture.reject.inputOff", "dialog.settings.audioInputEnable"],
];

const english = await LANGUAGES.en!();

describe.each(Object.keys(LANGUAGES) as Locale[])("%s", async (locale) => {
  const language = await LANGUAGES[locale]!();
  const t = (key: MessageKey, params?: MessageParams) => render(language.catalogue[key], locale, params);

  test("has every text, with its placeholders and plural forms", () => {
    expect(checkCatalogue(locale, language.catalogue, english.catalogue)).toEqual([]);
    expect(checkCatalogue(locale, language.desktop, english.desktop)).toEqual([]);
  });

  test.skipIf(locale === "en")("leaves no sentence in English", () => {
    const inEnglish = new Set(textsOf(english));
    expect(
      textsOf(language).filter((text) => inEnglish.has(text) && /\p{L}+ \p{L}+ \p{L}+/u.test(text)),
    ).toEqual([]);
  });

  test("keeps to its typography", () => {
    expect(textsOf(language).filter((text) => EXPECTED[locale]!.noTextHas.test(text))).toEqual([]);
  });

  test("calls things in its hints what they are called in the window", () => {
    expect(NAMED_IN_HINTS.filter(([hint, named]) => !t(hint).includes(t(named)))).toEqual([]);
  });

  test("marks the entries of the menus that ask for more", () => {
    const asks = (text: string) => text.endsWith("…");
    const entries = (Object.keys(english.catalogue) as MessageKey[]).filter((key) =>
      /^(menu|key)\./.test(key),
    );
    expect(entries.filter((key) => asks(t(key)) !== asks(render(english.catalogue[key], "en")))).toEqual([]);
  });

  test("composes texts in its own word order", () => {
    const parts = { duration: t("music.duration.quarter"), dot: t("music.dot") };
    expect(t("music.durationWithDot", parts)).toBe(EXPECTED[locale]!.dottedQuarter);
  });
});

function textsOf({ catalogue, desktop }: Language): string[] {
  const messages: Message[] = [...Object.values(catalogue), ...Object.values(desktop)];
  return messages.flatMap((message) => (typeof message === "string" ? message : Object.values(message)));
}
