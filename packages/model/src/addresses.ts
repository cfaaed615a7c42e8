/** Where a beat stands in the song. */
export interface BeatAddress {
  readonly trackIndex: number;
  readonly barIndex: number;
  readonly voiceIndex: number;
  readonly beatIndex: number;
}

/** Where a line of beats stands: one voice of one bar. */
export type VoiceAddress = Omit<BeatAddress, "beatIndex">;

/** A place for the cursor: a beat, or one step of its grace notes, and a string. */
export interface CursorPosition extends BeatAddress {
  /** 1 is the highest-sounding string. 0, no string, occurs only off string tracks. */
  readonly string: number;
  readonly isGrace?: true;
  /** The grace step, with `isGrace`. Absent: 0. */
  readonly graceIndex?: number;
  /**
   * How many ticks into a rest, or into a bar in which the voice has no beats, the cursor stands: what is entered there
   * begins at that moment. Absent: at its start.
   */
  readonly offset?: number;
}

/** What edits act on: the focus, where the cursor is drawn, and the other end of the range. */
export interface Selection {
  readonly anchor: CursorPosition;
  readonly focus: CursorPosition;
}
