import { isSameList } from "@quavrelle/model";
import { keySignatureRise, prefixReach } from "../bar/prefix.ts";
import { overhangingBands } from "../effects/text-room.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffHeight, staffLineGap } from "../staff-kinds.ts";
import type { AlignedStaff, LayoutInput } from "../types/aligned.ts";
import { AboveBand, type StaffBandExtent } from "../types/bands.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { markUsage, packStaff, scaleBands, staffExtent, withoutSharedBands } from "./bands.ts";
import { hookReach } from "./brackets.ts";
import { inkDistance, type PackedStaff } from "./ink-distance.ts";
import { multiRestNumberBand } from "./multi-rest.ts";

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
function packStaves(input: LayoutInput, bars: readonly number[]): readonly PackedStaff[] {
  const { metrics, staffKinds } = input;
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
    const own = staffExtent(measurements, bars);
    markLongTexts(own, measurements, bars, metrics);
    const shown = isFirst ? withNumberedSignatures(own, measurements, bars) : withoutSharedBands(own);
    const extent = withMultiRests(shown, multiRests, staffLineGap(kind, metrics));
    const packed = {
      extent,
      ...packStaff(extent, kind, metrics),
      bars: bars.map((bar) => measurements[bar]!),
    };
    knownStaves.set(measurements, { bars, multiRests, isFirst, packed });
    return { trackIndex, ...packed };
  });
}

/**
 * Stacks the staves with the bands around them. `squeeze` takes them from their usual distances (0) to those that
 * their ink needs (1).
 */
export function alignStaves(
  input: LayoutInput,
  bars: readonly number[],
  squeeze = 0,
): { readonly staves: readonly AlignedStaff[]; readonly heightSp: number } {
  const { metrics, pxPerSpace } = input;
  const packed = packStaves(input, bars);
  const reaches = packed.map((staff, index) => ({
    hooks: hookReach(input.brackets, index),
    signatures: prefixReach(
      staff.bars.map((bar) => bar.prefix),
      input.lineCounts[index]!,
    ),
  }));

  /** The distance between the lines of a staff and those of the one above it; for the first, to the top. */
  const distanceAbove = (index: number): number => {
    const [staff, previous] = [packed[index]!, packed[index - 1]];
    const [own, other] = [reaches[index]!, reaches[index - 1]];
    if (!previous || !other) {
      return Math.max(staff.above.total, own.hooks.above, own.signatures.above);
    }
    const usual = previous.below.total + metrics.staffGap + staff.above.total;
    const spare = squeeze > 0 ? Math.max(0, usual - inkDistance(previous, staff)) : 0;
    return Math.max(
      usual - squeeze * spare,
      other.hooks.below + metrics.bracketGap + own.hooks.above,
      squeeze > 0 ? other.signatures.below + own.signatures.above : 0,
    );
  };

  let bottom = 0;
  const staves = packed.map(({ trackIndex, above, below }, index): AlignedStaff => {
    const kind = input.staffKinds[index]!;
    const lineCount = input.lineCounts[index]!;
    const lineGap = staffLineGap(kind, metrics);
    const top = bottom + distanceAbove(index);
    bottom = top + staffHeight(lineCount, lineGap);
    return {
      trackIndex,
      kind,
      top: top * pxPerSpace,
      lineGap: lineGap * pxPerSpace,
      lineCount,
      bands: scaleBands(above, pxPerSpace),
      bandsBelow: scaleBands(below, pxPerSpace),
    };
  });
  const [last, lastReach] = [packed.at(-1), reaches.at(-1)];
  if (!last || !lastReach) return { staves, heightSp: 0 };
  // A system holds all that is drawn in it.
  return {
    staves,
    heightSp: bottom + Math.max(last.below.total, lastReach.hooks.below, lastReach.signatures.below),
  };
}
