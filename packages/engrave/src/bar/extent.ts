import { bendReach, whammyReach } from "../bends/reach.ts";
import { tabArcReach } from "../links/tab-arcs.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { beamCount } from "../rhythm/beams.ts";
import { flagOverhang } from "../rhythm/flags.ts";
import { restSpan } from "../rhythm/rests.ts";
import { tabRhythmOffset } from "../staff-kinds.ts";
import { aboveBands, belowBands, widestBands } from "../system/bands.ts";
import type { VerticalExtent } from "../types/bands.ts";
import type { TickColumn } from "../types/columns.ts";
import type { BarLink } from "../types/connections.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import type { StaffGeometry } from "../types/staff.ts";
import { barNumberBandHeight } from "./bar-number.ts";

/** How far ink reaches beyond the top and bottom line, in staff spaces; never negative. */
export interface Reach {
  readonly above: number;
  readonly below: number;
}

/** The reach of rests that were moved clear of notes. */
export function avoidedRestReach(columns: readonly TickColumn[], staff: StaffGeometry): Reach {
  let above = 0;
  let below = 0;
  for (const { cells } of columns) {
    for (const cell of cells) {
      if (!cell.restAvoided) continue;
      const span = restSpan(cell, staff);
      above = Math.max(above, -span.top * staff.lineGap);
      below = Math.max(below, (span.bottom - (staff.lineCount - 1)) * staff.lineGap);
    }
  }
  return { above, below };
}

/** How far down the stems of a tablature reach below their start, with beams and flags; 0 without any. */
function tabStemReach({ beams, tuplets, columns }: ExtentInput, metrics: EngraveMetrics): number {
  let reach = tuplets.length > 0 ? metrics.stemLength + metrics.beamThickness : 0;
  for (const { beats } of beams) {
    const flags = beats.length === 1 ? flagOverhang(beats[0]!.beamCount, "down") : 0;
    reach = Math.max(reach, metrics.stemLength + Math.max(metrics.beamThickness, flags));
  }
  for (const { isGrace, cells } of columns) {
    for (const { frets, duration } of isGrace ? cells : []) {
      const stem = metrics.stemLength + flagOverhang(beamCount(duration), "down");
      if (frets.length > 0) reach = Math.max(reach, stem * metrics.graceScale);
    }
  }
  return reach;
}

interface ExtentInput
  extends Pick<
    MeasuredBar,
    | "columns"
    | "beams"
    | "tuplets"
    | "repeatCount"
    | "barNumber"
    | "volta"
    | "effects"
    | "spanners"
    | "fermata"
    | "beatText"
    | "section"
    | "tempo"
    | "navigation"
    | "bends"
    | "sustainPedal"
  > {
  /** Null on tablature. */
  readonly staffReach: Reach | null;
  readonly restReach: Reach;
  readonly links: readonly BarLink[];
  readonly lineCount: number;
}

function notesBand(input: ExtentInput, metrics: EngraveMetrics): Reach {
  const { staffReach, restReach, tuplets } = input;
  const tupletReach = metrics.tupletBracketOffset + metrics.tupletNumberSize;
  const tupletUp = tuplets.some((tuplet) => tuplet.direction === "up") ? tupletReach : 0;
  const tupletDown = tuplets.some((tuplet) => tuplet.direction === "down") ? tupletReach : 0;
  if (staffReach) {
    return {
      above: Math.max(staffReach.above, restReach.above) + tupletUp,
      below: Math.max(staffReach.below, restReach.below) + tupletDown,
    };
  }
  const stems = tabStemReach(input, metrics);
  return {
    above: Math.max(
      0,
      bendReach(input.bends, input.lineCount, metrics),
      tabArcReach(input.links, input.lineCount, metrics),
      restReach.above,
    ),
    below: Math.max(stems > 0 ? tabRhythmOffset(metrics) + stems + tupletDown : 0, restReach.below),
  };
}

/** The height of every band that the bar needs above and below its staff. */
export function measureVerticalExtent(input: ExtentInput, metrics: EngraveMetrics): VerticalExtent {
  const notes = notesBand(input, metrics);
  const whammy = whammyReach(input.bends, metrics);
  const above = aboveBands({
    notes: notes.above,
    whammyDip: whammy.dip,
    whammyRise: whammy.rise,
    barNumber: barNumberBandHeight(input.repeatCount, input.barNumber, metrics),
    fermata: input.fermata.height,
    direction: input.navigation.height,
    section: input.section?.height ?? 0,
    tempo: input.tempo.height,
    volta: input.volta?.height ?? 0,
  });
  const below = belowBands({ notes: notes.below, sustainPedal: input.sustainPedal.height });
  const { effects, spanners, beatText } = input;
  return {
    above: [effects.above, spanners.above, beatText.above].reduce(widestBands, above),
    below: [effects.below, spanners.below].reduce(widestBands, below),
  };
}
