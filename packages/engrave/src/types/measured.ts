import type { BarLineStyle, BeatAddress, NoteValue, StemDirection, StepRange } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import type { BendEntry, BendHead, WhammyHead } from "./bends.ts";
import type { BarEffects, BarMark, BarSpanners, VerticalExtent } from "./marks.ts";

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
  readonly marks: readonly BarMark[];
  readonly timeSignature: TimeSignatureLayout | null;
  readonly repeatCount: number;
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
  readonly courtesy: CourtesyLayout;
  readonly minWidth: number;
  /** What the bar needs on top when it opens a system, and when it closes one. */
  readonly leadWidth: number;
  readonly courtesyWidth: number;
  /** Its share of a system's spare width. */
  readonly weight: number;
  /** Nothing sounds in it: a whole rest stands in its middle. */
  readonly emptyBarRest: boolean;
  /** That one, or a rest of its own that lasts for the whole bar, which stands there, too. */
  readonly hasBarRest: boolean;
  readonly displayScale: number | undefined;
  readonly canStartSystem: boolean;
  /** Located by voice and beat alone: `trackIndex` and `barIndex` are 0 until `stampLocations`. */
  readonly unsupported: readonly UnsupportedItem[];
}

/** What stands on one string of the tablature. */
export interface FretText {
  readonly string: number;
  readonly text: string;
  /** Drawn smaller after the text: a trill's fret, or a harmonic's. */
  readonly suffix: string | undefined;
  /** Where voices have different frets on the string: how far from the start of the beat's body this one stands. */
  readonly beside?: { readonly left: number; readonly width: number };
}

/** One voice's beat, or one step of its grace notes, in a column. Widths in staff spaces. */
export interface ColumnCell
  extends Pick<
    StaffBeat,
    | "heads"
    | "accidentals"
    | "accidentalWidth"
    | "fingerings"
    | "ghostSteps"
    | "prefixWidth"
    | "articulations"
    | "stemEnd"
    | "bendHeads"
    | "whammyHeads"
    | "techniques"
  > {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly isGrace: boolean;
  readonly graceIndex: number;
  readonly isRest: boolean;
  readonly deadSlapped: boolean;
  /** A rest that is not drawn: another voice plays, or one sign stands for all rests. */
  readonly uselessRest: boolean;
  readonly duration: NoteValue;
  readonly dots: number;
  /** Tablature only. */
  readonly frets: readonly FretText[];
  /** The widest fret text of the column, on whose middle all its frets are centred. */
  readonly fretAxisWidth: number;
  readonly stemDirection: StemDirection;
  /** A single grace note before the beat: its stem is crossed. */
  readonly isAcciaccatura: boolean;
  /** A flag stands right of the heads. */
  readonly hasFlagBeside: boolean;
  readonly contentWidth: number;
  readonly bodyWidth: number;
  /** Where the notes of all voices of the column end, behind which its dots stand. */
  readonly notesWidth: number;
  readonly leadingWidth: number;
  /** Room after the notes, for one for the ties, slurs and slides that lead on from them. */
  readonly linkWidth: number;
  /** Staff lines by which a rest stands below its usual place. */
  readonly restOffset: number;
  /** The rest was moved clear of another voice's notes. */
  readonly restAvoided: boolean;
}

/** Everything that starts at one tick of a bar. Each grace step has a column of its own before its beat. */
export interface TickColumn {
  readonly tick: number;
  readonly isGrace: boolean;
  readonly graceIndex: number;
  /** Until the next column; 0 for grace notes. */
  readonly ticks: number;
  readonly width: number;
  /** The part of the width that lies before the bodies. */
  readonly leading: number;
  /** What the texts over it, or the cursor behind it, need from when it sounds until the next column does; else 0. */
  readonly textRoom: number;
  readonly cells: readonly ColumnCell[];
}

export interface NoteHead {
  /** Half line gaps down from the top line. */
  readonly steps: number;
  readonly glyph: GlyphName;
  /** 0 on the stem's own side, 1 on its other side, further ones right of both. */
  readonly column: number;
  /** `noteLineOf` its note: by it ties, slides and bends find the head. */
  readonly string: number | undefined;
}

