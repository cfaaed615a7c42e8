import {
  DEFAULT_PAGE_TEXTS,
  type PageText,
  type PageTextAlign,
  type PageTextElement,
  type PageTextSlot,
  type SongModel,
} from "@quavrelle/model";
import { textWidth } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";

/** The song's texts for a place, without those that it hides. Only the header has texts by default. */
export const pageTextsOf = (song: SongModel, slot: PageTextSlot): readonly PrintedText[] =>
  [...(song.pageTexts ?? DEFAULT_PAGE_TEXTS), INSTRUCTIONS].filter(
    (text) => text.slot === slot && !text.hidden && !(slot === "header" && isSuppressed(text.element, song)),
  );

/** A text of the song's, or one that every song has. */
export type PrintedText = Omit<PageText, "element"> & { readonly element: PageTextElement | "instructions" };

/** The lines of a page text with the song's values; none when the song has nothing for it. */
export function pageLines(
  text: PrintedText,
  song: SongModel,
  size: number,
  maxWidth: number,
  metrics: EngraveMetrics,
  values?: TemplateValues,
): readonly PageLine[] {
  const align = text.align ?? "left";
  const filled = fillTemplate(text.template, song, values);
  return wrapLine(filled, size, maxWidth, metrics).map((line) => ({ text: line, align, size }));
}

/** A line above the score or at the foot of a page. Its size is in staff spaces. */
export interface PageLine {
  readonly text: string;
  readonly align: PageTextAlign;
  readonly size: number;
  /** Stands at the other end of the line before it. */
  readonly isBeside?: true;
}

/** How to play the song stands above it in every song: no file has a page text for it. */
const INSTRUCTIONS: PrintedText = {
  slot: "header",
  element: "instructions",
  template: "%INSTRUCTIONS%",
  align: "left",
};

/** Words and music by one person stand in one line, otherwise in two. */
function isSuppressed(element: PrintedText["element"], song: SongModel): boolean {
  const isSame = (song.words ?? "") === (song.music ?? "");
  if (element === "wordsAndMusic") return !isSame;
  return (element === "words" || element === "music") && isSame;
}

/** Puts a song's texts into a template such as "Words by %WORDS%". Empty when the song has none of them. */
function fillTemplate(template: string, song: SongModel, values = NO_VALUES): string {
  let fields = 0;
  let filled = 0;
  const text = template.replace(/%([A-Z0-9]+)%/g, (_, name: string) => {
    fields += 1;
    const field = FIELDS.get(name);
    const value = values[name] ?? (field && song[field]) ?? "";
    if (value.trim() === "") return "";
    filled += 1;
    return value;
  });
  return fields > 0 && filled === 0 ? "" : text.trim();
}

/** Values of placeholders that no song has, such as the page number. */
type TemplateValues = Readonly<Record<string, string>>;

const NO_VALUES: TemplateValues = {};

type TextField =
  | "title"
  | "subtitle"
  | "artist"
  | "album"
  | "words"
  | "music"
  | "tab"
  | "instructions"
  | "copyright"
  | "notices";

/** The song's field behind each placeholder. */
const FIELDS: ReadonlyMap<string, TextField> = new Map([
  ["TITLE", "title"],
  ["SUBTITLE", "subtitle"],
  ["ARTIST", "artist"],
  ["ALBUM", "album"],
  ["WORDS", "words"],
  ["MUSIC", "music"],
  ["TABBER", "tab"],
  ["INSTRUCTIONS", "instructions"],
  ["COPYRIGHT", "copyright"],
  ["COPYRIGHT1", "copyright"],
  ["COPYRIGHT2", "notices"],
]);

/**
 * Breaks a text into lines that fit, at its blanks. A word too wide for any line, as a sentence in Japanese is,
 * breaks between its characters.
 */
export function wrapLine(text: string, size: number, maxWidth: number, metrics: EngraveMetrics): string[] {
  const fits = (line: string) => textWidth(line, size, metrics.textAdvanceRatios) <= maxWidth;
  const lines: string[] = [];
  for (const paragraph of text.split(/\r\n|\r|\n/)) {
    let line = "";
    const append = (piece: string, glue: string) => {
      if (line !== "" && !fits(line + glue + piece)) {
        lines.push(line);
        line = piece;
      } else {
        line += line === "" ? piece : glue + piece;
      }
    };
    for (const word of paragraph.trim().split(/\s+/)) {
      if (fits(word)) {
        append(word, " ");
      } else {
        let glue = " ";
        for (const [character] of word.matchAll(CHARACTERS)) {
          append(character, glue);
          glue = "";
        }
      }
    }
    if (line !== "") lines.push(line);
  }
  return lines;
}

/** A character with the marks that belong on it. */
const CHARACTERS = /\P{M}\p{M}*|\p{M}+/gu;

/** Height of lines below one another, in staff spaces. */
export function linesHeight(lines: readonly PageLine[], gap: number): number {
  const rows = lines.filter((line) => !line.isBeside);
  return rows.reduce((height, { size }) => height + size, 0) + Math.max(0, rows.length - 1) * gap;
}

/** The left edge of a line between two edges, both of which it keeps while it can, the left one always. */
export function alignedX(align: PageTextAlign, width: number, left: number, right: number): number {
  const x = align === "left" ? left : align === "right" ? right - width : (left + right - width) / 2;
  return Math.max(left, Math.min(x, right - width));
}
