import { resolveSystemLinks, resolveSystemMarks } from "../links/system-links.ts";
import type { SystemHeights } from "../pages.ts";
import { staffBottomOf } from "../staff-places.ts";
import { textWidth } from "../text.ts";
import type {
  AlignedStaff,
  AlignedSystem,
  LayoutInput,
  PlacedBracket,
  PlacedTrackName,
} from "../types/aligned.ts";
import type { SystemLink, SystemMark } from "../types/connections.ts";
import type { SystemSpan } from "../types/effects.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import type { SystemPlan, TrackNameSlot } from "../types/plans.ts";
import { alignBar } from "./align-bar.ts";
import { alignStaves } from "./align-staves.ts";
import { stackOf } from "./bar-stack.ts";
import { barCourtesyWidth, shareWidth, shownBars } from "./bar-widths.ts";
import { bracketWidth } from "./brackets.ts";
import { resolveSystemSpans } from "./system-spans.ts";

/** What one staff shows across its bars between two of them. */
interface StaffCrossings {
  readonly firstBar: number;
  readonly lastBar: number;
  readonly spanners: readonly SystemSpan[];
  readonly connections: readonly SystemLink[];
  readonly connectionMarks: readonly SystemMark[];
}

/** By the measurements of a whole staff. */
const knownCrossings = new WeakMap<readonly MeasuredBar[], StaffCrossings>();

function crossingsOf(staff: readonly MeasuredBar[], { firstBar, lastBar }: SystemPlan): StaffCrossings {
  const known = knownCrossings.get(staff);
  if (known?.firstBar === firstBar && known.lastBar === lastBar) return known;
  const crossings = {
    firstBar,
    lastBar,
    spanners: resolveSystemSpans(staff, firstBar, lastBar),
    connections: resolveSystemLinks(staff, firstBar, lastBar),
    connectionMarks: resolveSystemMarks(staff, firstBar, lastBar),
  };
  knownCrossings.set(staff, crossings);
  return crossings;
}

interface SystemAlignment {
  readonly system: AlignedSystem;
  /** Staff spaces. */
  readonly heightSp: number;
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

/** The heights that a system can have. */
export function systemHeights(input: LayoutInput, plan: SystemPlan): SystemHeights {
  const bars = shownBars(input, plan);
  return { usual: alignStaves(input, bars).heightSp, least: alignStaves(input, bars, 1).heightSp };
}

/**
 * Puts everything of one system in its place. `top` is in staff spaces of the document; system 0 carries the
 * first system's track names. `squeeze` moves its staves together, from 0 to 1.
 */
export function alignSystem(
  input: LayoutInput,
  plan: SystemPlan,
  top: number,
  systemIndex = 0,
  squeeze = 0,
): SystemAlignment {
  const { metrics, pxPerSpace, trackNames } = input;
  const names = systemIndex === 0 ? trackNames.firstSystem : trackNames.otherSystems;
  const nameWidth = systemIndex === 0 ? trackNames.firstSystemWidth : trackNames.otherSystemsWidth;
  const left = metrics.pageMargin + nameWidth + input.accoladeWidth;
  const available = input.width / pxPerSpace - metrics.pageMargin - left;

  const bars = shownBars(input, plan);
  const lead = stackOf(input, bars[0] ?? plan.firstBar).leadWidth;
  const courtesy = barCourtesyWidth(input, bars.at(-1) ?? plan.lastBar);
  const { shares, unhonoredDisplayScaleBars } = shareWidth(input, bars, available, lead, courtesy);
  const { staves, heightSp } = alignStaves(input, bars, squeeze);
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
  const crossings = input.measurements.map((staff) => crossingsOf(staff, plan));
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
      spanners: crossings.map(({ spanners }) => spanners),
      connections: crossings.map(({ connections }) => connections),
      connectionMarks: crossings.map(({ connectionMarks }) => connectionMarks),
    },
  };
}
