import type { PageText, PageTextAlign, PageTextElement, PageTextSlot, SongModel } from "@quavrelle/model";
import type { EngravedPage, Primitive } from "@quavrelle/paint";
import { text, textWidth } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";

/** A line above the score or at the foot of a page. Its size is in staff spaces. */
export interface PageLine {
  readonly text: string;
  readonly align: PageTextAlign;
  readonly size: number;
}

/** What songs without page texts of their own print above the score. */
const DEFAULT_PAGE_TEXTS: readonly PageText[] = [
  { slot: "header", element: "title", template: "%TITLE%", align: "center" },
  { slot: "header", element: "subtitle", template: "%SUBTITLE%", align: "center" },
  { slot: "header", element: "artist", template: "%ARTIST%", align: "center" },
  { slot: "header", element: "album", template: "%ALBUM%", align: "center" },
  { slot: "header", element: "words", template: "Words by %WORDS%", align: "left" },
  { slot: "header", element: "music", template: "Music by %MUSIC%", align: "right" },
  { slot: "header", element: "wordsAndMusic", template: "Words & Music by %MUSIC%", align: "right" },
];

type TextField =
  "title" | "subtitle" | "artist" | "album" | "words" | "music" | "tab" | "copyright" | "notices";

/** The song's field behind each placeholder. */
const FIELDS: ReadonlyMap<string, TextField> = new Map([
  ["TITLE", "title"],
  ["SUBTITLE", "subtitle"],
  ["ARTIST", "artist"],
  ["ALBUM", "album"],
  ["WORDS", "words"],
  ["MUSIC", "music"],
  ["TABBER", "tab"],
  ["COPYRIGHT", "copyright"],
  ["COPYRIGHT1", "copyright"],
  ["COPYRIGHT2", "notices"],
]);

/** Values of placeholders that no song has, such as the page number. */
type TemplateValues = Readonly<Record<string, string>>;

const NO_VALUES: TemplateValues = {};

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

/** A character with the marks that belong on it. */
const CHARACTERS = /\P{M}\p{M}*|\p{M}+/gu;

/**
 * Breaks a text into lines that fit, at its blanks. A word too wide for any line, as a sentence in Japanese is,
 * breaks between its characters.
 */
