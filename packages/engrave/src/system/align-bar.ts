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
import type { MeasuredBar } from "../types/measured-bar.ts";
import { centreBarRest, placeOnSign } from "./bar-rests.ts";
import { type BarShare, barPads } from "./bar-widths.ts";
import { moveBar } from "./move-bar.ts";
import { placeColumns } from "./place-columns.ts";
import { placeOnGrid, timeGridOf } from "./time-grid.ts";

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

/** The columns of a bar, staff by staff. */
function placeNotes(
  { staffKinds, metrics, pxPerSpace }: LayoutInput,
  measured: readonly MeasuredBar[],
  x: number,
  width: number,
): readonly (readonly PlacedColumn[])[] {
  if (measured.length === 1) return [placeColumns(measured[0]!.columns, x, width, metrics, pxPerSpace)];
  return placeOnGrid(timeGridOf(measured, staffKinds, metrics), x, width, metrics, pxPerSpace);
}

/** Lays a bar out at 0 and moves it to its place. Gives the same record as last time for a bar that stays as it is there. */
export function alignBar(input: LayoutInput, share: BarShare, place: BarPlace): PlacedBar {
  const { pxPerSpace, metrics, visibleTracks: tracks } = input;
  const { isHead, isTail } = place;
  const barIndex = share.bar;
  const multiRest = input.multiRest.groupOf[barIndex] ?? null;
  const measured = input.measurements.map((staff) => staff[barIndex]!);
  const closing = multiRest ? input.measurements.map((staff) => staff[multiRest.lastBar]!) : measured;

  const pads = barPads(input, barIndex);
  const leftPad = pads.left + (isHead ? place.lead : 0);
  const rightPad = pads.right + (isTail ? place.courtesy : 0);
  const x = (place.left + share.x) * pxPerSpace;
  const width = share.width * pxPerSpace;
  const contentX = leftPad * pxPerSpace;
  const contentWidth = Math.max(0, width - (leftPad + rightPad) * pxPerSpace);

  const restBars = multiRest
    ? input.measurements.map((staff) => staff.slice(multiRest.startBar, multiRest.lastBar + 1))
    : [];
  const measurements = multiRest ? restBars.flat() : measured;
  const known = knownBars.get(measured[0]!);
  if (
    known?.bar.barIndex === barIndex &&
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
    return moveBar(known.bar, x);
  }

  const barNumberWidth = placeBarNumber(measured[0]!.barNumber, isHead, pxPerSpace).width;
  const middleX = contentX + (contentWidth - barNumberWidth) / 2;
  const columns = placeNotes(input, measured, contentX, contentWidth);
  const bar: AlignedBar = {
    barIndex,
    x: 0,
    width,
    contentX,
    contentWidth,
    middleX,
    ornaments: ornamentsOf(measured[0]!, closing[0]!, isHead),
    repeatWidth: isHead ? repeatWidthAtSystemHead(measured, metrics) * pxPerSpace : 0,
    multiRest,
    staves: measured.map(
      (own, staff): StaffBarLayout => ({
        trackIndex: tracks[staff]!,
        ...(multiRest
          ? placeOnSign(restBars[staff]!, contentX, contentWidth, middleX, metrics, pxPerSpace)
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
        prefix: placePrefix(own.prefix, isHead, pxPerSpace),
        courtesy: isTail ? closing[staff]!.courtesy : null,
      }),
    ),
  };
  knownBars.set(measured[0]!, { bar, measurements, tracks, isHead, isTail, metrics, pxPerSpace });
  return moveBar(bar, x);
}
