import { keySignatureRise, prefixReach } from "../bar/prefix.ts";
import { overhangingBands } from "../effects/text-room.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffHeight, staffLineGap } from "../staff-kinds.ts";
import type { AlignedStaff, LayoutInput } from "../types/aligned.ts";
import { AboveBand, type StaffBandExtent } from "../types/bands.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { markUsage, packStaff, scaleBands, staffExtent, withoutSharedBands } from "./bands.ts";
import { hookReach } from "./brackets.ts";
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

/** Stacks the staves with the bands around them. */
export function alignStaves(
  input: LayoutInput,
  bars: readonly number[],
): { readonly staves: readonly AlignedStaff[]; readonly heightSp: number } {
  const { metrics, pxPerSpace } = input;
  const multiRests = [...bars.keys()].filter((position) => input.multiRest.groupOf[bars[position]!]);
  /** How far down the staves above reach with their bands, and the hooks of their brackets. */
  let depth = 0;
  let hookDepth = 0;
  /** How far down the last signatures reach: a system holds all that is drawn in it. */
  let signatureDepth = 0;
  const staves = input.measurements.map((measurements, index): AlignedStaff => {
    const kind = input.staffKinds[index]!;
    const lineCount = input.lineCounts[index]!;
    const lineGap = staffLineGap(kind, metrics);
    const own = staffExtent(measurements, bars);
    markLongTexts(own, measurements, bars, metrics);
    const shown = index === 0 ? withNumberedSignatures(own, measurements, bars) : withoutSharedBands(own);
    const extent = withMultiRests(shown, multiRests, lineGap);
    const { above, below } = packStaff(extent, kind, metrics);
    const hooks = hookReach(input.brackets, index);
    const [staffGap, hookGap] = index === 0 ? [0, 0] : [metrics.staffGap, metrics.bracketGap];
    const signatures = prefixReach(
      bars.map((bar) => measurements[bar]!.prefix),
      lineCount,
    );
    const top = Math.max(
      depth + staffGap + above.total,
      hookDepth + hookGap + hooks.above,
      index === 0 ? signatures.above : 0,
    );
    const bottom = top + staffHeight(lineCount, lineGap);
    depth = bottom + below.total;
    hookDepth = bottom + hooks.below;
    signatureDepth = bottom + signatures.below;
    return {
      trackIndex: input.visibleTracks[index]!,
      kind,
      top: top * pxPerSpace,
      lineGap: lineGap * pxPerSpace,
      lineCount,
      bands: scaleBands(above, pxPerSpace),
      bandsBelow: scaleBands(below, pxPerSpace),
    };
  });
  return { staves, heightSp: Math.max(depth, hookDepth, signatureDepth) };
}
