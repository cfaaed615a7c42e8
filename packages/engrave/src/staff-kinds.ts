import type { EngraveMetrics } from "./metrics.ts";
import type { StaffFilter, StaffGeometry, StaffKind, TrackStaves } from "./types/staff.ts";

export const drawsNoteheads = (kind: StaffKind): boolean => kind !== "tab";

/** Staff spaces between two lines of a staff. */
export function staffLineGap(kind: StaffKind, metrics: EngraveMetrics): number {
  return kind === "tab" ? metrics.tabLineGap : 1;
}

/** From the top line to the bottom line, in the unit of `lineGap`. */
export function staffHeight(lineCount: number, lineGap = 1): number {
  return Math.max(0, lineCount - 1) * lineGap;
}

/** How far bar lines reach beyond the staff, in staff spaces: on a single line they would have no length. */
export const barLineReach = (lineCount: number): number => (lineCount === 1 ? 1 : 0);

export function staffGeometryOf(kind: StaffKind, lineCount: number, metrics: EngraveMetrics): StaffGeometry {
  return { lineCount, lineGap: staffLineGap(kind, metrics), drawsNoteheads: drawsNoteheads(kind) };
}

/** The lines to draw, 0 being the top one. A slash staff shows only its middle. */
export function drawnStaffLines(kind: StaffKind, lineCount: number): number[] {
  if (kind === "slash") return [staffHeight(lineCount) / 2];
  return Array.from({ length: lineCount }, (_, line) => line);
}

/** How far below a tablature's lowest line its stems begin, to clear the frets on that line. */
export function tabRhythmOffset(metrics: EngraveMetrics): number {
  return metrics.tabTextSize / 2 + metrics.tabRhythmGap;
}

/** How far the effect bands of a tablature stand off its outer lines. */
function tabSymbolBase(metrics: EngraveMetrics): number {
  return metrics.tabTextSize / 2;
}

/** The same for any kind of staff: noteheads keep their own room. */
export function symbolBaseOf(kind: StaffKind, metrics: EngraveMetrics): number {
  return drawsNoteheads(kind) ? 0 : tabSymbolBase(metrics);
}

/** Whether an item meant for one staff of a track is drawn on this one. Slashes beside another staff have no items. */
export function drawsOnStaves(
  filter: StaffFilter,
  { staffKind, trackStaves }: { readonly staffKind: StaffKind; readonly trackStaves: TrackStaves },
): boolean {
  if (staffKind === "slash") return trackStaves === "slash";
  return filter === "both" || trackStaves !== "both" || staffKind === filter;
}
