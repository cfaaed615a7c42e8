import type { BarModel, StrumDirection } from "@quavrelle/model";
import type { GlyphName, Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import type { StaffBarScene } from "./aligned.ts";
import type { StaffBarContext } from "./context.ts";
import type { MeasuredBar, TickColumn } from "./measured.ts";

/**
 * A mark of the score as one bar of one staff bears it: it knows the room that it needs, and how it is drawn. Its
 * texts may be wider than the bar; they run on over the next one and make way for each other.
 */
export interface BarMark {
  /** None for a sign on the staff itself, which is drawn beneath the others. */
  readonly bands: readonly BandHeight[];
  /** Draws what stays within the bar. */
  readonly emit?: (scene: StaffBarScene) => readonly Primitive[];
  readonly texts?: (scene: StaffBarScene) => readonly TextBlock[];
  /** The width that the bar needs for its texts before `next`, in staff spaces; 0 when they may run on over it. */
  readonly room?: (bar: MeasuredBar, next: MeasuredBar) => number;
  /** The bands above whose texts reach into the next bar when their own gets no more room than it needs. */
  readonly overhangs?: (bar: MeasuredBar) => readonly number[];
  /** Texts that must stay over the middle of their beats, which make room for them. */
  readonly centred?: readonly CentredText[];
  /**
   * Draws what runs between texts once all of the system have their places: `xs` are those of its own, and those
   * of the bars before end at `leastX`.
   */
  readonly lines?: (scene: StaffBarScene, xs: readonly number[], leastX: number) => readonly Primitive[];
}

/** Measures one kind of mark; null for a bar that does not bear it. */
export type MeasureMark = (
  bar: BarModel,
  context: StaffBarContext,
  metrics: EngraveMetrics,
  columns: readonly TickColumn[],
) => BarMark | null;

/** What the marks around a staff depend on, besides the beats. */
export type EffectContext = Pick<
  StaffBarContext,
  | "staffKind"
  | "trackStaves"
  | "hasSlashes"
  | "hideDynamics"
  | "chordDiagramsInScore"
  | "autoLetRing"
  | "widestText"
  | "previousDynamics"
  | "leadingDynamics"
  | "clefs"
>;

/** A syllable without its hyphen. Pixels; a verse that pauses has width 0. */
export interface Syllable {
  readonly width: number;
  readonly y: number;
  readonly size: number;
  readonly isHyphenated: boolean;
}

/** A text, a sign or a diagram over a staff, with the place that it would like best. Pixels. */
export interface TextBlock {
  readonly x: number;
  /** How far it may move to the left for the sake of the next one. */
  readonly leastX: number;
  readonly width: number;
  readonly top: number;
  readonly bottom: number;
  /** Words that say something by themselves, and must not be read as one with those beside them. */
  readonly isPhrase?: true;
  /** A phrase that the next one may follow closely, as a count or a strum does: each stays at its beat. */
  readonly isShort?: boolean;
  /** Of lyrics: what is sung in each verse, in the middle of the block. */
  readonly syllables?: readonly Syllable[];
  readonly draw: (x: number) => readonly Primitive[];
}

export interface CentredText {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** Index of a band above. */
  readonly band: number;
  /** Staff spaces. */
  readonly width: number;
}

/** A band of one side of the staff. */
export interface BandPlace {
  readonly side: "above" | "below";
  /** Index of the band on its side. */
  readonly band: number;
}

/** A band that is used, with its height in staff spaces. */
interface BandHeight extends BandPlace {
  readonly height: number;
}

/** The bands above a staff, nearest first. */
export const ABOVE_BANDS = [
  "notes",
  "barNumber",
  "whammyDip",
  "whammyRise",
  "golpe",
  "pickStroke",
  "fade",
  "tap",
  "wah",
  "rasgueado",
  "ornament",
  "leftHandTap",
  "stringNumber",
  "palmMute",
  "letRing",
  "harmonicLabel",
  "vibrato",
  "trill",
  "ottava",
  "whammy",
  "barre",
  "fermata",
  "lyrics",
  "chord",
  "timer",
  "beatText",
  "soundChange",
  "direction",
  "section",
  "tempo",
  "volta",
] as const;
export type AboveBandName = (typeof ABOVE_BANDS)[number];

/** The bands below a staff, nearest first. */
export const BELOW_BANDS = [
  "notes",
  "golpeThumb",
  "crescendo",
  "dynamics",
  "ottava",
  "sustainPedal",
] as const;
export type BelowBandName = (typeof BELOW_BANDS)[number];

const indexed = <Name extends string>(names: readonly Name[]) =>
  Object.fromEntries(names.map((name, index) => [name, index])) as Readonly<Record<Name, number>>;

/** Index of each band in every list of band values: `AboveBand.tempo`. */
export const AboveBand = indexed(ABOVE_BANDS);
export const BelowBand = indexed(BELOW_BANDS);

/** What stands in these belongs to the whole score, and is drawn over the first staff of a system only. */
export const SHARED_BANDS: ReadonlySet<number> = new Set([
  AboveBand.barNumber,
  AboveBand.direction,
  AboveBand.section,
  AboveBand.tempo,
  AboveBand.volta,
]);

/** One height per band of one side, in staff spaces; 0: the band is not used. */
export type BandHeights = readonly number[];

/** What one staff bar needs around its staff. */
export interface VerticalExtent {
  readonly above: BandHeights;
  readonly below: BandHeights;
}

/** For each band a set of bars: bit (j mod 32) of word (j div 32) stands for the j-th bar. */
export type BandUsage = readonly Uint32Array[];

/** The bands of one staff over several bars. */
export interface StaffBandExtent extends VerticalExtent {
  readonly aboveUsage: BandUsage;
  readonly belowUsage: BandUsage;
}

/** Stacked bands: how far each one's inner edge stands off the staff, and the height of the stack. */
export interface PackedBands {
  readonly offsets: readonly number[];
  readonly total: number;
}

export type EffectSymbol =
  | {
      readonly kind: "glyph";
      readonly glyph: GlyphName;
      readonly scale: number;
      /** The glyph whose height it takes up. Letters of one row share it, and so their baseline. */
      readonly frame: GlyphName;
    }
  | { readonly kind: "text"; readonly text: string };

/** A symbol that stands in a band at one beat. */
export interface BandEffect extends BandPlace {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly symbol: EffectSymbol;
  /** Place in a stack of like symbols. */
  readonly stack: number;
}

type BeatMark =
  | { readonly kind: "tremolo"; readonly glyph: GlyphName }
  | { readonly kind: "deadSlap" }
  | { readonly kind: "strum"; readonly direction: StrumDirection };

/** A mark that stands on the staff at one beat. */
export interface EffectMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly mark: BeatMark;
}

