/*
 * Turns a bar's share of a system into a placed bar, converting staff spaces to pixels on the way.
 * A bar is laid out at x 0, remembered under its stack, and then moved to its place, so one that
 * merely shifts is not laid out again. A multi-bar rest goes through as one bar: its first stack
 * gives the opening and its last stack the closing. The position and the bar index stay out of the
 * remembered record, and whatever else the call decides about the layout is compared before reuse.
 */
import { isSameList } from "@quavrelle/model";
import { repeatWidthAtSystemHead } from "../bar/bar-lines.ts";
import { placeBarNumber } from "../bar/bar-number.ts";
import { placePrefix } from "../bar/prefix.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type {
  AlignedBar,
  BarOrnaments,
  LayoutInput,
  PlacedBar,
  PlacedColumn,
  StaffBarLayout,
} from "../types/aligned.ts";
import type { BarStack } from "../types/bar-stack.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { centreBarRest, placeOnSign } from "./bar-rests.ts";
import type { BarShare } from "./bar-widths.ts";
import { moveBar } from "./move-bar.ts";
import { placeColumns } from "./place-columns.ts";
import { placeOnGrid } from "./time-grid.ts";

const NO_HIDDEN_BARS: StaffBarLayout["hiddenBars"] = [];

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

/** What a bar's place in its system decides. */
interface BarPlace {
  readonly isHead: boolean;
  readonly isTail: boolean;
  /**
   * Extra room in staff spaces, added to the left padding at the head of a system only; `courtesy`
   * does the same on the right at its tail.
   */
  readonly lead: number;
  readonly courtesy: number;
  /** Where the staves begin, in staff spaces. */
  readonly left: number;
}

/** A bar as it was aligned last, with what decided it apart from its own values. */
interface KnownBar {
  readonly bar: AlignedBar;
  /** The bar itself, or all those of its multi-bar rest. */
  readonly stacks: readonly BarStack[];
  readonly tracks: readonly number[];
  readonly isHead: boolean;
  readonly isTail: boolean;
  readonly pxPerSpace: number;
}

/**
 * Keyed by the bar's own stack, or by that of the bar a multi-bar rest is shared out under. Only
 * the latest alignment is kept for each.
 */
const knownBars = new WeakMap<BarStack, KnownBar>();

/** The columns of a bar, staff by staff. */
function placeNotes(
  { staves, grid }: BarStack,
  x: number,
  width: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly (readonly PlacedColumn[])[] {
  // With a grid all staves are placed together from it; without one each staff places its own
  // columns over the same width.
  if (grid) return placeOnGrid(grid, x, width, metrics, pxPerSpace);
  return staves.map(({ columns }) => placeColumns(columns, x, width, metrics, pxPerSpace));
}

/** Lays a bar out at 0 and moves it to its place. Gives the same record as last time for a bar that stays as it is there. */
export function alignBar(input: LayoutInput, share: BarShare, place: BarPlace): PlacedBar {
  const { pxPerSpace, metrics, visibleTracks: tracks } = input;
  const { isHead, isTail } = place;
  const barIndex = share.bar;
  const stack = input.stacks[barIndex]!;
  const rest = input.multiRest.groupOf[barIndex];
  // `slice` leaves out its end, hence the + 1. A rest over bars 4 to 7 gives four stacks,
  // `restBars` of 4 and bar 7 as the closing one; an ordinary bar closes itself and has `restBars`
  // of 0.
  const stacks = rest ? input.stacks.slice(rest.startBar, rest.lastBar + 1) : [stack];
  const restBars = rest ? stacks.length : 0;
  const closing = stacks.at(-1)!;

  const leftPad = stack.leftPad + (isHead ? place.lead : 0);
  const rightPad = closing.rightPad + (isTail ? place.courtesy : 0);
  const x = (place.left + share.x) * pxPerSpace;
  const width = share.width * pxPerSpace;
  const contentX = leftPad * pxPerSpace;
  // Padding wider than the bar leaves no content width instead of a negative one. With a width of
  // 20 spaces, paddings of 1 on both sides, a lead of 3 at the head and 10 pixels to a space, the
  // content begins at 40 and is 200 - 50 = 150 wide.
  const contentWidth = Math.max(0, width - (leftPad + rightPad) * pxPerSpace);

  const known = knownBars.get(stack);
  // `lead` and `courtesy` need no check of their own, as they act through the content's start and
  // width. The list of stacks is built anew in each call, so its identity would never match. A new
  // input to the layout below that can change for the same stacks has to be compared here too.
  if (
    known?.bar.width === width &&
    known.bar.contentX === contentX &&
    known.bar.contentWidth === contentWidth &&
    known.isHead === isHead &&
    known.isTail === isTail &&
    known.pxPerSpace === pxPerSpace &&
    isSameList(known.stacks, stacks) &&
    isSameList(known.tracks, tracks)
  ) {
    return moveBar(known.bar, barIndex, x);
  }

  const first = stack.staves[0]!;
  const barNumberWidth = placeBarNumber(first.barNumber, isHead, pxPerSpace).width;
  // The bar number's width is taken off before halving: content from 40, 150 wide, with a number
  // 20 wide, has its middle at 105.
  const middleX = contentX + (contentWidth - barNumberWidth) / 2;
  const columns = placeNotes(stack, contentX, contentWidth, metrics, pxPerSpace);
  const bar: AlignedBar = {
    x: 0,
    width,
    contentX,
    contentWidth,
    middleX,
    ornaments: ornamentsOf(first, closing.staves[0]!, isHead),
    repeatWidth: isHead ? repeatWidthAtSystemHead(stack.staves, metrics) * pxPerSpace : 0,
    restBars,
    staves: stack.staves.map(
      (own, staff): StaffBarLayout => ({
        trackIndex: tracks[staff]!,
        ...(rest
          ? placeOnSign(
              stacks.map(({ staves }) => staves[staff]!),
              contentX,
              contentWidth,
              middleX,
              metrics,
              pxPerSpace,
            )
          : { columns: centreBarRest(columns[staff]!, middleX, pxPerSpace), hiddenBars: NO_HIDDEN_BARS }),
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
        verticalExtent: own.verticalExtent,
        prefix: placePrefix(own.prefix, isHead, pxPerSpace),
        courtesy: isTail ? closing.staves[staff]!.courtesy : null,
      }),
    ),
  };
  // Stored before the move, while x is still 0, so that the next call can move it from there to
  // any place.
  knownBars.set(stack, { bar, stacks, tracks, isHead, isTail, pxPerSpace });
  return moveBar(bar, barIndex, x);
}
