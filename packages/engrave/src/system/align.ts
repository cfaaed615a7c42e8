import { isSameList } from "@quavrelle/model";
import { repeatWidthAtSystemHead } from "../bar/bar-lines.ts";
import { placeBarNumber } from "../bar/bar-number.ts";
import { keySignatureRise, placePrefix, prefixReach } from "../bar/prefix.ts";
import { overhangingBands } from "../effects/text-room.ts";
import { resolveSystemLinks, resolveSystemMarks } from "../links/system-links.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffHeight, staffLineGap } from "../staff-kinds.ts";
import { staffBottomOf } from "../staff-places.ts";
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
import type { MeasuredBar } from "../types/measured-bar.ts";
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
import { bracketWidth, hookReach } from "./brackets.ts";
import { moveBar } from "./move-bar.ts";
import { multiRestNumberBand } from "./multi-rest.ts";
import { placeColumns } from "./place-columns.ts";
import { resolveSystemSpans } from "./system-spans.ts";
import { placeOnGrid, timeGridOf } from "./time-grid.ts";

interface SystemAlignment {
  readonly system: AlignedSystem;
  /** Staff spaces. */
  readonly heightSp: number;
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

/** Stacks the staves with the bands around them. */
function alignStaves(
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

/** What stands once in a bar. It ends like the last bar that it stands for. */
function ornamentsOf(bar: MeasuredBar, closing: MeasuredBar, isHead: boolean): BarOrnaments {
  return {
    left: isHead ? bar.barLines.leftAtSystemHead : bar.barLines.left,
    right: closing.barLines.right,
    repeatCount: closing.repeatCount,
    volta: bar.volta,
    section: bar.section,
    tempo: bar.tempo,
    navigation: bar.navigation,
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

/** A bar as it was aligned last, with what decided it apart from its own values. */
interface KnownBar {
  readonly bar: AlignedBar;
  /** On every staff: the bar itself, then the one whose end it shows. */
  readonly measurements: readonly MeasuredBar[];
  readonly tracks: readonly number[];
  readonly isHead: boolean;
  readonly isTail: boolean;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

const knownBars = new WeakMap<MeasuredBar, KnownBar>();

/** Gives the same record as last time for a bar that stays as it is where it is. */
function alignBar(input: LayoutInput, share: BarShare, place: BarPlace): AlignedBar {
  const { pxPerSpace, metrics, visibleTracks: tracks } = input;
  const { isHead, isTail } = place;
  const barIndex = share.bar;
  const multiRest = input.multiRest.groupOf[barIndex] ?? null;
  const measured = input.measurements.map((staff) => staff[barIndex]!);
  const closing = multiRest ? input.measurements.map((staff) => staff[multiRest.lastBar]!) : measured;

  const pads = barPads(input, barIndex);
  const leftPad = pads.left + (isHead ? place.lead : 0);
  const rightPad = pads.right + (isTail ? place.courtesy : 0);
  const systemX = (place.left + share.x) * pxPerSpace;
  const x = input.horizontal ? 0 : systemX;
  const width = share.width * pxPerSpace;
  const contentX = x + leftPad * pxPerSpace;
  const contentWidth = Math.max(0, width - (leftPad + rightPad) * pxPerSpace);

  const measurements = multiRest ? [...measured, ...closing] : measured;
  const known = knownBars.get(measured[0]!);
  if (
    known?.bar.barIndex === barIndex &&
    known.bar.x === x &&
    known.bar.width === width &&
    known.bar.contentX === contentX &&
    known.bar.contentWidth === contentWidth &&
    known.bar.multiRest?.lastBar === multiRest?.lastBar &&
    known.isHead === isHead &&
    known.isTail === isTail &&
    known.metrics === metrics &&
    known.pxPerSpace === pxPerSpace &&
    isSameList(known.measurements, measurements) &&
    isSameList(known.tracks, tracks)
  ) {
    return input.horizontal ? moveBar(known.bar, systemX) : known.bar;
  }

  const columns =
    measured.length === 1
      ? [placeColumns(measured[0]!.columns, contentX, contentWidth, metrics, pxPerSpace)]
      : placeOnGrid(
          timeGridOf(measured, input.staffKinds, metrics),
          contentX,
          contentWidth,
          metrics,
          pxPerSpace,
        );
  const bar: AlignedBar = {
    barIndex,
    x,
    width,
    contentX,
    contentWidth,
    ornaments: ornamentsOf(measured[0]!, closing[0]!, isHead),
    repeatWidth: isHead ? repeatWidthAtSystemHead(measured, metrics) * pxPerSpace : 0,
    multiRest,
    staves: measured.map(
      (own, staff): StaffBarLayout => ({
        trackIndex: tracks[staff]!,
        columns: columns[staff]!,
        beams: own.beams,
        tuplets: own.tuplets,
        effects: own.effects,
        fermata: own.fermata,
        sustainPedal: own.sustainPedal,
        beatText: own.beatText,
        simile: own.simile,
        emptyBarRest: own.emptyBarRest,
        bends: own.bends,
        timeSignature: own.timeSignature,
        barNumber: placeBarNumber(own.barNumber, isHead, pxPerSpace),
        staffBeats: own.staffBeats,
        stemPlan: own.stemPlan,
        prefix: placePrefix(own.prefix, isHead, pxPerSpace),
        courtesy: isTail ? closing[staff]!.courtesy : null,
      }),
    ),
    origin: null,
  };
  knownBars.set(measured[0]!, { bar, measurements, tracks, isHead, isTail, metrics, pxPerSpace });
  return input.horizontal ? moveBar(bar, systemX) : bar;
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

/** The height that a vertical name may take: half-way to the next staves, and inside the system. */
function trackNameRoom(
  staves: readonly AlignedStaff[],
  { firstStaff, lastStaff }: TrackNameSlot,
  center: number,
  systemHeight: number,
): number {
  const above = staves[firstStaff - 1];
  const below = staves[lastStaff + 1];
  const top = above ? (staffBottomOf(above) + staves[firstStaff]!.top) / 2 : 0;
  const bottom = below ? (staffBottomOf(staves[lastStaff]!) + below.top) / 2 : systemHeight;
  return 2 * Math.min(center - top, bottom - center);
}

function placeTrackNames(
  input: LayoutInput,
  staves: readonly AlignedStaff[],
  slots: readonly TrackNameSlot[],
  nameWidth: number,
  systemHeight: number,
): PlacedTrackName[] {
  const { metrics, pxPerSpace } = input;
  const gap = metrics.trackNameGap * pxPerSpace;
  const right = (metrics.pageMargin + nameWidth) * pxPerSpace - gap;
  const size = metrics.trackNameSize * pxPerSpace;
  return slots.flatMap((slot): PlacedTrackName[] => {
    const { firstStaff, lastStaff, text, orientation } = slot;
    const first = staves[firstStaff];
    const last = staves[lastStaff];
    if (!first || !last) return [];
    const center = (first.top + staffBottomOf(last)) / 2;
    const width = textWidth(text, size, metrics.textAdvanceRatios);
    if (orientation === "horizontal") return [{ x: right - width, y: center, size, text, orientation }];
    const room = trackNameRoom(staves, slot, center, systemHeight) - gap;
    const scale = Math.min(1, room / width);
    return [{ x: right - size / 2, y: center + (width * scale) / 2, size: size * scale, text, orientation }];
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
      trackNames: placeTrackNames(input, staves, names, nameWidth, heightSp * pxPerSpace),
      spanners: input.measurements.map((staff) => resolveSystemSpans(staff, firstBar, lastBar)),
      connections: input.measurements.map((staff) => resolveSystemLinks(staff, firstBar, lastBar)),
      connectionMarks: input.measurements.map((staff) => resolveSystemMarks(staff, firstBar, lastBar)),
    },
  };
}
