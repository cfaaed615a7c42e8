import { isSameList } from "@quavrelle/model";
import type { Reach } from "../bar/extent.ts";
import { keySignatureRise, prefixReach } from "../bar/prefix.ts";
import { overhangingBands } from "../effects/text-room.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffLineGap } from "../staff-kinds.ts";
import type { LayoutInput } from "../types/aligned.ts";
import { AboveBand, type PackedBands, type StaffBandExtent } from "../types/bands.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { markUsage, packStaff, staffExtent, withoutSharedBands } from "./bands.ts";
import { multiRestNumberBand } from "./multi-rest.ts";

/** One staff of a system with the bands around it, in staff spaces. */
export interface PackedStaff {
  readonly trackIndex: number;
  readonly extent: StaffBandExtent;
  readonly above: PackedBands;
  readonly below: PackedBands;
  /** How far its clefs, key signatures and bar lines reach. */
  readonly signatures: Reach;
  /** By the position of each bar in the system. */
  readonly bars: readonly MeasuredBar[];
}

/** With room for notes that reach this far above the staff. */
function withNotesBand(extent: StaffBandExtent, height: number): StaffBandExtent {
  if (height <= extent.above[AboveBand.notes]!) return extent;
  return { ...extent, above: extent.above.with(AboveBand.notes, height) };
}

/** Makes room above the staff for the counts of multi-bar rests. */
function withMultiRests(
  extent: StaffBandExtent,
  positions: readonly number[],
  lineGap: number,
): StaffBandExtent {
  if (positions.length === 0) return extent;
  for (const position of positions) markUsage(extent.aboveUsage, AboveBand.notes, position);
  return withNotesBand(extent, multiRestNumberBand(lineGap));
}

/** Bar numbers stand over the ends of key signatures: those count as notes there. */
function withNumberedSignatures(
  extent: StaffBandExtent,
  measurements: readonly MeasuredBar[],
  bars: readonly number[],
): StaffBandExtent {
  let rise = 0;
  for (const [position, bar] of bars.entries()) {
    const { prefix, barNumber } = measurements[bar]!;
    const isNumbered = position === 0 ? barNumber.atSystemHead : barNumber.inSystem;
    if (!prefix || !isNumbered || (position > 0 && !prefix.keySignatureInSystem)) continue;
    const own = keySignatureRise(prefix);
    if (own > 0) markUsage(extent.aboveUsage, AboveBand.notes, position);
    rise = Math.max(rise, own);
  }
  return withNotesBand(extent, rise);
}

/** Keeps what stands in a bar out of the way of a text that runs on from the bar before. */
function markLongTexts(
  { aboveUsage }: StaffBandExtent,
  measurements: readonly MeasuredBar[],
  bars: readonly number[],
  metrics: EngraveMetrics,
): void {
  for (const [position, bar] of bars.entries()) {
    for (const band of overhangingBands(measurements[bar]!, metrics)) {
      markUsage(aboveUsage, band, position + 1);
    }
  }
}

/** What a staff was packed for last. */
interface KnownStaff {
  readonly bars: readonly number[];
  readonly multiRests: readonly number[];
  readonly isFirst: boolean;
  readonly packed: Omit<PackedStaff, "trackIndex">;
}

/** By the measurements of a whole staff. */
const knownStaves = new WeakMap<readonly MeasuredBar[], KnownStaff>();

/** The bands around each staff of a system. */
export function packStaves(input: LayoutInput, bars: readonly number[]): readonly PackedStaff[] {
  const { metrics, staffKinds, lineCounts } = input;
  const multiRests = [...bars.keys()].filter((position) => input.multiRest.groupOf[bars[position]!]);
  return input.measurements.map((measurements, index) => {
    const trackIndex = input.visibleTracks[index]!;
    const isFirst = index === 0;
    const known = knownStaves.get(measurements);
    if (
      known?.isFirst === isFirst &&
      isSameList(known.bars, bars) &&
      isSameList(known.multiRests, multiRests)
    ) {
      return { trackIndex, ...known.packed };
    }

    const kind = staffKinds[index]!;
    const all = staffExtent(measurements, bars);
    markLongTexts(all, measurements, bars, metrics);
    const shown = isFirst ? withNumberedSignatures(all, measurements, bars) : withoutSharedBands(all);
    const extent = withMultiRests(shown, multiRests, staffLineGap(kind, metrics));
    const own = bars.map((bar) => measurements[bar]!);
    const packed = {
      extent,
      ...packStaff(extent, kind, metrics),
      signatures: prefixReach(
        own.map((bar) => bar.prefix),
        lineCounts[index]!,
      ),
      bars: own,
    };
    knownStaves.set(measurements, { bars, multiRests, isFirst, packed });
    return { trackIndex, ...packed };
  });
}
