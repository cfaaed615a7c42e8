import type {
  BarLineStyle,
  BarNumberDisplay,
  BeamingRule,
  Clef,
  Direction,
  Dynamics,
  Fermata,
  Ottava,
  PercussionArticulation,
  Section,
  SimileMark,
  SustainPedal,
  TempoChange,
  TimeSignature,
  TrackModel,
} from "@quavrelle/model";
import type { CarriedDynamics } from "../marks/dynamics.ts";
import type { TiedNoteDisplay } from "../options.ts";
import type { BendCarry } from "./bends.ts";

/**
 * Everything that one bar of one staff inherits from its surroundings. With the bar record and the metrics
 * it decides the measurement alone; `barContextKey` covers every field, so a new field belongs there too.
 */
export interface StaffBarContext {
  readonly staffKind: StaffKind;
  readonly trackStaves: TrackStaves;
  /** The track shows rhythm slashes, alone or above its other staves. */
  readonly hasSlashes: boolean;
  readonly lineCount: number;
  readonly timeSignature: TimeSignature;
  /** How long the bar is if it is a pickup that has music, on whichever staff. */
  readonly pickupTicks: number | undefined;
  readonly beamingRule: BeamingRule | undefined;
  readonly tiedNoteDisplay: TiedNoteDisplay;
  readonly isFirstBar: boolean;
  /** How many digits its number has: bars that only move keep their measurement. */
  readonly barNumberDigits: number;
  readonly barNumberDisplay: BarNumberDisplay;
  readonly hideDynamics: boolean;
  readonly hideUselessRests: boolean;
  readonly hideTupletBracket: boolean;
  readonly chordDiagramsInScore: boolean;
  readonly autoLetRing: boolean;
  /** A wider text takes several lines. Staff spaces. */
  readonly widestText: number;
  /** Undefined before the staff's first note. */
  readonly previousDynamics: CarriedDynamics | undefined;
  /** How loud another staff of the instrument plays that leads this one; undefined where it doesn't matter. */
  readonly leadingDynamics: Dynamics | undefined;
  /** Undefined when nothing runs into the bar. */
  readonly bendCarry: BendCarry | undefined;
  /** Those that this staff shows: of a piano, the lower one shows all. */
  readonly sustainPedals: readonly SustainPedal[] | undefined;
  readonly sustainPedalDown: boolean;
  /** Undefined also for a mark that repeats nothing. */
  readonly simileMark: SimileMark | undefined;
  /** Of staves that begin with a clef: standard notation and drums. */
  readonly clefs: ClefContext | undefined;
  /** Percussion staves only. */
  readonly percussion: { readonly articulations: readonly PercussionArticulation[] } | undefined;
  readonly percussionDigest: string;
  readonly masterBar: MasterBarInput;
}

/** Clef and key of a bar and of its neighbours. */
export interface ClefContext {
  readonly clef: Clef;
  readonly clefOttava: Ottava | undefined;
  /** Undefined in the first bar. */
  readonly previousClef: Clef | undefined;
  readonly previousClefOttava: Ottava | undefined;
  /** Accidentals in force: sharps are positive, flats negative. */
  readonly keySignature: number;
  /** 0 in the first bar. */
  readonly previousKeySignature: number;
  /** Undefined in the last bar. */
  readonly nextKeySignature: number | undefined;
  /** Undefined for drums. */
  readonly pitch: StaffPitch | undefined;
}

export interface MasterBarInput {
  readonly context: MasterBarContext;
  /** Equal keys mean equal contexts. */
  readonly key: string;
}

/** A time signature with the way in which it is written. */
export interface WrittenTimeSignature {
  readonly timeSignature: TimeSignature;
  readonly isCommon: boolean;
  readonly isFreeTime: boolean;
}

/** What a master bar shows, its neighbours taken into account. One record per bar, shared by all staves. */
export interface MasterBarContext {
  readonly showTimeSignature: boolean;
  readonly timeSignatureCommon: boolean;
  /** What the next bar writes, if it writes a time signature; undefined also for the last bar. */
  readonly nextTimeSignature: WrittenTimeSignature | undefined;
  readonly isFreeTime: boolean;
  readonly repeatStart: boolean;
  /** How often the repeat that ends here is played; 0 when none ends here. */
  readonly repeatCount: number;
  readonly isDoubleBar: boolean;
  /** The last bar of the song. */
  readonly isLast: boolean;
  readonly barLineLeft: BarLineStyle | undefined;
  readonly barLineRight: BarLineStyle | undefined;
  /** The sign that the bar before ends with; undefined for the first bar. */
  readonly previousBarLineRight: BarLineStyle | undefined;
  readonly alternateEndings: readonly number[] | undefined;
  readonly previousAlternateEndings: readonly number[] | undefined;
  readonly nextAlternateEndings: readonly number[] | undefined;
  /** Only a repeat or a jump leads here, as into a second ending, and not the bar before it. */
  readonly isJumpedTo: boolean;
  readonly fermata: readonly Fermata[] | undefined;
  readonly section: Section | undefined;
  /** The first bar's list begins with the song's own tempo. */
  readonly tempoChanges: readonly TempoChange[] | undefined;
  readonly tempoRamps: readonly TempoRamp[] | undefined;
  readonly directions: readonly Direction[] | undefined;
  readonly displayScale: number | undefined;
}

/** The piece of a gradual tempo change that lies in one bar; `from` and `to` are fractions of the bar. */
export interface TempoRamp {
  readonly from: number;
  readonly to: number;
  readonly continues: boolean;
  /** On the first piece only. */
  readonly word: "accel." | "rit." | undefined;
  /** The tempo change it starts at, when that stands in this bar. */
  readonly markIndex: number | undefined;
}

/** The staves of a track stand in this order. */
export type StaffKind = "slash" | "standard" | "percussion" | "tab";

/** What a track shows. "both" is standard notation with tablature. */
export type TrackStaves = "both" | "standard" | "tab" | "slash" | "percussion";

/** On which staff of a track that shows "both" an item stands. */
export type StaffFilter = "both" | "standard" | "tab";

/** One staff to draw. */
export interface EngraveStaff {
  readonly trackIndex: number;
  readonly track: TrackModel;
  readonly kind: StaffKind;
  readonly lineCount: number;
}

/** What the placing of rests needs to know of a staff. */
export interface StaffGeometry {
  readonly kind: StaffKind;
  readonly lineCount: number;
  /** Staff spaces between two lines. */
  readonly lineGap: number;
}

/** From what a note sounds and what is written for it. */
export interface StaffPitch {
  /** Open strings, lowest first. */
  readonly tuning: readonly number[] | undefined;
  readonly capo: number;
  readonly transposition: number;
  readonly displayTransposition: number;
}
