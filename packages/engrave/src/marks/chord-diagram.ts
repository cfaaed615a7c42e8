import { barredStrings, type Chord, showsDiagram } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { glyph, glyphHeight, line, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";

/** A chord's name over its fretboard, as far as the chord shows them. */
export function emitChordDiagram(request: ChordDiagramRequest): readonly Primitive[] {
  const { chord, x, y, metrics, pxPerSpace: px } = request;
  const layout = layoutOf(chord, metrics);
  const size = metrics.chordNameSize * px;
  const name = layout.hasName
    ? [text(chord.name, x + (layout.width * px) / 2, y + (layout.nameHeight * px) / 2, size, "middle")]
    : [];
  const { strings } = layout;
  if (strings.length === 0) return name;

  const gridWidth = layout.gridWidth * px;
  const fretColumn = layout.fretColumn * px;
  const left = x + (layout.width * px - gridWidth - fretColumn) / 2 + fretColumn;
  const nutY = y + (layout.nameHeight + layout.markHeight + metrics.chordDiagramPaddingY) * px;
  const fretHeight = metrics.chordDiagramFretSpacing * px;
  const stringX = (index: number) =>
    left + (strings.length - 1 - index) * metrics.chordDiagramStringSpacing * px;

  const firstFret = firstFretOf(chord);
  const rowOf = (fret: number) => fret - firstFret;
  const isInGrid = (fret: number) => fret > 0 && rowOf(fret) >= 0 && rowOf(fret) < FRETS;
  const rowY = (fret: number) => nutY + (rowOf(fret) + 0.5) * fretHeight;

  // The fretboard's glyphs have their origin in their middle.
  const markY = nutY - (layout.markHeight * px) / 2;
  const marks = strings.map((fret, index) => {
    if (fret < 0) return glyph("fretboardX", stringX(index), markY, px);
    if (fret === 0) return glyph("fretboardO", stringX(index), markY, px);
    return text(String(rowOf(fret) + 1), stringX(index), markY, size, "middle");
  });
  const stringLines = strings.map((_, index) =>
    line(stringX(index), nutY, stringX(index), nutY + FRETS * fretHeight, metrics.chordDiagramLineWidth * px),
  );
  const nut =
    firstFret > 1
      ? text(String(firstFret), left - metrics.chordDiagramPaddingX * px, nutY + fretHeight / 2, size, "end")
      : bar(left, nutY, gridWidth, metrics.chordDiagramNutHeight * px);
  const fretLines = Array.from({ length: FRETS + 1 }, (_, fret) => nutY + fret * fretHeight)
    .slice(firstFret > 1 ? 0 : 1)
    .map((fretY) => line(left, fretY, left + gridWidth, fretY, metrics.chordDiagramFretHeight * px));
  const dots = strings.flatMap((fret, index) =>
    isInGrid(fret) ? [glyph("fretboardFilledCircle", stringX(index), rowY(fret), px)] : [],
  );
  const barres = (chord.barreFrets ?? []).flatMap((fret) => {
    const [last, first] = barredStrings(strings, fret);
    if (first === last || !isInGrid(fret)) return [];
    const height = glyphHeight("fretboardFilledCircle") * px;
    return [bar(stringX(first), rowY(fret), stringX(last) - stringX(first), height)];
  });
  return [...name, ...marks, ...stringLines, nut, ...fretLines, ...dots, ...barres];
}

interface ChordDiagramRequest {
  readonly chord: Chord;
  /** The box's top left corner, in px. */
  readonly x: number;
  readonly y: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The box of a chord's name and diagram, in staff spaces. */
export function chordDiagramSize(
  chord: Chord,
  metrics: EngraveMetrics,
): { readonly width: number; readonly height: number } {
  const { width, height } = layoutOf(chord, metrics);
  return { width, height };
}

/** The frets that every diagram spans. */
const FRETS = 5;

export const showsChordName = ({ showName, name }: Chord): boolean => showName !== false && name !== "";

const firstFretOf = (chord: Chord): number => chord.firstFret ?? 1;

/** The parts of a chord's box, in staff spaces. */
function layoutOf(chord: Chord, metrics: EngraveMetrics) {
  const lineHeight = metrics.chordNameSize * 1.5;
  const hasName = showsChordName(chord);
  const hasDiagram = showsDiagram(chord);
  const nameWidth = hasName ? textWidth(chord.name, metrics.chordNameSize, metrics.textAdvanceRatios) : 0;
  const nameHeight = hasName ? lineHeight : 0;
  const strings = hasDiagram ? chord.strings! : [];
  const gridWidth = Math.max(0, strings.length - 1) * metrics.chordDiagramStringSpacing;
  /** The column of the first fret's number. */
  const fretColumn = hasDiagram && firstFretOf(chord) > 1 ? metrics.chordDiagramFretSpacing : 0;
  const diagramHeight =
    lineHeight + FRETS * metrics.chordDiagramFretSpacing + 2 * metrics.chordDiagramPaddingY;
  return {
    hasName,
    /** Highest string first. */
    strings,
    gridWidth,
    fretColumn,
    /** The row of open and muted strings. */
    markHeight: lineHeight,
    nameHeight,
    width: Math.max(gridWidth + fretColumn, nameWidth) + 2 * metrics.chordDiagramPaddingX,
    height: nameHeight + (hasDiagram ? diagramHeight : 0),
  };
}

const bar = (x: number, y: number, width: number, height: number): Primitive => ({
  kind: "rect",
  role: "main",
  x,
  y: y - height / 2,
  width,
  height,
  filled: true,
  thickness: 0,
});
