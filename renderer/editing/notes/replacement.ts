import {
  type BeatAddress,
  type EditCommand,
  isPercussionNote,
  isPitchedNote,
  type NoteModel,
  removeAt,
  replaceAt,
  type SongModel,
  updateBeat,
} from "@quavrelle/model";
import { editResult } from "../steps/index.ts";
import { isTaken, isValidArticulation, isValidPitch, trackAt } from "./places.ts";

/*
 * Another drum or key for a note that keeps its techniques. Neither applies when the beat has that drum or
 * key already.
 */

export const setNoteArticulation =
  (address: BeatAddress, noteIndex: number, articulation: number): EditCommand =>
  (state) => {
    const track = trackAt(state.model, address, "percussion");
    if (!track || !isValidArticulation(track, articulation)) return null;
    const model = replaceNote(state.model, address, noteIndex, (note) =>
      isPercussionNote(note) && note.articulation !== articulation ? { ...note, articulation } : note,
    );
    return editResult(state, model, "command.setArticulation");
  };

export const setNotePitch =
  (address: BeatAddress, noteIndex: number, octave: number, tone: number): EditCommand =>
  (state) => {
    if (!trackAt(state.model, address, "pitched") || !isValidPitch(octave, tone)) return null;
    const model = replaceNote(state.model, address, noteIndex, (note) =>
      isPitchedNote(note) && !(note.octave === octave && note.tone === tone)
        ? { ...note, octave, tone }
        : note,
    );
    return editResult(state, model, "command.setPitch");
  };

const replaceNote = (
  model: SongModel,
  address: BeatAddress,
  noteIndex: number,
  change: (note: NoteModel) => NoteModel,
): SongModel =>
  updateBeat(model, address, (beat) => {
    const note = beat.notes[noteIndex];
    const changed = note && change(note);
    if (!changed || changed === note) return beat;
    if (isTaken(removeAt(beat.notes, noteIndex), changed)) return beat;
    return { ...beat, notes: replaceAt(beat.notes, noteIndex, changed) };
  });
