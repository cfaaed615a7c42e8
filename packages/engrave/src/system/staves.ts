import { isSameList } from "@quavrelle/model";
import type { Reach } from "../bar/extent.ts";
import { keySignatureRise, prefixReach } from "../bar/signatures.ts";
import { tabArcReach } from "../links/arcs.ts";
import { resolveSystemLinks } from "../links/measure-connections.ts";
import { markUsage, packStaff, scaleBands, staffExtent, withoutSharedBands } from "../marks/bands.ts";
import { overhangingBands } from "../marks/text-room.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { SystemHeights } from "../pages.ts";
import { drawsNoteheads, staffHeight, staffLineGap } from "../staves.ts";
import type { AlignedStaff, LayoutInput, StaffFit } from "../types/aligned.ts";
import {
  AboveBand,
  type BandHeights,
  type BandUsage,
  type PackedBands,
  type StaffBandExtent,
} from "../types/marks.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { hookReach } from "./brackets.ts";
import { multiRestNumberBand } from "./multi-rest.ts";

/** The staves of a system with the bands around them. */
export function alignStaves(
  input: LayoutInput,
  bars: readonly number[],
  fit: StaffFit,
): { readonly staves: readonly AlignedStaff[]; readonly heightSp: number } {
  const { metrics, pxPerSpace } = input;
  const packed = packStaves(input, bars);
  const { tops, heightSp } = stackStaves(input, packed, fit);
  const staves = packed.map(({ trackIndex, above, below }, index): AlignedStaff => {
    const kind = input.staffKinds[index]!;
    return {
      trackIndex,
      kind,
      top: tops[index]! * pxPerSpace,
      lineGap: staffLineGap(kind, metrics) * pxPerSpace,
      lineCount: input.lineCounts[index]!,
      lineThickness: metrics.staffLineThickness * pxPerSpace,
      bands: scaleBands(above, pxPerSpace),
      bandsBelow: scaleBands(below, pxPerSpace),
    };
  });
  return { staves, heightSp };
}

/** The heights that a system can have, in staff spaces. */
export function systemHeights(input: LayoutInput, bars: readonly number[]): SystemHeights {
  const packed = packStaves(input, bars);
  return {
    usual: stackStaves(input, packed, USUAL_FIT).heightSp,
    least: stackStaves(input, packed, { squeeze: 1, spread: 0 }).heightSp,
  };
}

/**
 * Stacks packed staves, in staff spaces. When they spread, those of one instrument stay closer to each other than to the
 * next.
 */
function stackStaves(
  { metrics, brackets, staffKinds, lineCounts }: LayoutInput,
  packed: readonly PackedStaff[],
  { squeeze, spread }: StaffFit,
): { readonly tops: readonly number[]; readonly heightSp: number } {
  const hooks = packed.map((_, index) => hookReach(brackets, index));

  const shares = packed.map(({ trackIndex }, index): number => {
    if (index === 0) return 0;
    return trackIndex === packed[index - 1]!.trackIndex ? WITHIN_INSTRUMENT : 1;
  });
  const shareSum = shares.reduce((sum, share) => sum + share, 0);

  /** The distance between the lines of a staff and those of the one above it; for the first, to the top. */
  const distanceAbove = (index: number): number => {
    const staff = packed[index]!;
    const previous = packed[index - 1];
    const hook = hooks[index]!.above;
    if (!previous) return Math.max(staff.above.total, hook, staff.signatures.above);
    const usual = previous.below.total + metrics.staffGap + staff.above.total;
    const frets = drawsNoteheads(staffKinds[index]!) ? 0 : FRET_GAP * metrics.tabTextSize;
    const spare = squeeze > 0 ? Math.max(0, usual - inkDistance(previous, staff, frets)) : 0;
    const closest = Math.max(
      usual - squeeze * spare,
      hooks[index - 1]!.below + metrics.bracketGap + hook,
      squeeze > 0 ? previous.signatures.below + staff.signatures.above : 0,
    );
    return closest + (spread * shares[index]!) / shareSum;
  };

  let bottom = 0;
  const tops = packed.map((_, index) => {
    const top = bottom + distanceAbove(index);
    bottom = top + staffHeight(lineCounts[index]!, staffLineGap(staffKinds[index]!, metrics));
    return top;
  });
  const last = packed.at(-1);
  if (!last) return { tops, heightSp: 0 };
  // A system holds all that is drawn in it.
  return {
    tops,
    heightSp: bottom + Math.max(last.below.total, hooks.at(-1)!.below, last.signatures.below),
  };
}

export const USUAL_FIT: StaffFit = { squeeze: 0, spread: 0 };

/** What a gap between staves of one instrument gets of a spread, beside one between instruments. */
const WITHIN_INSTRUMENT = 0.3;

