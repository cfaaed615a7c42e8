import type { TrackNameOrientation } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import type { BarRange } from "../options.ts";
import type { EngraveStaff, StaffKind } from "./context.ts";
import type { PackedBands } from "./marks.ts";
import type {
  BarLineSpec,
  CourtesyLayout,
  MeasuredBar,
  StandardPrefixLayout,
  TickColumn,
  UnsupportedItem,
} from "./measured.ts";

/** A system with everything in its place: all that the emitters read. Pixels, `y` in the document. */
export interface AlignedSystem {
  readonly firstBar: number;
  readonly lastBar: number;
  readonly y: number;
  readonly height: number;
  readonly staves: readonly AlignedStaff[];
  /** Without the bars that a multi-bar rest hides. */
  readonly bars: readonly PlacedBar[];
  /** Where texts must end: at the page's margin, also over a last line that ends before. */
  readonly textsRight: number;
  readonly unhonoredDisplayScaleBars: readonly number[];
  readonly brackets: readonly PlacedBracket[];
  readonly trackNames: readonly PlacedTrackName[];
  /** By staff: all from which what crosses its bars is found. */
  readonly nearby: readonly NearbyBars[];
}

/** The bars of a staff of a system between `LINK_REACH_BARS` before and as many behind them, where there are any. */
export type NearbyBars = readonly (MeasuredBar | undefined)[];

/** A staff of a system. Pixels from the system's top. */
export interface AlignedStaff {
  readonly trackIndex: number;
  readonly kind: StaffKind;
  /** The top line. */
  readonly top: number;
  readonly lineGap: number;
  readonly lineCount: number;
  readonly lineThickness: number;
  readonly bands: PackedBands;
  readonly bandsBelow: PackedBands;
}

/** A bar where it stands in its system. */
export interface PlacedBar extends AlignedBar {
  readonly barIndex: number;
  /** The same bar as it was laid out, at 0. */
  readonly origin: AlignedBar;
}

/** A bar with everything in its place. Pixels. */
export interface AlignedBar {
  readonly x: number;
  readonly width: number;
  readonly contentX: number;
  readonly contentWidth: number;
  /** The middle between the signatures and the right line, where rests of whole bars stand. */
  readonly middleX: number;
  readonly ornaments: BarOrnaments;
  /** What a repeat sign takes between the signatures and the notes of a system's first bar; else 0. */
  readonly repeatWidth: number;
  /** How many bars it stands for as a multi-bar rest; else 0. */
  readonly restBars: number;
  /** It is the first of its system. */
  readonly isHead: boolean;
  /** Its part on one of the staves. */
  staffAt(staffIndex: number): StaffBarLayout;
}

/** What stands once per bar, above the first staff or through all of them. */
export interface BarOrnaments {
  readonly left: BarLineSpec | null;
  readonly right: BarLineSpec;
  readonly repeatCount: number;
}

/** One staff's part of a bar: the measurement with what its place in the system adds. */
export interface StaffBarLayout
  extends Pick<
    MeasuredBar,
    | "beams"
    | "tuplets"
    | "effects"
    | "spanners"
    | "connections"
    | "marks"
    | "emptyBarRest"
    | "bends"
    | "timeSignature"
    | "staffBeats"
    | "stemPlan"
    | "verticalExtent"
  > {
  readonly trackIndex: number;
  readonly columns: readonly PlacedColumn[];
  /** The columns of the bars that its multi-bar rest hides, bar by bar: they all stand on its sign. */
  readonly hiddenBars: readonly (readonly PlacedColumn[])[];
  readonly barNumber: PlacedBarNumber;
  readonly prefix: PlacedPrefix | null;
  /** Only in the last bar of a system. */
  readonly courtesy: CourtesyLayout | null;
}

/** A column where it stands in its system. Pixels. */
export interface PlacedColumn {
  readonly x: number;
  readonly width: number;
  readonly column: TickColumn;
  /** Where its rest stands, when that is the rest of one or more whole bars and therefore in their middle. */
  readonly restX?: number;
}

export interface PlacedBarNumber {
  readonly visible: boolean;
  readonly width: number;
}

export interface PlacedPrefix {
  readonly layout: StandardPrefixLayout;
  readonly showClef: boolean;
  readonly showKeySignature: boolean;
  readonly width: number;
}

export interface PlacedBracket {
  readonly isBrace: boolean;
  readonly x: number;
  readonly top: number;
  readonly bottom: number;
  readonly width: number;
}

export interface PlacedTrackName {
  /** Where a horizontal name ends, whatever the font; the middle of a vertical one. */
  readonly x: number;
  readonly y: number;
  /** Of the text; a long vertical name is smaller. */
  readonly size: number;
  readonly text: string;
  readonly orientation: TrackNameOrientation;
}