export interface BarEffects {
  readonly bands: readonly BandEffect[];
  readonly marks: readonly EffectMark[];
  readonly above: BandHeights;
  readonly below: BandHeights;
}

export const SPANNER_KINDS = [
  "palmMute",
  "letRing",
  "harmonicLabel",
  "vibrato",
  "trill",
  "rasgueado",
  "whammy",
  "barre",
  "crescendo",
  "ottava",
] as const;
export type SpannerKind = (typeof SPANNER_KINDS)[number];

/** A technique held over consecutive beats of one voice in one bar. */
export interface BarSpan {
  readonly kind: SpannerKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly fromBeat: number;
  /** An ottava line may end at the notes of another voice. */
  readonly toVoice: number;
  readonly toBeat: number;
  readonly fromBarStart: boolean;
  readonly toBarEnd: boolean;
}

export interface BarSpanners {
  readonly spans: readonly BarSpan[];
  readonly above: BandHeights;
  readonly below: BandHeights;
}

/** A run as one system draws it. */
export interface SystemSpan {
  readonly kind: SpannerKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly fromBar: number;
  readonly fromBeat: number;
  readonly toBar: number;
  readonly toVoice: number;
  readonly toBeat: number;
  readonly continuesBefore: boolean;
  readonly continuesAfter: boolean;
}
