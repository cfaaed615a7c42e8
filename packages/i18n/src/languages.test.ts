/*
 * Holds every language that has texts against English and against its own conventions. The cases
 * are built from the catalogues while the tests are being collected, which is why the texts are
 * awaited outside the tests. Most checks filter out the offending texts or keys and expect an
 * empty list, so a failure names the culprits. The last test turns to the source code and looks
 * for texts that nothing there mentions.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { LANGUAGES, type Language, type Message, type MessageKey } from "@quavrelle/locales";
import { describe, expect, test } from "vitest";
import { checkCatalogue } from "./check-catalogue.ts";
import type { Locale } from "./locale.ts";
import { type MessageParams, render } from "./translator.ts";

/** What is different in each language. A new one adds its line. */
const EXPECTED: {
  /**
   * `dottedQuarter` is the full text expected of a composed name, `noTextHas` matches what must
   * not occur in any text, and `endsItsOwnWay` matches keys excused from ending as English does.
   * The type lets a language be absent, but the tests below fail for one that has texts and no
   * line here.
   */
  readonly [locale in Locale]?: { dottedQuarter: string; noTextHas: RegExp; endsItsOwnWay?: RegExp };
} = {
  en: { dottedQuarter: "Dotted Quarter Note", noTextHas: /["'\n]|\.\.\./ },
  ja: {
    dottedQuarter: "付点4 分音符",
    noTextHas: /[“”‘’–！-～\u3000]|\.\.\.|\n(?!OFF のときは、)/,
    endsItsOwnWay:
      /^(validation|warning)\.|bravuraUse|mcpApproval\.intro|approval\.replaceDocument|calibration\.listening|announceOpen|samples\.note/,
  },
  es: { dottedQuarter: "Negra con Puntillo", noTextHas: /["'’\n]|\.\.\./ },
  "pt-BR": { dottedQuarter: "Semínima Pontuada", noTextHas: /["'’«»!\n]|\.\.\./ },
  "zh-Hans": {
    dottedQuarter: "附点四分音符",
    noTextHas:
      /["'‘’！？；\n]|\.\.\.|\p{sc=Han}[A-Za-z\d]|[A-Za-z\d]\p{sc=Han}|[，：（）].*[,:()]|[,:()].*[，：（）]/u,
  },
};

/** Texts that name something in the window without quoting it in English, and what stands there. */
const NAMED_IN_PASSING: readonly (readonly [text: MessageKey, named: MessageKey])[] = [
  ["dialog.about.licensesHint", "menu.help"],
  ["dialog.about.licensesHint", "dialog.licenses.title"],
  ["dialog.mcp.oldExtensionDetail", "dialog.settings.title"],
  ["dialog.mcp.oldExtensionDetail", "dialog.settings.tab.integration"],
  ["dialog.settings.audioBufferHint", "dialog.settings.audioBuffer.standard"],
  ["panel.capture.reject.inputOff", "dialog.settings.title"],
  ["panel.capture.reject.inputOff", "dialog.settings.tab.audio"],
  ["welcome.telemetry.body", "dialog.settings.tab.general"],
];

/**
 * English is the measure for the other languages and also supplies the keys and quoted names
 * below.
 */
const english = await LANGUAGES.en!();
const KEYS = Object.keys(english.catalogue) as MessageKey[];

/** Texts that quote a name, each with the keys under which English has that name. */
const QUOTED = KEYS.flatMap((text) =>
  Array.from(
    render(english.catalogue[text], "en").matchAll(/“([^”]+)”/g),
    ([, name]) => [text, ...KEYS.filter((key) => english.catalogue[key] === name)] as const,
  ),
)
  // The "Port" of that step is a field of another program, which speaks English.
  .filter(([text, ...named]) => named.length > 0 && text !== "dialog.mcp.desktopStep2");

describe.each(Object.keys(LANGUAGES) as Locale[])("%s", async (locale) => {
  const language = await LANGUAGES[locale]!();
  // Renders straight from this language's catalogue, without the translator's fallback, so English
  // can't stand in for a text unnoticed.
  const t = (key: MessageKey, params?: MessageParams) => render(language.catalogue[key], locale, params);

  test("has every text, with its placeholders and plural forms", () => {
    expect(checkCatalogue(locale, language.catalogue, english.catalogue)).toEqual([]);
    expect(checkCatalogue(locale, language.desktop, english.desktop)).toEqual([]);
  });

  if (locale !== "en")
    test("leaves no sentence in English", () => {
      // Short names may well be the same in both languages. Three words in a row, parted by single
      // spaces, are taken for a sentence.
      const inEnglish = new Set(textsOf(english));
      expect(
        textsOf(language).filter((text) => inEnglish.has(text) && /\p{L}+ \p{L}+ \p{L}+/u.test(text)),
      ).toEqual([]);
    });

  test("keeps to its typography", () => {
    expect(textsOf(language).filter((text) => EXPECTED[locale]!.noTextHas.test(text))).toEqual([]);
  });

  test("calls things in its texts what they are called in the window", () => {
    const naming = [...QUOTED, ...NAMED_IN_PASSING];
    // English may have one name under several keys, which other languages translate differently.
    // It is enough that the text contains one of them.
    expect(naming.filter(([text, ...named]) => !named.some((key) => t(text).includes(t(key))))).toEqual([]);
  });

  test("ends its texts as English does", () => {
    // Gives the closing mark, or undefined where a text ends without one, so two texts without a
    // mark agree. The ideographic full stop counts as a plain one.
    const endOf = (text: string) => /[.。?…:]$/.exec(text)?.[0].replace("。", ".");
    const keys = KEYS.filter((key) => !EXPECTED[locale]!.endsItsOwnWay?.test(key));
    expect(keys.filter((key) => endOf(t(key)) !== endOf(render(english.catalogue[key], "en")))).toEqual([]);
  });

  test("composes texts in its own word order", () => {
    // The parts are translated first and then inserted; the message itself decides which comes
    // first.
    const parts = { duration: t("music.duration.quarter"), dot: t("music.dot") };
    expect(t("music.durationWithDot", parts)).toBe(EXPECTED[locale]!.dottedQuarter);
  });
});

/** Every catalogue has these, although the window says the same in other words. */
const UNSHOWN: readonly MessageKey[] = ["common.add", "inspector.sum.bar", "inspector.sum.beat"];

test("every text is shown somewhere", () => {
  const root = join(import.meta.dirname, "../../..");
  // Tests and the catalogues themselves are left out, for a key named there is not thereby shown.
  const code = readdirSync(root, { recursive: true, encoding: "utf8" })
    .filter((path) => /\.tsx?$/.test(path) && !/node_modules|^(dist|locales|\.cache)\b|\.test\./.test(path))
    .map((path) => readFileSync(join(root, path), "utf8"))
    .join("\n");
  // Takes in any quoted string made of such characters, whether or not it serves as a key.
  const named = new Set(Array.from(code.matchAll(/"([\w.-]+)"/g), ([, key]) => key!));
  // Keys are also put together: `music.gm.${program}`, or of "music.slide" and a way to slide.
  const shapes = Array.from(
    code.matchAll(/`([a-z][\w-]*\.(?:[\w.-]|\$\{[^}`]*\})*)`/g),
    ([, key]) => new RegExp(`^${key!.replaceAll(".", "\\.").replaceAll(/\$\{[^}]*\}/g, "[\\w.-]+")}$`),
  );
  // A key counts as shown if it is quoted whole, if it is quoted without its last part
  // ("music.slide" covers "music.slide.x"), or if a template fits it: `music.gm.${program}` fits
  // "music.gm.5". The second way needs two dots, so a quoted "menu" does not cover "menu.file".
  const isShown = (key: string) =>
    named.has(key) ||
    named.has(key.replace(/(\..+)\.[^.]+$/, "$1")) ||
    shapes.some((shape) => shape.test(key));
  // Fails as well when a text listed as unshown comes into use. The list has to follow the order
  // of the catalogue.
  expect(KEYS.filter((key) => !isShown(key))).toEqual(UNSHOWN);
});

function textsOf({ catalogue, desktop }: Language): string[] {
  const messages: Message[] = [...Object.values(catalogue), ...Object.values(desktop)];
  // The plural forms of a message are checked as separate texts.
  return messages.flatMap((message) => (typeof message === "string" ? message : Object.values(message)));
}
