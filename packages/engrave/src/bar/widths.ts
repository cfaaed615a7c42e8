import type { BeatModel } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { smallHeadsSpan } from "../bends/helper-span.ts";
import { slideMarkWidth } from "../links/slide-marks.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { restGlyph } from "../rhythm/rests.ts";
import type { ColumnCell, FretText } from "../types/columns.ts";
import type { StaffBeat } from "../types/staff-beat.ts";
import { dotsShiftOf, dotsWidthOf } from "./dots.ts";
import { fretOffset, fretRunWidth } from "./frets.ts";

/** The room that a beat's notes take themselves, in staff spaces. */
export function bodyWidthOf(
  isRest: boolean,
  frets: readonly FretText[],
  axisWidth: number,
  staffBeat: StaffBeat | undefined,
  metrics: EngraveMetrics,
): number {
  if (isRest) return metrics.minColumnWidth;
  if (staffBeat) {
    const { prefixWidth, accidentalWidth, headWidth, suffixWidth } = staffBeat;
    return prefixWidth + accidentalWidth + headWidth + suffixWidth || metrics.minColumnWidth;
  }
  if (frets.length === 0) return metrics.minColumnWidth;
  let width = 0;
  for (const fret of frets) {
    width = Math.max(width, fretOffset(fret, axisWidth, metrics) + fretRunWidth(fret, metrics));
  }
  return width;
}

/** Room for a strum, or for a slide into the notes, before the beat. */
export function leadingWidthOf(beat: BeatModel, metrics: EngraveMetrics): number {
  const strum = beat.strum ? metrics.strumArrowSize + metrics.preNoteGap : 0;
  const slidesIn = beat.notes.some((note) => note.slide?.in);
  return slidesIn ? strum + metrics.slideWidth : strum;
}

/** What must be seen of a tie or a slur, in staff spaces. */
const LEAST_ARC = 1.5;

/**
 * Room for what leads on from the notes of a beat: for its ties and slurs, and for a slide that ends before the next
 * beat, at its accidentals or in the air.
 */
export function linkWidthOf(
  beat: BeatModel,
  isTiedToNext: boolean,
  nextStaffBeat: StaffBeat | undefined,
  metrics: EngraveMetrics,
): number {
  const endsAtSigns = nextStaffBeat && nextStaffBeat.prefixWidth + nextStaffBeat.accidentalWidth > 0;
  let width = isTiedToNext ? LEAST_ARC : 0;
  for (const { slide, hammerPullToNext } of beat.notes) {
    if (hammerPullToNext) width = Math.max(width, LEAST_ARC);
    if (!slide?.out) continue;
    const leadsToNext = slide.out === "shift" || slide.out === "legato";
    if (!leadsToNext) width = Math.max(width, slideMarkWidth(slide.out, metrics) + 2 * metrics.onNoteGap);
    else width = Math.max(width, endsAtSigns ? metrics.slideWidth : LEAST_ARC);
  }
  return width;
}

/** After a flag, in staff spaces. */
const FLAG_GAP = 0.15;

/** The notes with a flag that stands right of them. */
function flaggedWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  if (!cell.hasFlagBeside) return cell.bodyWidth;
  const scale = cell.isGrace ? metrics.graceScale : 1;
  return cell.bodyWidth + glyphAdvance("flag8thUp") * scale + FLAG_GAP;
}

/** All that a cell needs from where its body begins. */
export function cellWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  const dotted = cell.notesWidth + dotsShiftOf(cell, metrics) + dotsWidthOf(cell, metrics);
  return Math.max(
    cell.contentWidth,
    dotted + cell.linkWidth,
    flaggedWidthOf(cell, metrics),
    smallHeadsSpan(cell, metrics),
  );
}

/** The part of it that is drawn on: the least that keeps the next beat off. */
export function cellInkWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  const body = cell.isRest
    ? cell.prefixWidth + glyphAdvance(restGlyph(cell.duration))
    : Math.max(cell.notesWidth, flaggedWidthOf(cell, metrics));
  return Math.max(body + dotsWidthOf(cell, metrics) + cell.linkWidth, smallHeadsSpan(cell, metrics));
}
