import type { TrackNameOrientation } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import type { PackedBands } from "./bands.ts";
import type { BarStack } from "./bar-stack.ts";
import type { TickColumn } from "./columns.ts";
import type { SystemLink, SystemMark } from "./connections.ts";
import type { NavigationLayout, SectionLayout, SystemSpan, TempoLayout, VoltaLayout } from "./effects.ts";
import type { BarLineSpec, KeySignatureLayout, StandardPrefixLayout } from "./furniture.ts";
import type { MeasuredBar } from "./measured-bar.ts";
import type { BracketSpec, MultiRestPlan, TrackNameLayout } from "./plans.ts";
import type { StaffKind } from "./staff.ts";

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

/** A staff of a system. Pixels from the system's top. */
export interface AlignedStaff {
  readonly trackIndex: number;
  readonly kind: StaffKind;
  /** The top line. */
  readonly top: number;
  readonly lineGap: number;
  readonly lineCount: number;
  readonly bands: PackedBands;
  readonly bandsBelow: PackedBands;
}

/** What stands once per bar, above the first staff or through all of them. */
export interface BarOrnaments {
  readonly left: BarLineSpec | null;
  readonly right: BarLineSpec;
  readonly repeatCount: number;
  readonly volta: VoltaLayout | null;
  readonly section: SectionLayout | null;
  readonly tempo: TempoLayout;
  readonly navigation: NavigationLayout;
}

/** One staff's part of a bar: the measurement with what its place in the system adds. */
export interface StaffBarLayout
  extends Pick<
    MeasuredBar,
    | "beams"
    | "tuplets"
    | "effects"
    | "fermata"
    | "sustainPedal"
    | "beatText"
    | "simile"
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
  readonly courtesy: KeySignatureLayout | null;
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
  readonly staves: readonly StaffBarLayout[];
}

/** A bar where it stands in its system. */
export interface PlacedBar extends AlignedBar {
  readonly barIndex: number;
  /** The same bar as it was laid out, at 0. */
  readonly origin: AlignedBar;
}

export interface PlacedBracket {
  readonly isBrace: boolean;
  readonly x: number;
  readonly top: number;
  readonly bottom: number;
  readonly width: number;
}

export interface PlacedTrackName {
  readonly x: number;
  readonly y: number;
  /** Of the text; a long vertical name is smaller. */
  readonly size: number;
  readonly text: string;
  readonly orientation: TrackNameOrientation;
}

/** What one staff shows across the bars of a system. */
export interface StaffCrossings {
  readonly spans: readonly SystemSpan[];
  readonly links: readonly SystemLink[];
  /** Slides into and out of single notes. */
  readonly marks: readonly SystemMark[];
  /** The bars in which the whammy bar is used. */
  readonly whammyBars: ReadonlySet<number>;
}

/** A system with everything in its place: all that the emitters read. Pixels, `y` in the document. */
export interface AlignedSystem {
  readonly firstBar: number;
  readonly lastBar: number;
  readonly y: number;
  readonly height: number;
  readonly staves: readonly AlignedStaff[];
  /** Without the bars that a multi-bar rest hides. */
  readonly bars: readonly PlacedBar[];
  readonly unhonoredDisplayScaleBars: readonly number[];
  readonly brackets: readonly PlacedBracket[];
  readonly trackNames: readonly PlacedTrackName[];
  /** By staff. */
  readonly crossings: readonly StaffCrossings[];
}
