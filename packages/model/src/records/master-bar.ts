import type { NoteValue } from "../time/ticks.ts";

/**
 * What all tracks share at one bar. The empty record is a plain bar that goes on in the time and key
 * of the bars before it, 4/4 and C major at the start.
 */
export interface MasterBarModel {
  /** Stored only where it changes. Read the one in force with `resolveTimeSignatures`. */
  readonly timeSignature?: TimeSignature;
  /** The signature is drawn as the common-time symbol. */
  readonly timeSignatureCommon?: true;
  /** Stored only where it changes. Read the one in force with `resolveKeySignatures`. */
  readonly keySignature?: KeySignature;
  readonly repeatStart?: true;
  readonly repeatEnd?: RepeatEnd;
  /** The passes of the enclosing repeat on which this bar is played, ascending from 1. */
  readonly alternateEndings?: readonly number[];
  readonly section?: Section;
  /** Ascending by position. */
  readonly tempoChanges?: readonly TempoChange[];
  readonly tripletFeel?: TripletFeel;
  readonly isDoubleBar?: true;
  /** The bar need not fill its time signature. */
  readonly isFreeTime?: true;
  /** The bar is a pickup and need not fill its time signature. */
  readonly isAnacrusis?: true;
  /** Each at most once, in the order of `DIRECTIONS`. */
  readonly directions?: readonly Direction[];
  readonly barLineLeft?: BarLineStyle;
  readonly barLineRight?: BarLineStyle;
  /** Ascending by offset, one for each offset. */
  readonly fermata?: readonly Fermata[];
  readonly beamingRule?: BeamingRule;
  /** Relative width of the bar. Absent: 1. */
  readonly displayScale?: number;
}

/** Denominators are 1, 2, 4, 8, 16 or 32; a song from a file may hold odder signatures. */
export interface TimeSignature {
  readonly numerator: number;
  readonly denominator: number;
}

export interface KeySignature {
  /** −7 to 7: sharps are positive, flats negative. */
  readonly accidentals: number;
  readonly mode: KeyMode;
}

export const KEY_MODES = ["major", "minor"] as const;

export type KeyMode = (typeof KEY_MODES)[number];

export interface RepeatEnd {
  /** How many times the passage is played in all, 1 to 100. */
  readonly count: number;
}

export interface Section {
  /** May be empty. */
  readonly text: string;
  /** The letter shown in the box. */
  readonly marker?: string;
}

export interface TempoChange {
  /** Where in the bar, 0 to 1. */
  readonly position: number;
  readonly bpm: number;
  /** The tempo glides from here to the next change. */
  readonly isLinear?: true;
  readonly label?: string;
}

export const TRIPLET_FEELS = ["triplet8th", "triplet16th", "dotted8th", "dotted16th"] as const;

export type TripletFeel = (typeof TRIPLET_FEELS)[number];

/** The places in the score that jumps lead to. */
export const DIRECTION_TARGETS = ["fine", "segno", "segnoSegno", "coda", "doubleCoda"] as const;

/** All playback directions in the order in which a bar keeps them: the targets, then the jumps. */
export const DIRECTIONS = [
  ...DIRECTION_TARGETS,
  "daCapo",
  "daCapoAlCoda",
  "daCapoAlDoubleCoda",
  "daCapoAlFine",
  "dalSegno",
  "dalSegnoAlCoda",
  "dalSegnoAlDoubleCoda",
  "dalSegnoAlFine",
  "dalSegnoSegno",
  "dalSegnoSegnoAlCoda",
  "dalSegnoSegnoAlDoubleCoda",
  "dalSegnoSegnoAlFine",
  "daCoda",
  "daDoubleCoda",
] as const;

export type Direction = (typeof DIRECTIONS)[number];

/** How a direction is printed: score text, the same in every language. */
export const DIRECTION_TEXTS: Readonly<Record<Direction, string>> = {
  fine: "Fine",
  segno: "Segno",
  segnoSegno: "Segno Segno",
  coda: "Coda",
  doubleCoda: "Double Coda",
  daCapo: "D.C.",
  daCapoAlCoda: "D.C. al Coda",
  daCapoAlDoubleCoda: "D.C. al Double Coda",
  daCapoAlFine: "D.C. al Fine",
  dalSegno: "D.S.",
  dalSegnoAlCoda: "D.S. al Coda",
  dalSegnoAlDoubleCoda: "D.S. al Double Coda",
  dalSegnoAlFine: "D.S. al Fine",
  dalSegnoSegno: "D.S.S.",
  dalSegnoSegnoAlCoda: "D.S.S. al Coda",
  dalSegnoSegnoAlDoubleCoda: "D.S.S. al Double Coda",
  dalSegnoSegnoAlFine: "D.S.S. al Fine",
  daCoda: "Da Coda",
  daDoubleCoda: "Da Double Coda",
};

export const BAR_LINE_STYLES = [
  "regular",
  "dashed",
  "dotted",
  "heavy",
  "heavyHeavy",
  "heavyLight",
  "lightHeavy",
  "lightLight",
  "none",
  "short",
  "tick",
] as const;

export type BarLineStyle = (typeof BAR_LINE_STYLES)[number];

export const BAR_NUMBER_DISPLAYS = ["allBars", "firstOfSystem", "hide"] as const;

export type BarNumberDisplay = (typeof BAR_NUMBER_DISPLAYS)[number];

export interface Fermata {
  /** Ticks from the start of the bar. */
  readonly offset: number;
  readonly type: FermataType;
  /** Absent: 0. */
  readonly length?: number;
}

export const FERMATA_TYPES = ["short", "medium", "long"] as const;

export type FermataType = (typeof FERMATA_TYPES)[number];

export interface BeamingRule {
  /** The note value that `groups` counts. */
  readonly duration: NoteValue;
  /** How many of them each beam group holds, without trailing zeros. */
  readonly groups: readonly number[];
}
