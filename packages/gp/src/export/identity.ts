import {
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  type NoteModel,
  noteIdentityKey,
  remember,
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

export const barKey = remember(({ voices }: BarModel): string =>
  voices.map(({ beats }) => beats.map(beatKey).join(" ")).join("|"),
);