/** An accidental or fingering. */
export interface PrefixGlyph {
  readonly glyph: GlyphName;
  readonly steps: number;
  /** Staff spaces from its left edge to where the heads begin. */
  readonly offset: number;
}

export type ArticulationName = "staccato" | "accent" | "marcato" | "tenuto";

export interface TechniqueGlyph {
  readonly glyph: GlyphName;
  /** "above", "below" or "inside"; anything else means the side away from the stem. */
  readonly placement: string;
  readonly steps: number;
}

/** What a staff with noteheads shows of one beat, or of one step of its grace notes. Widths in staff spaces. */
export interface StaffBeat {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly isGrace: boolean;
  /** 0 for the beat itself. */
  readonly graceIndex: number;
  readonly direction: StemDirection;
  readonly dots: number;
  readonly heads: readonly NoteHead[];
  readonly accidentals: readonly PrefixGlyph[];
  readonly accidentalWidth: number;
  readonly headWidth: number;
  readonly fingerings: readonly PrefixGlyph[];
  readonly ghostSteps: readonly number[];
  /** Room before the accidentals: fingerings, ghost parenthesis and pre-bent heads. */
  readonly prefixWidth: number;
  /** Room after the heads. */
  readonly suffixWidth: number;
  readonly articulations: readonly ArticulationName[];
  /** Where the articulations begin if another voice has notes in their place. Staff spaces below the top line. */
  readonly stemEnd: number | undefined;
  readonly bendHeads: readonly BendHead[];
  readonly whammyHeads: readonly WhammyHead[];
  readonly techniques: readonly TechniqueGlyph[];
}

/** Names a beat, or a grace step of it, within a staff bar: "0:3", "0:3:g1". */
export function staffBeatKey(voiceIndex: number, beatIndex: number, isGrace = false, graceIndex = 0): string {
  return isGrace ? `${voiceIndex}:${beatIndex}:g${graceIndex}` : `${voiceIndex}:${beatIndex}`;
}

export const staffBeatsByKey = (staffBeats: readonly StaffBeat[]): ReadonlyMap<string, StaffBeat> =>
  new Map(
    staffBeats.map((beat) => [
      staffBeatKey(beat.voiceIndex, beat.beatIndex, beat.isGrace, beat.graceIndex),
      beat,
    ]),
  );

/** From what the stem rule decides on a whole staff bar. Only staves with noteheads have one. */
export interface StemSource {
  /** Step of the middle line. */
  readonly middleSteps: number;
  readonly rangeOf: (voiceIndex: number, beatIndex: number) => StepRange | undefined;
  readonly forcedDirection: StemDirection | undefined;
}

/** The same for one group of beats. */
export interface StemAuto {
  readonly middleSteps: number;
  readonly range: StepRange | undefined;
  /** Of each beat. */
  readonly ranges: readonly (StepRange | undefined)[];
  readonly forcedDirection: StemDirection | undefined;
}

/** A beat with a stem. */
export interface StemEntry {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly tick: number;
  /** In a tuplet, whose ticks are shorter: from the start of the beam, as its notes are written. */
  readonly writtenTick?: number;
  readonly beamCount: number;
  /** Of a half note on tablature, which has no head to tell it from a quarter by. */
  readonly isShort?: true;
}

/** Beats under one beam, or one beat with its flag. */
export interface BeamGroup {
  readonly voiceIndex: number;
  readonly direction: StemDirection;
  readonly beats: readonly StemEntry[];
  /** Beat indexes after which the inner beams break. */
  readonly secondaryBreaks: readonly number[];
}

export interface TupletGroup {
  readonly voiceIndex: number;
  readonly numerator: number;
  readonly denominator: number;
  readonly beats: readonly { readonly beatIndex: number; readonly tick: number }[];
  readonly endTick: number;
  readonly isFull: boolean;
  readonly direction: StemDirection;
  readonly label: string;
  readonly hasBracket: boolean;
  readonly bracketHooks: boolean;
}

