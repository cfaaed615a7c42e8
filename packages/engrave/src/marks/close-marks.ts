import { reachOver } from "../bar/extent.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads, staffGeometryOf } from "../staves.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { BandPlace } from "../types/marks.ts";
import type { TickColumn } from "../types/measured.ts";
import { spannerBand } from "./spanners.ts";

/*
 * Ornaments and trills stand close over their notes, not where the highest note of the system lets their band begin.
 */

/**
 * The y on which a mark of that band may stand over these beats. Where it must stay in its band, because of a bend or
 * of what stands in a band between, that is above everything.
 */
export type CloseTop = (beats: BeatRange, band: number) => number;

/** Beats of one voice of a bar. */
interface BeatRange {
  readonly voiceIndex: number;
  readonly fromBeat: number;
  readonly toBeat: number;
}

export const closeTopLookup =
  (
    staffBar: StaffBarLayout,
    { kind, top, lineCount }: AlignedStaff,
    metrics: EngraveMetrics,
    px: number,
  ): CloseTop =>
  (beats, band) => {
    if (!drawsNoteheads(kind) || staffBar.bends.length > 0) return Number.NEGATIVE_INFINITY;
    const columns = staffBar.columns.map(({ column }) => column);
    const isOwn = (column: TickColumn) => holds(column, beats);
    const passed = columns.slice(columns.findIndex(isOwn), columns.findLastIndex(isOwn) + 1);
    const isBetween = (place: BandPlace, others: BeatRange) =>
      place.side === "above" && place.band < band && passed.some((column) => holds(column, others));
    const isCovered =
      staffBar.effects.bands.some((effect) =>
        isBetween(effect, { ...effect, fromBeat: effect.beatIndex, toBeat: effect.beatIndex }),
      ) || staffBar.spanners.spans.some((span) => isBetween(spannerBand(span.kind, span.variant), span));
    if (isCovered) return Number.NEGATIVE_INFINITY;
    const staff = staffGeometryOf(kind, lineCount, metrics);
    return top - reachOver(passed, { ...staffBar, columns }, staff, metrics) * px;
  };

const holds = ({ cells }: TickColumn, { voiceIndex, fromBeat, toBeat }: BeatRange): boolean =>
  cells.some(
    (cell) => cell.voiceIndex === voiceIndex && cell.beatIndex >= fromBeat && cell.beatIndex <= toBeat,
  );
