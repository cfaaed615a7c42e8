import type { VerticalExtent } from "./bands.ts";
import type { BendEntry } from "./bends.ts";
import type { TickColumn } from "./columns.ts";
import type { BarConnections } from "./connections.ts";
import type {
  BarEffects,
  BarSpanners,
  BeatTextLayout,
  FermataLayout,
  NavigationLayout,
  SectionLayout,
  SimileLayout,
  SustainPedalLayout,
  TempoLayout,
  VoltaLayout,
} from "./effects.ts";
import type {
  BarLines,
  BarNumberLayout,
  KeySignatureLayout,
  StandardPrefixLayout,
  TimeSignatureLayout,
} from "./furniture.ts";
import type { BeamGroup, StemPlan, TupletGroup } from "./rhythm.ts";
import type { StaffBeat } from "./staff-beat.ts";
import type { UnsupportedItem } from "./unsupported.ts";

/**
 * All that is known of one bar of one staff before its system is: what it shows and how much room it needs.
 * Lengths in staff spaces. Never changed after it was made, so that identity tells whether a system can stay.
 */
export interface MeasuredBar {
  /** Empty for a bar without beats. */
  readonly columns: readonly TickColumn[];
  readonly beams: readonly BeamGroup[];
  readonly tuplets: readonly TupletGroup[];
  readonly effects: BarEffects;
  readonly spanners: BarSpanners;
  readonly connections: BarConnections;
  readonly bends: readonly BendEntry[];
  readonly verticalExtent: VerticalExtent;
  readonly barLines: BarLines;
  readonly fermata: FermataLayout;
  readonly sustainPedal: SustainPedalLayout;
  readonly beatText: BeatTextLayout;
  readonly section: SectionLayout | null;
  readonly tempo: TempoLayout;
  readonly navigation: NavigationLayout;
  readonly simile: SimileLayout | null;
  readonly timeSignature: TimeSignatureLayout | null;
  readonly repeatCount: number;
  readonly volta: VoltaLayout | null;
  readonly barNumber: BarNumberLayout;
  /** Widths before the first column and after the last. */
  readonly leftPad: number;
  readonly rightPad: number;
  /** Empty on tablature. */
  readonly staffBeats: readonly StaffBeat[];
  /** Null on tablature. */
  readonly stemPlan: StemPlan | null;
  /** Standard staves only. */
  readonly prefix: StandardPrefixLayout | null;
  /** The next bar's key, shown where a system ends before it. */
  readonly courtesy: KeySignatureLayout | null;
  readonly minWidth: number;
  /** What the bar needs on top when it opens a system, and when it closes one. */
  readonly leadWidth: number;
  readonly courtesyWidth: number;
  /** Its share of a system's spare width. */
  readonly weight: number;
  readonly emptyBarRest: boolean;
  readonly displayScale: number | undefined;
  /** Located by voice and beat alone: `trackIndex` and `barIndex` are 0 until `stampLocations`. */
  readonly unsupported: readonly UnsupportedItem[];
}
