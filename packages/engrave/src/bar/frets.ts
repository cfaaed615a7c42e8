import { type BeatModel, harmonicPosition, isStringNote, type StringNoteModel } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { charClassOf, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { TiedNoteDisplay } from "../options.ts";
import { type LineGap, stringLine } from "../staves.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell, FretText } from "../types/measured.ts";

/**
 * What the tablature shows of a beat, string by string. Tied notes show their fret in parentheses at the head
 * of the bar when `display` says so, and wherever they are bent.
 */
export function fretsOf(beat: BeatModel, beatIndex: number, display: TiedNoteDisplay): readonly FretText[] {
  const frets: FretText[] = [];
  for (const note of beat.notes) {
    if (!isStringNote(note)) continue;
    const text = note.tiedToPrevious ? tiedText(note, beatIndex, display) : struckText(note);
    if (text === undefined) continue;
    frets.push({ string: note.string, text, suffix: note.tiedToPrevious ? undefined : suffixOf(note) });
  }
  return frets;
}

function struckText(note: StringNoteModel): string {
  const isNatural = note.harmonic?.type === "natural";
  const position = isNatural ? harmonicPosition(note) : undefined;
  const text = note.isDead ? "x" : fretText(position ?? note.fret);
  if (note.isGhost) return `(${text})`;
  return isNatural ? `<${text}>` : text;
}

function tiedText(note: StringNoteModel, beatIndex: number, display: TiedNoteDisplay): string | undefined {
  const isBent = note.bend?.type === "bend" || note.bend?.type === "bendRelease";
  const isShown = isBent || (display === "barHead" && beatIndex === 0);
  return isShown ? `(${fretText(note.fret)})` : undefined;
}

function suffixOf(note: StringNoteModel): string | undefined {
  if (note.trill) return `(${fretText(note.trill.fret)})`;
  const isTouched = note.harmonic?.type === "artificial" || note.harmonic?.type === "tap";
  const position = isTouched ? harmonicPosition(note) : undefined;
  return position === undefined ? undefined : `<${fretText(note.fret + position)}>`;
}

/** A fret as text: at most one digit behind the point, cut and not rounded. */
function fretText(fret: number): string {
  const [whole, fraction] = String(fret).split(".");
  return fraction ? `${whole}.${fraction[0]}` : whole!;
}

/** The frets of a cell whose body begins at x, with the holes that they need in the lines. */
export function emitFrets(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): { readonly primitives: readonly Primitive[]; readonly gaps: readonly LineGap[] } {
  const scale = px * (cell.isGrace ? metrics.graceScale : 1);
  const padding = metrics.tabNumberGap * px;
  const size = metrics.tabTextSize * scale;
  const primitives: Primitive[] = [];
  const gaps: LineGap[] = [];
  for (const fret of cell.frets) {
    const line = stringLine(fret.string, staff.lineCount);
    const y = staff.top + line * staff.lineGap;
    const left = x + fretOffset(fret, cell.fretAxisWidth, metrics) * scale;
    primitives.push(...emitFretText(fret.text, left, y, size, metrics));
    if (fret.suffix !== undefined) {
      const suffixX = left + fretSuffixOffset(fret, metrics) * scale;
      primitives.push(...emitFretText(fret.suffix, suffixX, y, size * metrics.graceScale, metrics));
    }
    gaps.push({ line, left: left - padding, right: left + fretRunWidth(fret, metrics) * scale + padding });
  }
  return { primitives, gaps };
}

/**
 * Fonts differ most in how wide the angle brackets of harmonics are: each stands in the middle of its own room, so that
 * no font pushes them into the line.
 */
function emitFretText(
  fret: string,
  left: number,
  y: number,
  size: number,
  metrics: EngraveMetrics,
): readonly Primitive[] {
  const pieces = fret.split(/([<>])/).filter(Boolean);
  if (pieces.length === 1) return [text(fret, left, y, size)];
  let x = left;
  return pieces.map((piece) => {
    const width = (fretTextWidth(piece, metrics) / metrics.tabTextSize) * size;
    x += width;
    return text(piece, x - width / 2, y, size, "middle");
  });
}

/** Where a text starts on an axis, on whose middle it is centred unless another voice's fret stands there. */
export const fretOffset = (fret: FretText, axisWidth: number, metrics: EngraveMetrics): number =>
  fret.beside?.left ?? (axisWidth - fretMainWidth(fret, metrics)) / 2;

/**
 * The frets of the voices that play at one moment. Different ones on one string stand side by side; the same fret lies
 * on itself.
 */
export function sideBySide(
  voices: readonly (readonly FretText[])[],
  axisWidth: number,
  metrics: EngraveMetrics,
): readonly (readonly FretText[])[] {
  if (voices.length < 2) return voices;
  const all = voices.flat();
  const placed: FretText[] = [];
  const place = (fret: FretText): FretText => {
    const onString = placed.filter(({ string }) => string === fret.string);
    const last = onString.at(-1)?.beside;
    const left = last
      ? last.left + last.width + 3 * metrics.tabNumberGap
      : fretOffset(fret, axisWidth, metrics);
    const beside = { left, width: fretRunWidth(fret, metrics) };
    const own = { ...fret, beside: onString.find((other) => isSameFret(other, fret))?.beside ?? beside };
    placed.push(own);
    return own;
  };
  const hasOther = (fret: FretText) =>
    all.some((other) => other.string === fret.string && !isSameFret(other, fret));
  return voices.map((frets) => frets.map((fret) => (hasOther(fret) ? place(fret) : fret)));
}

const isSameFret = (a: FretText, b: FretText): boolean => bareFret(a) === bareFret(b);

/** Without the brackets of ghost notes, ties and harmonics. */
const bareFret = ({ text }: FretText): string => text.replace(/[()<>]/g, "");

/** The text with its suffix. */
export function fretRunWidth(fret: FretText, metrics: EngraveMetrics): number {
  return fret.suffix === undefined
    ? fretMainWidth(fret, metrics)
    : fretSuffixOffset(fret, metrics) + fretTextWidth(fret.suffix, metrics) * metrics.graceScale;
}

/** Where a suffix starts: one digit behind the text. */
const fretSuffixOffset = (fret: FretText, metrics: EngraveMetrics): number =>
  fretMainWidth(fret, metrics) + digitAdvance(metrics);

/** Staff spaces taken by one digit of a fret. */
const digitAdvance = (metrics: EngraveMetrics): number =>
  metrics.tabTextSize * metrics.textAdvanceRatios.digit;

export const fretMainWidth = (fret: FretText, metrics: EngraveMetrics): number =>
  fretTextWidth(fret.text, metrics);

export function fretTextWidth(text: string, metrics: EngraveMetrics): number {
  let width = 0;
  for (const character of text) {
    if (character === "<" || character === ">") width += metrics.tabBracketAdvanceRatios.angle;
    else if (character === "(" || character === ")") width += metrics.tabBracketAdvanceRatios.paren;
    else width += metrics.textAdvanceRatios[charClassOf(character.codePointAt(0)!)];
  }
  return width * metrics.tabTextSize;
}