/** All that one bar of one staff is drawn with. Pixels. */
export interface StaffBarScene {
  readonly bar: AlignedBar;
  readonly staffBar: StaffBarLayout;
  readonly staff: AlignedStaff;
  /** What belongs to the whole score is drawn over the first staff only. */
  readonly isFirstStaff: boolean;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** What all bars of one staff of a system are drawn with. The staff stands at 0, wherever its system has it. */
export interface StaffFrame extends Omit<StaffBarScene, "bar" | "staffBar"> {
  readonly staffIndex: number;
  /** Where its bar lines end: at its own bottom line or at the next staff. */
  readonly barLineEnd: number;
}

/** What everything that crosses bars is drawn with. Pixels. */
export interface SystemFrame {
  /** Where the bars begin and end. */
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** All that the layout of a system reads, the same for every system of a document. */
export interface LayoutInput {
  /** By staff, then by bar index. */
  readonly measurements: readonly (readonly MeasuredBar[])[];
  /** By bar index. */
  readonly stacks: readonly BarStack[];
  /** By staff: the track it belongs to. */
  readonly visibleTracks: readonly number[];
  readonly lineCounts: readonly number[];
  readonly staffKinds: readonly StaffKind[];
  readonly brackets: readonly BracketSpec[];
  /** Staff spaces left of the staves for brackets and braces. */
  readonly accoladeWidth: number;
  readonly trackNames: TrackNameLayout;
  readonly multiRest: MultiRestPlan;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
  /** Of the document, in px. */
  readonly width: number;
  /** One endless system. */
  readonly horizontal: boolean;
}

/** One bar on all staves, with what they need together. Lengths in staff spaces. */
export interface BarStack {
  readonly staves: readonly MeasuredBar[];
  readonly grid: TimeGrid;
  /** What stands before the first note and after the last. */
  readonly leftPad: number;
  readonly rightPad: number;
  /** The least width, at which neither notes nor pads touch. */
  readonly width: number;
  /** The widths at which no note has far more than an equal one, and at which equal notes look even. */
  readonly bearableWidth: number;
  readonly evenWidth: number;
  /** What it would have among bars that are all as dense as each other. */
  readonly wishedWidth: number;
  /** What it needs on top when it opens a system, and when it closes one. */
  readonly leadWidth: number;
  readonly courtesyWidth: number;
  /** Its share of a system's spare width. */
  readonly weight: number;
  readonly displayScale: number | undefined;
  readonly canStartSystem: boolean;
  /** The staves over which something is written that may need more room. */
  readonly textStaves: readonly number[];
}

/** The moments of one bar, at which the notes of all its staves meet. */
export interface TimeGrid {
  /** By staff. */
  readonly columns: readonly (readonly GridColumn[])[];
  /** The room before the first moment. */
  readonly lead: number;
  readonly spacing: Spacing;
}

/** The widths of a bar's gaps at some rooms. In between they grow steadily from one to the next. */
export interface Spacing {
  /** Nothing touches. */
  readonly tight: GapWidths;
  /** No note has far more than an equal one, or less than a shorter one. */
  readonly bearable: GapWidths;
  /** Equal notes look even. */
  readonly even: GapWidths;
  /** Every note has what its length asks for. */
  readonly ample: GapWidths;
  /** In these proportions they grow from there on. */
  readonly growth: GapWidths;
}

export interface GapWidths {
  readonly gaps: readonly number[];
  readonly sum: number;
}

/** A column of one staff on the grid. */
export interface GridColumn {
  readonly column: TickColumn;
  /** Index of its moment. */
  readonly moment: number;
  /** What it draws before and after its moment, and how much of that its notes take. */
  readonly before: number;
  readonly after: number;
  readonly notesBefore: number;
  readonly notesAfter: number;
}

/** The stretch from one moment to the next, and from the last to the end of the bar. */
export interface Gap {
  readonly ticks: number;
  /** The length of the shortest note that lasts through it. */
  shortest: number;
  /** The width below which something would touch. */
  least: number;
}

/** How the staves of a system stand on their page. */
export interface StaffFit {
  /** How close: 0 is as usual, 1 as close as their ink allows. */
  readonly squeeze: number;
  /** The staff spaces that they take on top of their usual distances, all together. */
  readonly spread: number;
}

/** The bars of one system. */
export type SystemPlan = BarRange;

export interface MultiRestGroup {
  readonly startBar: number;
  readonly lastBar: number;
}

/** The bars that collapse into multi-bar rests. */
export interface MultiRestPlan {
  readonly groups: readonly MultiRestGroup[];
  /** By bar index, the group that holds the bar. */
  readonly groupOf: readonly (MultiRestGroup | undefined)[];
}

/** The staves of one instrument. */
export interface StaffGroup {
  readonly trackIndexes: readonly number[];
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly standardStaffCount: number;
  readonly midiProgram: number;
  readonly isPercussion: boolean;
}

export interface BracketSpec {
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly isBrace: boolean;
}

/** Heights of a staff's lines and of the bands around them, in staff spaces. */
export interface StaffSpan {
  readonly height: number;
  readonly above: number;
  readonly below: number;
}

export interface TrackNameSlot {
  readonly firstStaff: number;
  readonly lastStaff: number;
  readonly text: string;
  readonly orientation: TrackNameOrientation;
}

export interface TrackNameLayout {
  readonly firstSystem: readonly TrackNameSlot[];
  readonly otherSystems: readonly TrackNameSlot[];
  readonly firstSystemWidth: number;
  readonly otherSystemsWidth: number;
}

/** A song reduced to what will be drawn. */
export interface NormalizedScore {
  readonly staves: readonly EngraveStaff[];
  readonly brackets: readonly BracketSpec[];
  readonly trackNames: TrackNameLayout;
  readonly multiRest: MultiRestPlan;
  readonly unsupported: readonly UnsupportedItem[];
}

/** What the division into systems needs to know of a bar. Staff spaces. */
export interface BarWidth {
  /** The least that it needs, and what it would have on a page that is equally dense everywhere. */
  readonly body: number;
  readonly wished: number;
  /** On top when the bar opens a system. */
  readonly lead: number;
  /** On top when the bar closes a system. */
  readonly courtesy: number;
  readonly canStartSystem: boolean;
  /** Inside a multi-bar rest, after its first bar. */
  readonly hidden: boolean;
}

/** Stored bar counts: one for each of the first systems, then `fallback`. */
export interface SystemsLayout {
  readonly counts: readonly number[];
  readonly fallback: number;
}
