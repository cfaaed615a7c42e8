import type { Chord, StrumDirection } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";

export type EffectSymbol =
  | {
      readonly kind: "glyph";
      readonly glyph: GlyphName;
      readonly scale: number;
      /** The glyph whose height it takes up. Letters of one row share it, and so their baseline. */
      readonly frame: GlyphName;
    }
  | { readonly kind: "text"; readonly text: string };

/** A band of one side of the staff. */
export interface BandPlace {
  readonly side: "above" | "below";
  /** Index of the band on its side. */
  readonly band: number;
}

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
  readonly toBeat: number;
  readonly continuesBefore: boolean;
  readonly continuesAfter: boolean;
}

/** A block of text, or a chord diagram, at one beat. Lengths in staff spaces. */
export interface Placement {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** Index of a band above. */
  readonly band: number;
  readonly lines: readonly string[];
  readonly size: number;
  readonly align: "left" | "center";
  readonly lineGap: number;
  /** 0: without a frame. */
  readonly framePadding: number;
  readonly width: number;
  readonly diagram: Chord | undefined;
}

export interface BeatTextLayout {
  readonly placements: readonly Placement[];
  readonly above: BandHeights;
}

export interface FermataLayout {
  readonly placements: readonly { readonly tick: number; readonly glyph: GlyphName }[];
  readonly height: number;
}

export interface SustainPedalLayout {
  readonly segments: readonly {
    /** Fractions of the bar. */
    readonly from: number;
    readonly to: number;
    readonly startsHere: boolean;
    readonly endsHere: boolean;
  }[];
  readonly height: number;
}

export interface SectionLayout {
  readonly text: string;
  readonly width: number;
  readonly height: number;
}

export interface SimileLayout {
  readonly glyph: GlyphName;
  readonly placement: "barCenter" | "barStart";
}

/** Places to jump to, each a row of glyphs, and the instructions to jump. */
export interface NavigationLayout {
  readonly targets: readonly (readonly GlyphName[])[];
  readonly jumps: readonly string[];
  readonly height: number;
  /** Of all that stands beside each other. */
  readonly width: number;
}

interface TempoMarkLayout {
  /** Fraction of the bar. */
  readonly position: number;
  readonly bpm: number;
  readonly label: string | undefined;
  readonly labelWidth: number;
  readonly value: string;
  readonly valueWidth: number;
}

interface TempoRampLayout {
  readonly from: number;
  readonly to: number;
  /** The tempo mark that the ramp starts at, when it stands in this bar. */
  readonly markIndex: number | undefined;
  readonly word: string | undefined;
  readonly wordWidth: number;
  readonly continues: boolean;
}

export interface TempoLayout {
  readonly marks: readonly TempoMarkLayout[];
  readonly ramps: readonly TempoRampLayout[];
  readonly height: number;
}

export interface VoltaLayout {
  readonly openLine: boolean;
  readonly closeLine: boolean;
  readonly indent: boolean;
  readonly text: string;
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
  "chord",
  "timer",
  "beatText",
  "soundChange",
  "lyrics",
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