/** The bands around each staff of a system. */
function packStaves(input: LayoutInput, bars: readonly number[]): readonly PackedStaff[] {
  const { metrics, staffKinds, lineCounts } = input;
  const multiRests = [...bars.keys()].filter((position) => input.multiRest.groupOf[bars[position]!]);
  return input.measurements.map((measurements, index) => {
    const trackIndex = input.visibleTracks[index]!;
    const isFirst = index === 0;
    const own = bars.map((bar) => measurements[bar]!);
    const known = own[0] && knownStaves.get(own[0]);
    if (
      known?.isFirst === isFirst &&
      isSameList(known.packed.bars, own) &&
      isSameList(known.multiRests, multiRests)
    ) {
      return { trackIndex, ...known.packed };
    }

    const kind = staffKinds[index]!;
    const all = staffExtent(measurements, bars);
    markLongTexts(all, measurements, bars);
    const shown = isFirst ? withNumberedSignatures(all, measurements, bars) : withoutSharedBands(all);
    const arched = kind === "tab" ? withArcsOverBarLines(shown, measurements, bars, metrics) : shown;
    const extent = withMultiRests(arched, multiRests, staffLineGap(kind, metrics));
    const packed = {
      extent,
      ...packStaff(extent, kind, metrics),
      signatures: prefixReach(
        own.map((bar) => bar.prefix),
        lineCounts[index]!,
      ),
      bars: own,
    };
    if (own[0]) knownStaves.set(own[0], { multiRests, isFirst, packed });
    return { trackIndex, ...packed };
  });
}

/** One staff of a system with the bands around it, in staff spaces. */
interface PackedStaff {
  readonly trackIndex: number;
  readonly extent: StaffBandExtent;
  readonly above: PackedBands;
  readonly below: PackedBands;
  /** How far its clefs, key signatures and bar lines reach. */
  readonly signatures: Reach;
  /** By the position of each bar in the system. */
  readonly bars: readonly MeasuredBar[];
}

/** By the first bar of the system: a page is planned at several sizes, and a new bar only moves the systems behind it. */
const knownStaves = new WeakMap<MeasuredBar, KnownStaff>();

/** A staff of a system as it was packed last. */
interface KnownStaff {
  readonly multiRests: readonly number[];
  readonly isFirst: boolean;
  readonly packed: Omit<PackedStaff, "trackIndex">;
}

/** Keeps what stands in a bar out of the way of a text that runs on from the bar before. */
function markLongTexts(
  { aboveUsage }: StaffBandExtent,
  measurements: readonly MeasuredBar[],
  bars: readonly number[],
): void {
  for (const [position, bar] of bars.entries()) {
    for (const band of overhangingBands(measurements[bar]!)) markUsage(aboveUsage, band, position + 1);
  }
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

/** Makes room for the arcs that only the neighbour of their bar drives out of the tablature. */
function withArcsOverBarLines(
  extent: StaffBandExtent,
  measurements: readonly MeasuredBar[],
  bars: readonly number[],
  metrics: EngraveMetrics,
): StaffBandExtent {
  const leavesBar = (bar: number) => measurements[bar]!.connections.links.some(({ to }) => !to);
  if (!bars.some(leavesBar)) return extent;
  const arcs = resolveSystemLinks(measurements, bars[0]!, bars.at(-1)!).filter(
    ({ side, from, to }) => side === "over" && from && to && from.bar !== to.bar,
  );
  for (const { from, to } of arcs) {
    markUsage(extent.aboveUsage, AboveBand.notes, bars.indexOf(from!.bar));
    markUsage(extent.aboveUsage, AboveBand.notes, bars.indexOf(to!.bar));
  }
  return withNotesBand(extent, tabArcReach(arcs, 0, metrics));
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

/** With room for notes that reach this far above the staff. */
function withNotesBand(extent: StaffBandExtent, height: number): StaffBandExtent {
  if (height <= extent.above[AboveBand.notes]!) return extent;
  return { ...extent, above: extent.above.with(AboveBand.notes, height) };
}

/**
 * What ink keeps to the first string, in sizes of a fret: half of that is the fret's own, since digits are hardly higher
 * than seven tenths of their size.
 */
const FRET_GAP = 0.7;

/**
 * The least distance between the lines of two neighbouring staves at which nothing touches: where one reaches far,
 * the other may leave the room free. `frets` is what those of the lower one keep free above its first string.
 */
function inkDistance(upper: PackedStaff, lower: PackedStaff, frets: number): number {
  const gap = upper.trackIndex === lower.trackIndex ? GAPS.sameTrack : GAPS.otherTrack;
  let distance = gap.lines;
  for (const [position, bar] of upper.bars.entries()) {
    const { below } = bar.verticalExtent;
    const { above } = lower.bars[position]!.verticalExtent;
    const ownReach = reachIn(position, lower.extent.above, lower.extent.aboveUsage, lower.above, above);
    distance = Math.max(
      distance,
      reachIn(position, upper.extent.below, upper.extent.belowUsage, upper.below, below) +
        Math.max(ownReach + gap.ink, frets),
    );
  }
  return distance;
}

/** How far the bands of one side reach out in one bar, each from where it stands in the whole system. */
function reachIn(
  position: number,
  heights: BandHeights,
  usage: BandUsage,
  { offsets }: PackedBands,
  own: BandHeights,
): number {
  let reach = 0;
  for (const [band, height] of heights.entries()) {
    if (height <= 0 || !isUsed(usage, band, position)) continue;
    // What reaches into the bar from another one is as high as it is there.
    reach = Math.max(reach, offsets[band]! + Math.min(height, own[band] || height));
  }
  return reach;
}

const isUsed = (usage: BandUsage, band: number, position: number): boolean =>
  ((usage[band]![position >>> 5]! >>> (position & 31)) & 1) === 1;

/**
 * Between the ink of two staves, and between their lines where there is none. Staves of different instruments keep
 * further apart, so that nobody reads the stems of one as those of the other.
 */
const GAPS = { sameTrack: { ink: 0.8, lines: 2.4 }, otherTrack: { ink: 1.2, lines: 3 } };
