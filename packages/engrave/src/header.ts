import {
  type Chord,
  isSameList,
  midiToneName,
  type SongModel,
  showsDiagram,
  TRACK_PRESETS,
  type TrackModel,
  trackChords,
} from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { text, textWidth } from "./draw.ts";
import { chordDiagramSize, emitChordDiagram } from "./marks/chord-diagram.ts";
import type { EngraveMetrics } from "./metrics.ts";
import {
  alignedX,
  linesHeight,
  type PageLine,
  type PrintedText,
  pageLines,
  pageTextsOf,
  wrapLine,
} from "./page-texts.ts";
import { briefName } from "./system/brackets.ts";

/**
 * The song's page texts, the tunings and the chords of the shown tracks; of all tracks when none is shown. A part also
 * bears the name of its instrument.
 */
export function measureScoreHeader(
  song: SongModel,
  metrics: EngraveMetrics,
  maxWidth: number,
  includeText: boolean,
  trackIndexes: readonly number[],
  isPart = false,
): HeaderLayout {
  const indexes = trackIndexes.length > 0 ? new Set(trackIndexes) : song.tracks.keys();
  const tracks = [...indexes].flatMap((index) => song.tracks[index] ?? []);
  const names = isPart ? wrapLine(tracks[0]!.name, metrics.scoreInfoSize, maxWidth, metrics) : [];
  const lines = [
    ...(includeText ? headerLines(song, metrics, maxWidth) : []),
    ...names.map((name): PageLine => ({ text: name, align: "left", size: metrics.scoreInfoSize })),
  ];
  const chords = song.chordDiagramsOnTop === false ? [] : collectChords(tracks);
  const tunings = song.displayTuning === false ? [] : tuningLines(tracks);
  if (lines.length + chords.length + tunings.length === 0) return NO_HEADER;

  const { scoreInfoLineGap, tuningTextSize, tuningChordGap, scoreHeaderGap } = metrics;
  const tuningHeight = tunings.length * (tuningTextSize + scoreInfoLineGap);
  const chordRows = chordRowsOf(chords, maxWidth, metrics);
  const rowsHeight = chordRows.reduce((sum, row) => sum + row.height + scoreInfoLineGap, 0);
  const chordsHeight =
    rowsHeight + (tunings.length > 0 && chords.length > 0 ? tuningChordGap - scoreInfoLineGap : 0);
  const height = linesHeight(lines, scoreInfoLineGap) + tuningHeight + chordsHeight + scoreHeaderGap;
  return { lines, chordRows, tunings, height };
}

/** What stands above the first system. Staff spaces. */
export interface HeaderLayout {
  readonly lines: readonly PageLine[];
  /** The chords whose diagrams are shown, row by row. */
  readonly chordRows: readonly ChordRow[];
  readonly tunings: readonly string[];
  readonly height: number;
}

const NO_HEADER: HeaderLayout = { lines: [], chordRows: [], tunings: [], height: 0 };

function headerLines(song: SongModel, metrics: EngraveMetrics, maxWidth: number): readonly PageLine[] {
  const linesOf = (pageText: PrintedText) => {
    const size = pageText.element === "title" ? metrics.scoreTitleSize : metrics.scoreInfoSize;
    return pageLines(pageText, song, size, maxWidth, metrics);
  };
  const pageTexts = pageTextsOf(song, "header").filter(({ element }) => !FOOTER_ELEMENTS.has(element));
  const widthOf = (line: PageLine) => textWidth(line.text, line.size, metrics.textAdvanceRatios);
  return pageTexts.flatMap((pageText, index) => {
    const lines = linesOf(pageText);
    const above = pageTexts[index - 1];
    if (above?.element !== "words" || pageText.element !== "music" || lines.length !== 1) return lines;
    const [own] = lines as [PageLine];
    const words = linesOf(above);
    const isBeside =
      words.length === 1 &&
      words[0]!.align === "left" &&
      own.align === "right" &&
      widthOf(words[0]!) + widthOf(own) + CREDITS_GAP <= maxWidth;
    return isBeside ? [{ ...own, isBeside }] : lines;
  });
}

/** Between who wrote the words and who the music, when they share a line. Staff spaces. */
const CREDITS_GAP = 4;

/** Page texts of files that belong to the foot of a page wherever they are put. */
const FOOTER_ELEMENTS: ReadonlySet<string> = new Set(["copyright", "copyright2", "pageNumber"]);

/**
 * The tuning of the first track that needs one: "Drop D (D A D G B E), capo 2", or the notes alone. Then those of the
 * tracks that differ from it, with their names: "Gtr. 2: Drop D, capo 2".
 */
function tuningLines(tracks: readonly TrackModel[]): readonly string[] {
  const [first, ...others] = tracks.filter(needsTuning).map(withSoundingTuning);
  if (!first) return [];
  const notesOf = ({ tuning = [] }: TrackModel) => tuning.map(midiToneName).join(" ");
  const nameOf = ({ tuningName = "" }: TrackModel) => {
    const name = tuningName.trim();
    return name === UNNAMED_TUNING ? "" : name;
  };
  const capoOf = ({ capo }: TrackModel) => (capo ? `, capo ${capo}` : "");
  const name = nameOf(first);
  const differing = others
    .filter((track) => !isExpectedTuning(track, first))
    .map((track) => `${shownName(track)}: ${nameOf(track) || notesOf(track)}${capoOf(track)}`);
  // Tracks of one name need only one line.
  return [(name ? `${name} (${notesOf(first)})` : notesOf(first)) + capoOf(first), ...new Set(differing)];
}

