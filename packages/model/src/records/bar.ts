import type { BeatModel, Ottava } from "./beat.ts";
import type { BarNumberDisplay, KeySignature } from "./master-bar.ts";

/** One track's content of one bar. */
export interface BarModel {
  /** One to four; the first is the main voice. */
  readonly voices: readonly VoiceModel[];
  /** The bar repeats the one before it, or two bars together the two before them. */
  readonly simileMark?: SimileMark;
  /** Relative width of the bar. Absent: 1. */
  readonly displayScale?: number;
  /** Stored on every bar, not inherited. Absent: the usual clef of the track, treble but for drums. */
  readonly clef?: Clef;
  readonly clefOttava?: Ottava;
  /** Ascending by position. Over the whole track the marks alternate, "down" first. */
  readonly sustainPedals?: readonly SustainPedal[];
  /** The track's own key from this bar until it sets another. Absent before the first: the song's. */
  readonly keySignature?: KeySignature;
  /** Ascending by position. */
  readonly soundChanges?: readonly SoundChange[];
  /** Absent: the song's setting. */
  readonly barNumberDisplay?: BarNumberDisplay;
}

/** A line of beats. Only voice 0 must have any. */
export interface VoiceModel {
  readonly beats: readonly BeatModel[];
}

/** The most voices a bar may have. */
export const MAX_VOICES = 4;

export const SIMILE_MARKS = ["simple", "firstOfDouble", "secondOfDouble"] as const;

export type SimileMark = (typeof SIMILE_MARKS)[number];

export const CLEFS = ["g2", "f4", "c3", "c4", "neutral"] as const;

export type Clef = (typeof CLEFS)[number];

export interface SustainPedal {
  /** Where in the bar, 0 to 1. */
  readonly position: number;
  readonly type: "down" | "up";
}

export interface SoundChange {
  /** Where in the bar, 0 to 1. */
  readonly position: number;
  readonly midiProgram: number;
  /** Absent: 0. */
  readonly midiBank?: number;
  readonly label?: string;
}
