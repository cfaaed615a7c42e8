import type { BarLineStyle } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";

export type BarLinePartKind = "thin" | "thick" | "dashed" | "dotted" | "short" | "tick" | "repeatDots";

/** Lengths in staff spaces from the sign's left edge. */
export interface BarLinePart {
  readonly kind: BarLinePartKind;
  readonly offset: number;
  readonly width: number;
}

export interface BarLineSpec {
  readonly sign: BarLineStyle;
  readonly parts: readonly BarLinePart[];
  readonly width: number;
}

export interface BarLines {
  /** Inside a system; null where the bar before has drawn it. */
  readonly left: BarLineSpec | null;
  readonly leftAtSystemHead: BarLineSpec;
  readonly right: BarLineSpec;
}

export interface BarNumberLayout {
  readonly inSystem: boolean;
  readonly atSystemHead: boolean;
  readonly width: number;
  readonly widthAtSystemHead: number;
}

export interface ClefLayout {
  readonly glyph: GlyphName;
  readonly ottava: { readonly glyph: GlyphName; readonly above: boolean } | null;
  readonly steps: number;
  readonly width: number;
}

export interface KeySignatureLayout {
  readonly accidentals: readonly { readonly glyph: GlyphName; readonly steps: number }[];
  readonly width: number;
}

/** Clef and key signature before the notes. */
export interface StandardPrefixLayout {
  readonly clef: ClefLayout;
  readonly keySignature: KeySignatureLayout;
  readonly clefInSystem: boolean;
  readonly keySignatureInSystem: boolean;
  readonly width: number;
  readonly widthAtSystemHead: number;
}

export interface TimeSignatureLayout {
  readonly symbol: "common" | "cut" | "digits";
  readonly numerator: string;
  readonly denominator: string;
  readonly parenthesized: boolean;
  readonly scale: number;
  readonly width: number;
}