/** Whether a track's frets are read from the page: from its tablature, or from chord names or slashes behind a capo. */
function needsTuning(track: TrackModel): boolean {
  if (track.isPercussion || !track.tuning?.length) return false;
  if (track.showTablature !== false) return true;
  if (!track.capo) return false;
  const hasSlashesAlone = track.showSlash === true && track.showStandardNotation === false;
  return hasSlashesAlone || trackChords(track).size > 0;
}

/** Transposed strings sound as if they were tuned otherwise; octaves make no difference to their names. */
function withSoundingTuning(track: TrackModel): TrackModel {
  const { transposition = 0, tuningName: _, ...unnamed } = track;
  if (transposition % 12 === 0) return track;
  return { ...unnamed, tuning: track.tuning!.map((open) => open - transposition) };
}

/** What Guitar Pro calls a tuning that has no name: its notes tell more. */
const UNNAMED_TUNING = "Custom";

/** Whether nobody needs to be told a tuning: it is that of the first track or, with other strings, the usual one. */
function isExpectedTuning({ tuning = [], capo = 0 }: TrackModel, first: TrackModel): boolean {
  if (tuning.length === first.tuning!.length) {
    return isSameList(tuning, first.tuning!) && capo === (first.capo ?? 0);
  }
  return capo === 0 && USUAL_TUNINGS.some((usual) => isSameList(usual, tuning));
}

const USUAL_TUNINGS: readonly (readonly number[])[] = [
  TRACK_PRESETS.standard.tuning,
  TRACK_PRESETS.sevenString.tuning,
  TRACK_PRESETS.bass.tuning,
];

const shownName = ({ name, shortName }: TrackModel): string => shortName?.trim() || briefName(name, 16);

interface ChordRow {
  readonly chords: readonly { readonly chord: Chord; readonly x: number }[];
  readonly height: number;
}

/** Puts chords side by side into as many rows as they need. */
function chordRowsOf(
  chords: readonly Chord[],
  maxWidth: number,
  metrics: EngraveMetrics,
): readonly ChordRow[] {
  const rows: { chords: { chord: Chord; x: number }[]; height: number }[] = [];
  let x = 0;
  for (const chord of chords) {
    const { width, height } = chordDiagramSize(chord, metrics);
    if (x === 0 || x + width > maxWidth) {
      rows.push({ chords: [], height: 0 });
      x = 0;
    }
    const row = rows.at(-1)!;
    row.chords.push({ chord, x });
    row.height = Math.max(row.height, height);
    // Without a gap the marks over two diagrams would read as those of one.
    x += width + metrics.chordDiagramStringSpacing;
  }
  return rows;
}

/** Every chord of the tracks once, as it first comes, without those that have no diagram or hide it there. */
function collectChords(tracks: readonly TrackModel[]): readonly Chord[] {
  const chords = new Map<string, Chord>();
  for (const track of tracks) {
    for (const [key, chord] of trackChords(track)) if (!chords.has(key)) chords.set(key, chord);
  }
  return [...chords.values()].filter(showsDiagram);
}

/** Draws the header: its lines, the tuning and the chord diagrams. */
export function emitScoreHeader(request: HeaderRequest): readonly Primitive[] {
  const { layout, left, top, metrics, pxPerSpace: px } = request;
  const primitives: Primitive[] = [];
  let y = top;
  for (const line of layout.lines) {
    const height = (line.size + metrics.scoreInfoLineGap) * px;
    if (line.isBeside) y -= height;
    primitives.push(emitLine(line, y, request));
    y += height;
  }
  for (const tuning of layout.tunings) {
    const size = metrics.tuningTextSize * px;
    primitives.push(text(tuning, left, y + size / 2, size, "start", "scoreInfo"));
    y += size + metrics.scoreInfoLineGap * px;
  }
  if (layout.tunings.length > 0) y += (metrics.tuningChordGap - metrics.scoreInfoLineGap) * px;
  for (const { chords, height } of layout.chordRows) {
    for (const { chord, x } of chords) {
      primitives.push(...emitChordDiagram({ chord, x: left + x * px, y, metrics, pxPerSpace: px }));
    }
    y += (height + metrics.scoreInfoLineGap) * px;
  }
  return primitives;
}

interface HeaderRequest {
  readonly layout: HeaderLayout;
  /** Pixels; `top` counts from the first system's top. */
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** A line of the header, anchored where it is aligned, so that another font keeps it there. */
function emitLine(line: PageLine, y: number, { left, right, metrics, pxPerSpace }: HeaderRequest): Primitive {
  const size = line.size * pxPerSpace;
  const width = textWidth(line.text, size, metrics.textAdvanceRatios);
  const center = y + size / 2;
  if (line.align === "left" || width > right - left) {
    const x = alignedX(line.align, width, left, right);
    return text(line.text, x, center, size, "start", "scoreInfo");
  }
  return line.align === "center"
    ? text(line.text, (left + right) / 2, center, size, "middle", "scoreInfo")
    : text(line.text, right, center, size, "end", "scoreInfo");
}