function wrapLine(text: string, size: number, maxWidth: number, metrics: EngraveMetrics): string[] {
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

/** Words and music by one person stand in one line, otherwise in two. */
function isSuppressed(element: PageTextElement, song: SongModel): boolean {
  const isSame = (song.words ?? "") === (song.music ?? "");
  if (element === "wordsAndMusic") return !isSame;
  return (element === "words" || element === "music") && isSame;
}

/** The song's texts for a place, without those that it hides. Only the header has texts by default. */
export const pageTextsOf = (song: SongModel, slot: PageTextSlot): readonly PageText[] =>
  (song.pageTexts ?? DEFAULT_PAGE_TEXTS).filter(
    (text) => text.slot === slot && !text.hidden && !(slot === "header" && isSuppressed(text.element, song)),
  );

/** The lines of a page text with the song's values; none when the song has nothing for it. */
export function pageLines(
  text: PageText,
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

/** Height of lines below one another, in staff spaces. */
export const linesHeight = (lines: readonly PageLine[], gap: number): number =>
  lines.reduce((height, { size }) => height + size, 0) + Math.max(0, lines.length - 1) * gap;

/** The left edge of a line between two edges, both of which it keeps while it can, the left one always. */
export function alignedX(align: PageTextAlign, width: number, left: number, right: number): number {
  const x = align === "left" ? left : align === "right" ? right - width : (left + right - width) / 2;
  return Math.max(left, Math.min(x, right - width));
}

/** What stands at the foot of a printed page. Staff spaces. */
interface FooterLayout {
  readonly lines: readonly PageLine[];
  readonly height: number;
}

/** The footer of a page, counted from 1. After the first page only the page number is printed. */
function measurePageFooter(
  song: SongModel,
  metrics: EngraveMetrics,
  maxWidth: number,
  pageNumber: number,
  pageCount: number,
): FooterLayout {
  const values = { PAGE: String(pageNumber), PAGES: String(pageCount) };
  const lines = pageTextsOf(song, "footer")
    .filter(({ element }) => pageNumber === 1 || element === "pageNumber")
    .flatMap((pageText) => pageLines(pageText, song, metrics.scoreInfoSize, maxWidth, metrics, values));
  const height = lines.length > 0 ? metrics.pageFooterGap + linesHeight(lines, metrics.scoreInfoLineGap) : 0;
  return { lines, height };
}

/** The room that every page keeps for its footer. */
function pageFooterHeight(
  song: SongModel,
  metrics: EngraveMetrics,
  maxWidth: number,
  pageCount: number,
): number {
  const last = Math.max(1, pageCount);
  return Math.max(
    measurePageFooter(song, metrics, maxWidth, 1, last).height,
    measurePageFooter(song, metrics, maxWidth, last, last).height,
  );
}

interface FooterRequest {
  readonly layout: FooterLayout;
  /** Pixels of the page. */
  readonly left: number;
  readonly right: number;
  readonly top: number;
  /** The room kept for footers, in staff spaces; the lines end at its bottom. */
  readonly bandHeight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

function emitPageFooter(request: FooterRequest): readonly Primitive[] {
  const { layout, left, right, top, bandHeight, metrics, pxPerSpace } = request;
  const spare = Math.max(0, bandHeight - layout.height);
  let y = top + (metrics.pageFooterGap + spare) * pxPerSpace;
  return layout.lines.map((line) => {
    const size = line.size * pxPerSpace;
    const width = textWidth(line.text, size, metrics.textAdvanceRatios);
    const center = y + size / 2;
    y += size + metrics.scoreInfoLineGap * pxPerSpace;
    return text(line.text, alignedX(line.align, width, left, right), center, size, "start", "scoreInfo");
  });
}

/** Staff spaces. */
export interface PageGeometry {
  readonly height: number;
  readonly margin: number;
  readonly footerHeight: number;
  readonly systemGap: number;
}

export interface PrintSetup {
  /** Pixels. */
  readonly pageHeight: number;
  readonly geometry: PageGeometry;
}

/** Of a system with its staves at their usual distances, and as close as their ink allows. Staff spaces. */
export interface SystemHeights {
  readonly usual: number;
  readonly least: number;
}

export interface SystemPlacement {
  readonly page: number;
  /** In staff spaces of the document. */
  readonly top: number;
  /** How close its staves stand: 0 is as usual, 1 as close as their ink allows. */
  readonly squeeze: number;
}

/** A page with its own primitives, header and footer, which count from the page's top. */
export interface EmittedPage extends Omit<EngravedPage, "begin" | "end"> {
  readonly primitives: readonly Primitive[];
}

const TOLERANCE = 1e-6;

/** The least and the widest gap between the systems of a full page, in usual gaps. */
const LEAST_GAP = 0.4;
const WIDEST_GAP = 3;

/** Undefined unless the score is laid out for printing, which needs a page height. */
export function printSetupOf(
  song: SongModel,
  options: EngraveOptions,
  systemCount: number,
  maxWidth: number,
): PrintSetup | undefined {
  if (options.layoutMode !== "print") return undefined;
  const { pageHeight, metrics } = options;
  if (pageHeight === undefined || !Number.isFinite(pageHeight) || pageHeight <= 0) {
    throw new Error(`engrave: the layout mode "print" needs a positive pageHeight, not ${pageHeight}`);
  }
  const geometry = {
    height: pageHeight / pixelsPerSpace(options),
    margin: metrics.pageMargin,
    footerHeight: pageFooterHeight(song, metrics, maxWidth, systemCount),
    systemGap: metrics.systemGap,
  };
  return { pageHeight, geometry };
}

/** The height that a page has for music. */
const roomOf = ({ height, margin, footerHeight }: PageGeometry): number => height - 2 * margin - footerHeight;

/** The part of its size at which the tallest system fits on a page; 1 when all do. */
export function pageShare(geometry: PageGeometry, heights: readonly SystemHeights[]): number {
  const tallest = Math.max(0, ...heights.map(({ least }) => least));
  const room = roomOf(geometry);
  if (tallest <= room + TOLERANCE) return 1;
  // Margins and footer shrink as well, but never leave less than nothing.
  return (geometry.height / (geometry.height - room + tallest)) * 0.999;
}

/**
 * Stacks the first systems that fit into the room below a top. Where one more fits by it, their staves move together,
 * and then the systems. What is left of the page widens the gaps; on the last page only where it is nearly full.
 */
function fillPage(
  heights: readonly SystemHeights[],
  page: number,
  top: number,
  room: number,
  systemGap: number,
): SystemPlacement[] {
  let usual = 0;
  let least = 0;
  let count = 0;
  for (const height of heights) {
    if (least + height.least + count * LEAST_GAP * systemGap > room + TOLERANCE) break;
    least += height.least;
    usual += height.usual;
    count += 1;
  }
  const gaps = count - 1;
  const missing = usual + gaps * systemGap - room;
  const squeeze = missing > 0 && usual > least ? Math.min(1, missing / (usual - least)) : 0;
  const fillingGap = (room - usual + squeeze * (usual - least)) / gaps;
  const widestGap = WIDEST_GAP * systemGap;
  const isLast = count === heights.length;
  const gap = isLast && fillingGap > widestGap ? systemGap : Math.min(fillingGap, widestGap);
  let cursor = top;
  return heights.slice(0, count).map((height) => {
    const placement = { page, top: cursor, squeeze };
    cursor += height.usual - squeeze * (height.usual - height.least) + gap;
    return placement;
  });
}

/**
 * Puts systems on pages, none of which may be taller than a page. The first page begins with the header: a system
 * that finds no room below it starts on the second.
 */
export function placeSystems(
  geometry: PageGeometry,
  headerHeight: number,
  heights: readonly SystemHeights[],
): readonly SystemPlacement[] {
  const placements: SystemPlacement[] = [];
  for (let page = 0; placements.length < heights.length; page += 1) {
    const header = page === 0 ? headerHeight : 0;
    const top = page * geometry.height + geometry.margin + header;
    const rest = heights.slice(placements.length);
    placements.push(...fillPage(rest, page, top, roomOf(geometry) - header, geometry.systemGap));
  }
  return placements;
}

/** The printed pages with their footers, the first one with the header. */
export function emitPages(
  song: SongModel,
  options: EngraveOptions,
  { pageHeight, geometry }: PrintSetup,
  placements: readonly SystemPlacement[],
  maxWidth: number,
  header: readonly Primitive[],
): readonly EmittedPage[] {
  const { metrics, width } = options;
  const pxPerSpace = pixelsPerSpace(options);
  const margin = geometry.margin * pxPerSpace;
  const count = (placements.at(-1)?.page ?? -1) + 1;
  return Array.from({ length: count }, (_, index) => {
    const footer = emitPageFooter({
      layout: measurePageFooter(song, metrics, maxWidth, index + 1, count),
      left: margin,
      right: width - margin,
      top: pageHeight - margin - geometry.footerHeight * pxPerSpace,
      bandHeight: geometry.footerHeight,
      metrics,
      pxPerSpace,
    });
    return {
      index,
      y: index * pageHeight,
      height: pageHeight,
      firstSystem: Math.max(
        0,
        placements.findIndex(({ page }) => page === index),
      ),
      systemCount: placements.filter(({ page }) => page === index).length,
      primitives: index === 0 ? [...header, ...footer] : footer,
    };
  });
}
