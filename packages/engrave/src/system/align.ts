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
  StaffCrossings,
} from "../types/aligned.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import type { SystemPlan, TrackNameSlot } from "../types/plans.ts";
import { alignBar } from "./align-bar.ts";
import { alignStaves } from "./align-staves.ts";
import { barCourtesyWidth, shareWidth, shownBars } from "./bar-widths.ts";
import { bracketWidth } from "./brackets.ts";
import { resolveSystemSpans } from "./system-spans.ts";

/** By the measurements of a whole staff: what it showed last between two bars. */
const knownCrossings = new WeakMap<
  readonly MeasuredBar[],
  { readonly plan: SystemPlan; readonly crossings: StaffCrossings }
>();

const hasWhammy = ({ bends }: MeasuredBar) => bends.some(({ kind }) => kind === "whammy");

function crossingsOf(staff: readonly MeasuredBar[], plan: SystemPlan): StaffCrossings {
  const { firstBar, lastBar } = plan;
  const known = knownCrossings.get(staff);
  if (known?.plan.firstBar === firstBar && known.plan.lastBar === lastBar) return known.crossings;
  const whammyBars = new Set<number>();
  for (let bar = firstBar; bar <= lastBar; bar += 1) if (hasWhammy(staff[bar]!)) whammyBars.add(bar);
  const crossings = {
    spans: resolveSystemSpans(staff, firstBar, lastBar),
    links: resolveSystemLinks(staff, firstBar, lastBar),
    marks: resolveSystemMarks(staff, firstBar, lastBar),
    whammyBars,
  };
  knownCrossings.set(staff, { plan, crossings });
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
  const lead = input.stacks[bars[0] ?? plan.firstBar]!.leadWidth;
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
      crossings: input.measurements.map((staff) => crossingsOf(staff, plan)),
    },
  };
}
