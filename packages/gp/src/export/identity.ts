import {
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  type NoteModel,
  noteIdentityKey,
} from "@quavrelle/model";

/*
 * What music is recognised by when a song is compared with the file that it came from: where its notes are and
 * how long they last, whatever else was changed about them.
 */

export const noteKey = (note: NoteModel | GraceNoteModel): string =>
  `${noteIdentityKey(note as NoteModel)}:${note.fret ?? ""}`;

const notesKey = (notes: readonly (NoteModel | GraceNoteModel)[]): string => notes.map(noteKey).join(",");

export const beatKey = ({ dots, duration, grace, notes }: BeatModel): string =>
  `${graceStepsOf(grace).map(notesKey).join("/")}>${duration}${dots ?? ""} ${notesKey(notes)}`;

const barKeys = new WeakMap<BarModel, string>();

export function barKey(bar: BarModel): string {
  let key = barKeys.get(bar);
  if (key === undefined) {
    key = bar.voices.map(({ beats }) => beats.map(beatKey).join(" ")).join("|");
    barKeys.set(bar, key);
  }
  return key;
}
