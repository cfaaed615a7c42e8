import { isSameList, LINK_REACH_BARS } from "@quavrelle/model";
import { repeatWidthAtSystemHead } from "../bar/bar-lines.ts";
import { placePrefix } from "../bar/signatures.ts";
import { textWidth } from "../draw.ts";
import { placeBarNumber } from "../marks/bar-number.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf } from "../staves.ts";
import type {
  AlignedBar,
  AlignedStaff,
  AlignedSystem,
  BarOrnaments,
  BarStack,
  LayoutInput,
  PlacedBar,
  PlacedBracket,
  PlacedColumn,
  PlacedTrackName,
  StaffBarLayout,
  StaffFit,
  SystemPlan,
  TrackNameSlot,
} from "../types/aligned.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { bracketWidth } from "./brackets.ts";
import { centreBarRest, type PlacedMoments, placeColumns, placeMoments, placeOnSign } from "./columns.ts";
import { alignStaves, USUAL_FIT } from "./staves.ts";
import { type BarShare, barCourtesyWidth, lastLineWidth, shareWidth, shownBars } from "./widths.ts";

interface SystemAlignment {
  readonly system: AlignedSystem;
  /** Staff spaces. */
  readonly heightSp: number;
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
  fit: StaffFit = USUAL_FIT,
): SystemAlignment {
  const { metrics, pxPerSpace, trackNames } = input;
  const names = systemIndex === 0 ? trackNames.firstSystem : trackNames.otherSystems;
  const nameWidth = systemIndex === 0 ? trackNames.firstSystemWidth : trackNames.otherSystemsWidth;
  const left = metrics.pageMargin + nameWidth + input.accoladeWidth;
  const available = input.width / pxPerSpace - metrics.pageMargin - left;

  const bars = shownBars(input, plan);
  const lead = input.stacks[bars[0] ?? plan.firstBar]!.leadWidth;
  const courtesy = barCourtesyWidth(input, bars.at(-1) ?? plan.lastBar);
  const isLastLine = systemIndex > 0 && plan.lastBar === input.stacks.length - 1;
  const width = isLastLine ? lastLineWidth(input, bars, available, lead, courtesy) : available;
  const { shares, unhonoredDisplayScaleBars } = shareWidth(input, bars, width, lead, courtesy);
  const { staves, heightSp } = alignStaves(input, bars, fit);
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
  const lastShare = shares.at(-1);
  return {
    heightSp,
    system: {
      firstBar,
      lastBar,
      y: top * pxPerSpace,
      height: heightSp * pxPerSpace,
      staves,
      bars: alignedBars,
      textsRight: (left + Math.max(available, lastShare ? lastShare.x + lastShare.width : 0)) * pxPerSpace,
      unhonoredDisplayScaleBars,
      brackets: placeBrackets(input, staves, left * pxPerSpace),
      trackNames: placeTrackNames(input, staves, names, nameWidth, heightSp * pxPerSpace),
      nearby: input.measurements.map((staff) =>
        Array.from(
          { length: lastBar - firstBar + 1 + 2 * LINK_REACH_BARS },
          (_, index) => staff[firstBar - LINK_REACH_BARS + index],
        ),
      ),
    },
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
    if (orientation === "horizontal") return [{ x: right, y: center, size, text, orientation }];
    const width = textWidth(text, size, metrics.textAdvanceRatios);
    const room = trackNameRoom(staves, slot, center, systemHeight) - gap;
    const scale = Math.min(1, room / width);
    return [{ x: right - size / 2, y: center + (width * scale) / 2, size: size * scale, text, orientation }];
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

/** Lays a bar out at 0 and moves it to its place. Gives the same record as last time for a bar that stays as it is there. */
function alignBar(input: LayoutInput, share: BarShare, place: BarPlace): PlacedBar {
  const { pxPerSpace, metrics, visibleTracks: tracks } = input;
  const { isHead, isTail } = place;
  const barIndex = share.bar;
  const stack = input.stacks[barIndex]!;
  const rest = input.multiRest.groupOf[barIndex];
  const stacks = rest ? input.stacks.slice(rest.startBar, rest.lastBar + 1) : [stack];
  const restBars = rest ? stacks.length : 0;
  const closing = stacks.at(-1)!;

  const leftPad = stack.leftPad + (isHead ? place.lead : 0);
  const rightPad = closing.rightPad + (isTail ? place.courtesy : 0);
  const x = (place.left + share.x) * pxPerSpace;
  const width = share.width * pxPerSpace;
  const contentX = leftPad * pxPerSpace;
  const contentWidth = Math.max(0, width - (leftPad + rightPad) * pxPerSpace);

  const known = knownBars.get(stack);
  if (
    known?.width === width &&
    known.contentX === contentX &&
    known.contentWidth === contentWidth &&
    known.isHead === isHead &&
    known.frame.isTail === isTail &&
    known.frame.pxPerSpace === pxPerSpace &&
    isSameList(known.frame.stacks, stacks) &&
    isSameList(known.frame.tracks, tracks)
  ) {
    return moveBar(known, barIndex, x);
  }

  const first = stack.staves[0]!;
  const barNumberWidth = placeBarNumber(first.barNumber, isHead, pxPerSpace).width;
  const bar = new LaidBar({
    width,
    contentX,
    contentWidth,
    middleX: contentX + (contentWidth - barNumberWidth) / 2,
    ornaments: ornamentsOf(first, closing.staves[0]!, isHead),
    repeatWidth: isHead ? repeatWidthAtSystemHead(stack.staves, metrics) * pxPerSpace : 0,
    restBars,
    isHead,
    isTail,
    stacks,
    tracks,
    metrics,
    pxPerSpace,
  });
  knownBars.set(stack, bar);
  return moveBar(bar, barIndex, x);
}

/** What a bar's place in its system decides. */
interface BarPlace {
  readonly isHead: boolean;
  readonly isTail: boolean;
  readonly lead: number;
  readonly courtesy: number;
  /** Where the staves begin, in staff spaces. */
  readonly left: number;
}

/** All from which a bar is laid out at 0. */
interface BarFrame extends Omit<AlignedBar, "x" | "staffAt"> {
  readonly isTail: boolean;
  /** The bar itself, or all those of its multi-bar rest. */
  readonly stacks: readonly BarStack[];
  readonly tracks: readonly number[];
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** A bar as it was laid out last. */
const knownBars = new WeakMap<BarStack, LaidBar>();

/** Lays its staves out when someone asks for them: most of a long song is never in sight. */
class LaidBar implements AlignedBar {
  readonly frame: BarFrame;
  readonly x = 0;
  readonly #staves: StaffBarLayout[] = [];
  #moments: PlacedMoments | undefined;

  constructor(frame: BarFrame) {
    this.frame = frame;
  }

  get width() {
    return this.frame.width;
  }

  get contentX() {
    return this.frame.contentX;
  }

  get contentWidth() {
    return this.frame.contentWidth;
  }

  get middleX() {
    return this.frame.middleX;
  }

  get ornaments() {
    return this.frame.ornaments;
  }

  get repeatWidth() {
    return this.frame.repeatWidth;
  }

  get restBars() {
    return this.frame.restBars;
  }

  get isHead() {
    return this.frame.isHead;
  }

  staffAt(index: number): StaffBarLayout {
    this.#staves[index] ??= this.#layStaff(index);
    return this.#staves[index];
  }

  #layStaff(index: number): StaffBarLayout {
    const { stacks, tracks, isHead, isTail, pxPerSpace } = this.frame;
    const own = stacks[0]!.staves[index]!;
    return {
      trackIndex: tracks[index]!,
      ...this.#placeColumns(index),
      beams: own.beams,
      tuplets: own.tuplets,
      effects: own.effects,
      spanners: own.spanners,
      connections: own.connections,
      marks: own.marks,
      emptyBarRest: own.emptyBarRest,
      bends: own.bends,
      timeSignature: own.timeSignature,
      barNumber: placeBarNumber(own.barNumber, isHead, pxPerSpace),
      staffBeats: own.staffBeats,
      stemPlan: own.stemPlan,
      verticalExtent: own.verticalExtent,
      prefix: placePrefix(own.prefix, isHead, pxPerSpace),
      courtesy: isTail ? stacks.at(-1)!.staves[index]!.courtesy : null,
    };
  }

  #placeColumns(index: number): Pick<StaffBarLayout, "columns" | "hiddenBars"> {
    const { stacks, restBars, contentX, contentWidth, middleX, metrics, pxPerSpace } = this.frame;
    if (restBars > 0) {
      const bars = stacks.map(({ staves }) => staves[index]!);
      return placeOnSign(bars, contentX, contentWidth, middleX, pxPerSpace);
    }
    const { grid, staves } = stacks[0]!;
    this.#moments ??= placeMoments(grid, contentWidth, metrics, pxPerSpace);
    const columns = placeColumns(grid.columns[index]!, this.#moments, contentX, pxPerSpace);
    return {
      columns: staves[index]!.hasBarRest ? centreBarRest(columns, middleX, pxPerSpace) : columns,
      hiddenBars: NO_HIDDEN_BARS,
    };
  }
}

/** What stands once in a bar. It ends like the last bar that it stands for. */
function ornamentsOf(bar: MeasuredBar, closing: MeasuredBar, isHead: boolean): BarOrnaments {
  return {
    left: isHead ? bar.barLines.leftAtSystemHead : bar.barLines.left,
    right: closing.barLines.right,
    repeatCount: closing.repeatCount,
  };
}

const NO_HIDDEN_BARS: StaffBarLayout["hiddenBars"] = [];

/** A bar that was laid out at 0, in its place. Gives the same record as last time for the same place. */
function moveBar(origin: AlignedBar, barIndex: number, x: number): PlacedBar {
  const known = movedBars.get(origin);
  if (known?.x === x && known.barIndex === barIndex) return known;
  const bar = new MovedBar(origin, barIndex, x);
  movedBars.set(origin, bar);
  return bar;
}

const movedBars = new WeakMap<AlignedBar, PlacedBar>();

/** Moves its staves when someone asks for them: a bar that grows pushes all later ones of its system. */
class MovedBar implements PlacedBar {
  readonly origin: AlignedBar;
  readonly barIndex: number;
  readonly x: number;
  readonly #staves: StaffBarLayout[] = [];

  constructor(origin: AlignedBar, barIndex: number, x: number) {
    this.origin = origin;
    this.barIndex = barIndex;
    this.x = x;
  }

  get width() {
    return this.origin.width;
  }

  get contentX() {
    return this.origin.contentX + this.x;
  }

  get contentWidth() {
    return this.origin.contentWidth;
  }

  get middleX() {
    return this.origin.middleX + this.x;
  }

  get ornaments() {
    return this.origin.ornaments;
  }

  get repeatWidth() {
    return this.origin.repeatWidth;
  }

  get restBars() {
    return this.origin.restBars;
  }

  get isHead() {
    return this.origin.isHead;
  }

  staffAt(index: number): StaffBarLayout {
    this.#staves[index] ??= moveStaff(this.origin.staffAt(index), this.x);
    return this.#staves[index];
  }
}

const moveStaff = (staff: StaffBarLayout, distance: number): StaffBarLayout => ({
  ...staff,
  columns: moveColumns(staff.columns, distance),
  hiddenBars: staff.hiddenBars.map((columns) => moveColumns(columns, distance)),
});

const moveColumns = (columns: readonly PlacedColumn[], distance: number): readonly PlacedColumn[] =>
  columns.map(({ x, width, column, restX }) =>
    restX === undefined
      ? { x: x + distance, width, column }
      : { x: x + distance, width, column, restX: restX + distance },
  );
