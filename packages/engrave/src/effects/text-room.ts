import type { EngraveMetrics } from "../metrics.ts";
import { AboveBand } from "../types/bands.ts";
import type { Placement } from "../types/effects.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { tempoWidth } from "./tempo.ts";
import { TEXT_GAP } from "./text-blocks.ts";

/**
 * The width of a bar's beat texts side by side, for the band that needs most and goes on in the next bar. Centred
 * ones have made their beats wide enough.
 */
function beatTextWidth({ beatText }: MeasuredBar, next: MeasuredBar): number {
  if (beatText.placements.length === 0 || next.beatText.placements.length === 0) return 0;
  const widths = new Map<number, number>();
  for (const { band, width, align } of beatText.placements) {
    if (align === "center") continue;
    if (next.beatText.above[band]! > 0) widths.set(band, (widths.get(band) ?? 0) + width + TEXT_GAP);
  }
  return Math.max(0, ...widths.values());
}

/**
 * The width in staff spaces that a bar needs for what is written over it; 0 when all of it may run on over the next
 * one. Without a next bar it is the end of the system. Instructions to jump never leave their bar.
 * What belongs to the whole score stands over the first staff only.
 */
export function textRoom(
  bar: MeasuredBar,
  isFirstStaff: boolean,
  metrics: EngraveMetrics,
  next: MeasuredBar = bar,
): number {
  let room = beatTextWidth(bar, next);
  // A mark that is not the first must not be read as that of the next bar.
  if (isFirstStaff && (bar.tempo.marks.length > 1 || next.tempo.marks.length > 0)) {
    room = Math.max(room, tempoWidth(bar.tempo, metrics));
  }
  if (room > 0) room += bar.leftPad;
  if (!isFirstStaff) return room;
  const { section, navigation, barLines } = bar;
  const barLineWidth = (barLines.left?.width ?? 0) + barLines.right.width;
  if (navigation.width > 0) room = Math.max(room, barLineWidth + navigation.width);
  return section && next.section ? Math.max(room, barLineWidth + section.width + TEXT_GAP) : room;
}

const NO_BANDS: readonly number[] = [];

/** Whether a text over a bar may run on over the next one when the bar gets no more room than it needs. */
const overhangs = (
  { columns, rightPad }: MeasuredBar,
  { align, voiceIndex, beatIndex, width }: Placement,
) => {
  if (align !== "left") return false;
  const start = columns.findIndex(({ cells }) =>
    cells.some((cell) => !cell.isGrace && cell.voiceIndex === voiceIndex && cell.beatIndex === beatIndex),
  );
  return start >= 0 && columns.slice(start).reduce((room, column) => room + column.width, rightPad) < width;
};

/** The bands above whose texts may reach into the next bar. */
export function overhangingBands(bar: MeasuredBar, metrics: EngraveMetrics): readonly number[] {
  const { section, tempo, beatText, leftPad, minWidth } = bar;
  if (!section && tempo.marks.length === 0 && beatText.placements.length === 0) return NO_BANDS;
  const bands = beatText.placements.flatMap((text) => (overhangs(bar, text) ? text.band : []));
  if (section && section.width > minWidth) bands.push(AboveBand.section);
  if (tempo.marks.length > 0 && leftPad + tempoWidth(tempo, metrics) > minWidth) bands.push(AboveBand.tempo);
  return bands;
}