/** Where stems begin and end: staff spaces below the top line, by index of the beam group. */
export interface StemPlan {
  readonly tips: readonly number[];
  /** The tips with the room that a sloping beam may take. */
  readonly extents: readonly number[];
  /** Each beat's own tip; undefined for a beat without heads. */
  readonly candidates: readonly (readonly (number | undefined)[])[];
  /** Where each stem meets its head, by `staffBeatKey`. */
  readonly feet: ReadonlyMap<string, number>;
}

/** The inner edge of a beam over a rest. Staff spaces below the top line. */
export interface BeamEdge {
  readonly direction: StemDirection;
  readonly y: number;
}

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

/** The next bar's signatures, where they change: shown where a system ends before it. */
export interface CourtesyLayout {
  readonly key: KeySignatureLayout | null;
  readonly time: TimeSignatureLayout | null;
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

/** A note that links can start or end at. */
export interface LinkAnchor {
  readonly beat: number;
  /** 0 for notes without one. */
  readonly fret: number;
  /** Undefined for a note of the beat itself. */
  readonly graceIndex: number | undefined;
}

type LinkKind = "tie" | "hammerPull" | "slide";

/** Which way an arc bulges from its notes. "over" stands above the whole tablature. */
export type ArcSide = StemDirection | "over";

/**
 * A link from a note to the next on the same string. In every record here `string` is `noteLineOf` the note,
 * so that ties also work for notes without strings.
 */
export interface BarLink {
  readonly kind: LinkKind;
  /** "shift" or "legato" for slides, else empty. */
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  /** Undefined when it lies in a bar before. */
  readonly from: LinkAnchor | undefined;
  /** Undefined when it lies in the bar after. */
  readonly to: LinkAnchor | undefined;
  /** Where its arc goes among several voices or frets; undefined where it keeps away from the stem. */
  readonly side: ArcSide | undefined;
  /** Of a tie into a later ending or a coda: it comes from where the repeat or jump begins. */
  readonly isOverJump?: true;
}

type SlideMarkKind = "slideIn" | "slideOut";

/** A slide into or out of a single note. */
export interface BarSlideMark {
  readonly kind: SlideMarkKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  readonly beat: number;
}

export interface BarConnections {
  readonly links: readonly BarLink[];
  readonly marks: readonly BarSlideMark[];
  /** The first and last note of each string of each voice, by `anchorKey`. */
  readonly firstNotes: ReadonlyMap<string, LinkAnchor>;
  readonly lastNotes: ReadonlyMap<string, LinkAnchor>;
}

export interface LinkEnd extends LinkAnchor {
  readonly bar: number;
}

/** A link as one system draws it. An end outside the system is undefined. */
export interface SystemLink {
  readonly kind: LinkKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  readonly from: LinkEnd | undefined;
  readonly to: LinkEnd | undefined;
  /** The target fret is at least the source fret. */
  readonly ascending: boolean;
  readonly side: ArcSide | undefined;
}

export interface SystemMark extends BarSlideMark {
  readonly bar: number;
}

/** Something that the score holds and the engraver does not draw. */
export interface UnsupportedItem {
  readonly category: UnsupportedCategory;
  readonly code: UnsupportedCode;
  readonly count: number;
  /** The first ones, at most 5. */
  readonly locations: readonly BeatAddress[];
}

export type UnsupportedCategory = "staff" | "notation" | "modelData" | "layout";

/** Each code with the kind of thing that is not drawn. */
export const UNSUPPORTED_CODES = {
  "percussion-hidden": "staff",
  "tablature-hidden": "staff",
  "pitched-staff": "staff",
  "numbered-notation": "notation",
  "triplet-feel": "notation",
  "beaming-rule-duration": "notation",
  "slashed-beat": "notation",
  "tablature-fingering": "notation",
  "timer-position": "notation",
  "multi-bar-rest": "modelData",
  "bar-display-scale": "layout",
} as const satisfies Record<string, UnsupportedCategory>;
export type UnsupportedCode = keyof typeof UNSUPPORTED_CODES;
