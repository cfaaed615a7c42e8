import type { BeatModel, NoteValue } from "@quavrelle/model";
import { type BeatExtras, noteBeat, type Position, type StringExtras } from "./strings.ts";

type SingleNote = (position: Position, extras?: StringExtras, beatExtras?: BeatExtras) => BeatModel;

const ofLength =
  (duration: NoteValue): SingleNote =>
  (position, extras, beatExtras) =>
    noteBeat(position, duration, extras, beatExtras);

/** Beats of one string note, named for their length, so that a melody reads as one. */
export const half = ofLength("half");
export const quarter = ofLength("quarter");
export const eighth = ofLength("eighth");
export const sixteenth = ofLength("sixteenth");
