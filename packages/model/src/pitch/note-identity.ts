import { isPitchedNote, isStringNote, midiNumberOf, type NoteModel } from "../records/note.ts";

/** The note's string; undefined for notes without strings. */
export const stringOf = (note: NoteModel): number | undefined =>
  isStringNote(note) ? note.string : undefined;

/**
 * What a note is played on: the string ("s3"), the pitch ("p60") or the drum ("a12"). No two notes of a beat
 * share it, and by it ties, slides and bends find the next note.
 */
export function noteIdentityKey(note: NoteModel): string {
  if (isStringNote(note)) return `s${note.string}`;
  return isPitchedNote(note) ? `p${midiNumberOf(note)}` : `a${note.articulation}`;
}
