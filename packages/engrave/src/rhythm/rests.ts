import type { BarModel, NoteValue } from "@quavrelle/model";
import { type GlyphName, type GlyphPrimitive, glyphAdvance, glyphMetrics } from "@quavrelle/paint";
import { glyph } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads } from "../staff-kinds.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";
import type { StaffGeometry } from "../types/staff.ts";

/*
 * Rests are placed in staff lines down from the top line: 0 is the top line, 0.5 the space below it.
 */

/** A piece of a staff's height, in staff lines. */
export interface LineSpan {
  readonly top: number;
  readonly bottom: number;
}

const REST_GLYPHS: Readonly<Record<NoteValue, GlyphName>> = {
  whole: "restWhole",
  half: "restHalf",
  quarter: "restQuarter",
  eighth: "rest8th",
  sixteenth: "rest16th",
  thirtySecond: "rest32nd",
  sixtyFourth: "rest64th",
};

export const restGlyph = (duration: NoteValue): GlyphName => REST_GLYPHS[duration];

/** A whole rest hangs from the line above the middle, where the staff has one. */
function wholeRestRaise(duration: NoteValue, lineCount: number, hasNoteheads: boolean): number {
  return duration === "whole" && hasNoteheads && lineCount !== 1 && lineCount !== 3 ? -1 : 0;
}

/** The line on which a rest's glyph has its origin, before any offset. */
export function restBaseLine(duration: NoteValue, staff: StaffGeometry): number {
  return (
    Math.max(0, staff.lineCount - 1) / 2 + wholeRestRaise(duration, staff.lineCount, staff.drawsNoteheads)
  );
}

/** The ink of a rest. */
export function restSpan(cell: ColumnCell, staff: StaffGeometry): LineSpan {
  const { bbox } = glyphMetrics(restGlyph(cell.duration));
  const base = restBaseLine(cell.duration, staff) + cell.restOffset;
  return { top: base + bbox.y0 / staff.lineGap, bottom: base + bbox.y1 / staff.lineGap };
}

/** Where a rest starts out in a bar of several voices: odd voices above the middle, even ones below. */
export function restOffsetOf(voiceIndex: number, voiceCount: number, metrics: EngraveMetrics): number {
  if (voiceCount <= 1) return 0;
  const distance = (Math.floor(voiceIndex / 2) + 1) * metrics.voiceRestOffset;
  return voiceIndex % 2 === 0 ? -distance : distance;
}

const NO_VOICES: ReadonlySet<number> = new Set();

/** The voices that only rest while another one plays. */
export function uselessRestVoices(bar: BarModel): ReadonlySet<number> {
  const resting = bar.voices.map((voice) => voice.beats.every((beat) => beat.isRest));
  if (resting.every(Boolean)) return NO_VOICES;
  return new Set(
    resting.flatMap((rests, index) => (rests && bar.voices[index]!.beats.length > 0 ? [index] : [])),
  );
}

/** No voice of the bar has a beat. */
export const isEmptyBar = (bar: BarModel): boolean => bar.voices.every((voice) => voice.beats.length === 0);

/** The whole rest of a bar without beats, centred in the bar. */
export function emitEmptyBarRest(bar: AlignedBar, staff: AlignedStaff, pxPerSpace: number): GlyphPrimitive {
  const line = restBaseLine("whole", { ...staff, drawsNoteheads: drawsNoteheads(staff.kind) });
  const x = bar.middleX - (glyphAdvance("restWhole") / 2) * pxPerSpace;
  return glyph("restWhole", x, staff.top + line * staff.lineGap, pxPerSpace);
}
