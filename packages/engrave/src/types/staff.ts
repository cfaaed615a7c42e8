import type { TrackModel } from "@quavrelle/model";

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
  readonly lineCount: number;
  /** Staff spaces between two lines. */
  readonly lineGap: number;
  readonly drawsNoteheads: boolean;
}

/** From what a note sounds and what is written for it. */
export interface StaffPitch {
  /** Open strings, lowest first. */
  readonly tuning: readonly number[] | undefined;
  readonly capo: number;
  readonly transposition: number;
  readonly displayTransposition: number;
}
