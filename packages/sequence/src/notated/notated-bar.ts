import type { SequenceArticulation, SequenceSource } from "../document/sequence-document.ts";
import type { WheelPoint } from "../techniques/curve.ts";

/*
 * What a bar of one track sounds, in ticks of the song as it is written. Sounds may begin before their bar and
 * end after it. Their `lane` is the voice with the string, pitch or drum: by it curves and slides find the sound
 * that they move.
 */

export interface NotatedBar {
  readonly notes: readonly NotatedNote[];
  readonly curves: readonly PitchCurve[];
  readonly slides: readonly SlideEnd[];
  readonly ties: readonly TiedNote[];
}

/** One strike. */
export interface NotatedNote {
  readonly start: number;
  /** At least one tick. */
  readonly length: number;
  readonly key: number;
  /** 1 to 127. */
  readonly velocity: number;
  readonly lane: string;
  readonly source: SequenceSource;
  readonly articulation: SequenceArticulation | null;
  /** A bend, a vibrato or the whammy bar moves it. */
  readonly isPitchControlled: boolean;
  /** It starts unbent, so a shared pitch wheel has to be centred for it. */
  readonly centresWheel: boolean;
}

/** How the pitch wheel moves for a bend, or for the whammy bar. */
export interface PitchCurve {
  readonly isWhammy: boolean;
  readonly lane: string;
  /** Which of the bar's notes it belongs to; null when it moves one that was struck before. */
  readonly noteIndex: number | null;
  readonly points: readonly WheelPoint[];
}

/** The bar begins with a note that sounds on from the bar before. */
export interface TiedNote {
  readonly lane: string;
  readonly end: number;
}

/** Where a legato slide arrives: the sound goes on at another key. */
export interface SlideEnd {
  readonly tick: number;
  readonly key: number;
  readonly lane: string;
}
