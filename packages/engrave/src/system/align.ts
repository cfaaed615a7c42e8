import { NO_BAR_LINE } from "../bar/bar-lines.ts";
import { placeBarNumber } from "../bar/bar-number.ts";
import { placePrefix } from "../bar/prefix.ts";
import { staffBottomOf } from "../heads.ts";
import { resolveSystemLinks, resolveSystemMarks } from "../links/system-links.ts";
import { staffHeight, staffLineGap } from "../staff-kinds.ts";
import { textWidth } from "../text.ts";
import type {
  AlignedBar,
  AlignedStaff,
  AlignedSystem,
  BarOrnaments,
  LayoutInput,
  PlacedBracket,
  PlacedTrackName,
  StaffBarLayout,
} from "../types/aligned.ts";
import { AboveBand, type StaffBandExtent } from "../types/bands.ts";
import type { SystemPlan, TrackNameSlot } from "../types/plans.ts";
import { markUsage, packStaff, scaleBands, staffExtent, withoutSharedBands } from "./bands.ts";
import {
  type BarShare,
  barCourtesyWidth,
  barOnStaves,
  barPads,
  shareWidth,
  shownBars,
  widest,
} from "./bar-widths.ts";
import { bracketWidth } from "./brackets.ts";
import { closingBar, multiRestNumberBand } from "./multi-rest.ts";
import { resolveSystemSpans } from "./system-spans.ts";
import { placeBarColumns } from "./time-grid.ts";

export interface SystemAlignment {
  readonly system: AlignedSystem;
  /** Staff spaces. */
  readonly heightSp: number;
}

/** Makes room above the staff for the counts of multi-bar rests. */
function withMultiRests(
  extent: StaffBandExtent,
  positions: readonly number[],
  lineGap: number,
): StaffBandExtent {
  if (positions.length === 0) return extent;
  for (const position of positions) markUsage(extent.aboveUsage, AboveBand.notes, position);
  const above = extent.above.map((height, band) =>
    band === AboveBand.notes ? Math.max(height, multiRestNumberBand(lineGap)) : height,
  );
  return { ...extent, above };
}

