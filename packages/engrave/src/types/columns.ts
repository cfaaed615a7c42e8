import type { NoteValue, StemDirection } from "@quavrelle/model";
import type { StaffBeat } from "./staff-beat.ts";

/** What stands on one string of the tablature. */
export interface FretText {
  readonly string: number;
  readonly text: string;
  /** Drawn smaller after the text: a trill's fret, or a harmonic's. */
  readonly suffix: string | undefined;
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
  /** A rest that is not drawn because another voice plays. */
  readonly uselessRest: boolean;
  readonly duration: NoteValue;
  readonly dots: number;
  /** Tablature only. */
  readonly frets: readonly FretText[];
  /** The widest fret text of the column, on whose middle all its frets are centred. */
  readonly fretAxisWidth: number;
  readonly stemDirection: StemDirection;
  /** A flag stands right of the heads. */
  readonly hasFlagBeside: boolean;
  readonly contentWidth: number;
  readonly bodyWidth: number;
  /** Where the notes of all voices of the column end, behind which its dots stand. */
  readonly notesWidth: number;
  readonly leadingWidth: number;
  /** Room after the notes for the ties, slurs and slides that lead on from them. */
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
  /** What the texts over it need from when it sounds until the next column does; 0 without any. */
  readonly textRoom: number;
  readonly cells: readonly ColumnCell[];
}