/** Stacks the staves with the bands around them. */
function alignStaves(
  input: LayoutInput,
  bars: readonly number[],
): { readonly staves: readonly AlignedStaff[]; readonly heightSp: number } {
  const { metrics, pxPerSpace } = input;
  const multiRests = [...bars.keys()].filter((position) => input.multiRest.groupOf[bars[position]!]);
  let depth = 0;
  const staves = input.measurements.map((measurements, index): AlignedStaff => {
    const kind = input.staffKinds[index]!;
    const lineCount = input.lineCounts[index]!;
    const lineGap = staffLineGap(kind, metrics);
    const own = staffExtent(measurements, bars);
    const extent = withMultiRests(index === 0 ? own : withoutSharedBands(own), multiRests, lineGap);
    const { above, below } = packStaff(extent, kind, metrics);
    const top = depth + (index === 0 ? 0 : metrics.staffGap) + above.total;
    depth = top + staffHeight(lineCount, lineGap) + below.total;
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
  return { staves, heightSp: depth };
}

function ornamentsOf(input: LayoutInput, bar: number, isHead: boolean): BarOrnaments {
  const measured = barOnStaves(input, bar)[0]!;
  const last = barOnStaves(input, closingBar(input.multiRest, bar))[0] ?? measured;
  return {
    left: isHead ? measured.barLines.leftAtSystemHead : measured.barLines.left,
    right: last.barLines.right ?? NO_BAR_LINE,
    repeatCount: last.repeatCount,
    volta: measured.volta,
    section: measured.section,
    tempo: measured.tempo,
    navigation: measured.navigation,
  };
}

interface BarPlace {
  readonly isHead: boolean;
  readonly isTail: boolean;
  readonly lead: number;
  readonly courtesy: number;
  /** Where the staves begin, in staff spaces. */
  readonly left: number;
}

function alignBar(input: LayoutInput, share: BarShare, place: BarPlace): AlignedBar {
  const { pxPerSpace, metrics } = input;
  const measurements = input.measurements.map((staff) => staff[share.bar]!);
  const pads = barPads(input, share.bar);
  const leftPad = pads.left + (place.isHead ? place.lead : 0);
  const rightPad = pads.right + (place.isTail ? place.courtesy : 0);
  const x = (place.left + share.x) * pxPerSpace;
  const width = share.width * pxPerSpace;
  const contentX = x + leftPad * pxPerSpace;
  const contentWidth = Math.max(0, width - (leftPad + rightPad) * pxPerSpace);
  const closing = closingBar(input.multiRest, share.bar);
  const columns = placeBarColumns(
    measurements.map(({ columns }, staff) => ({ columns, kind: input.staffKinds[staff]! })),
    contentX,
    contentWidth,
    metrics,
    pxPerSpace,
  );
  return {
    barIndex: share.bar,
    x,
    width,
    contentX,
    contentWidth,
    ornaments: ornamentsOf(input, share.bar, place.isHead),
    multiRest: input.multiRest.groupOf[share.bar] ?? null,
    staves: measurements.map(
      (bar, staff): StaffBarLayout => ({
        trackIndex: input.visibleTracks[staff]!,
        columns: columns[staff]!,
        beams: bar.beams,
        tuplets: bar.tuplets,
        effects: bar.effects,
        fermata: bar.fermata,
        sustainPedal: bar.sustainPedal,
        beatText: bar.beatText,
        simile: bar.simile,
        emptyBarRest: bar.emptyBarRest,
        bends: bar.bends,
        timeSignature: bar.timeSignature,
        barNumber: placeBarNumber(bar.barNumber, place.isHead, pxPerSpace),
        staffBeats: bar.staffBeats,
        stemPlan: bar.stemPlan,
        prefix: placePrefix(bar.prefix, place.isHead, pxPerSpace),
        courtesy: place.isTail ? input.measurements[staff]![closing]!.courtesy : null,
      }),
    ),
  };
}

function placeBrackets(input: LayoutInput, staves: readonly AlignedStaff[], left: number): PlacedBracket[] {
  const { metrics, pxPerSpace } = input;
  return input.brackets.flatMap(({ firstStaff, lastStaff, isBrace }) => {
    const first = staves[firstStaff];
    const last = staves[lastStaff];
    if (!first || !last) return [];
    const bottom = staffBottomOf(last);
    const width = bracketWidth(isBrace, (bottom - first.top) / pxPerSpace, metrics) * pxPerSpace;
    const x = left - metrics.bracketGap * pxPerSpace - width;
    return [{ isBrace, x, top: first.top, bottom, width }];
  });
}

function placeTrackNames(
  input: LayoutInput,
  staves: readonly AlignedStaff[],
  slots: readonly TrackNameSlot[],
  nameWidth: number,
): PlacedTrackName[] {
  const { metrics, pxPerSpace } = input;
  const right = (metrics.pageMargin + nameWidth - metrics.trackNameGap) * pxPerSpace;
  const size = metrics.trackNameSize * pxPerSpace;
  return slots.flatMap(({ firstStaff, lastStaff, text, orientation }): PlacedTrackName[] => {
    const first = staves[firstStaff];
    const last = staves[lastStaff];
    if (!first || !last) return [];
    const center = (first.top + staffBottomOf(last)) / 2;
    const width = textWidth(text, size, metrics.textAdvanceRatios);
    return orientation === "vertical"
      ? [{ x: right - size / 2, y: center + width / 2, text, orientation }]
      : [{ x: right - width, y: center, text, orientation }];
  });
}

/**
 * Puts everything of one system in its place. `top` is in staff spaces of the document; system 0 carries the
 * first system's track names.
 */
export function alignSystem(
  input: LayoutInput,
  plan: SystemPlan,
  top: number,
  systemIndex = 0,
): SystemAlignment {
  const { metrics, pxPerSpace, trackNames } = input;
  const names = systemIndex === 0 ? trackNames.firstSystem : trackNames.otherSystems;
  const nameWidth = systemIndex === 0 ? trackNames.firstSystemWidth : trackNames.otherSystemsWidth;
  const left = metrics.pageMargin + nameWidth + input.accoladeWidth;
  const available = input.width / pxPerSpace - metrics.pageMargin - left;

  const bars = shownBars(input, plan);
  const lead = widest(barOnStaves(input, bars[0] ?? plan.firstBar), (bar) => bar.leadWidth);
  const courtesy = barCourtesyWidth(input, bars.at(-1) ?? plan.lastBar);
  const { shares, unhonoredDisplayScaleBars } = shareWidth(input, bars, available, lead, courtesy);
  const { staves, heightSp } = alignStaves(input, bars);
  const alignedBars =
    staves.length === 0
      ? []
      : shares.map((share, index) =>
          alignBar(input, share, {
            isHead: index === 0,
            isTail: index === shares.length - 1,
            lead,
            courtesy,
            left,
          }),
        );
  const { firstBar, lastBar } = plan;
  return {
    heightSp,
    system: {
      firstBar,
      lastBar,
      y: top * pxPerSpace,
      height: heightSp * pxPerSpace,
      staves,
      bars: alignedBars,
      unhonoredDisplayScaleBars,
      brackets: placeBrackets(input, staves, left * pxPerSpace),
      trackNames: placeTrackNames(input, staves, names, nameWidth),
      spanners: input.measurements.map((staff) => resolveSystemSpans(staff, firstBar, lastBar)),
      connections: input.measurements.map((staff) => resolveSystemLinks(staff, firstBar, lastBar)),
      connectionMarks: input.measurements.map((staff) => resolveSystemMarks(staff, firstBar, lastBar)),
    },
  };
}
