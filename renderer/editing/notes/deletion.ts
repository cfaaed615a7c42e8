import {
  type BeatAddress,
  type BeatModel,
  type CommandResult,
  type EditCommand,
  type EditState,
  isCollapsed,
  isStringsTrack,
  removeAt,
  updateBeat,
} from "@quavrelle/model";
import { asRest } from "../beats/index.ts";
import { changeFocusedBeat, editResult, forEachBeatInRange } from "../steps/index.ts";
import { deleteGrace } from "./grace.ts";

/** What Delete does: removes the note or grace note under the cursor, or all notes of a range. */
export const deleteNote = (): EditCommand => (state) => {
  if (!isCollapsed(state.selection)) return deleteBeatsInRange(state);
  return state.selection.focus.isGrace ? deleteGrace()(state) : deleteNoteAtCursor(state);
};

/** Removes the note on the cursor's string, or the whole chord on tracks without strings. */
export function deleteNoteAtCursor(state: EditState): CommandResult | null {
  const { focus } = state.selection;
  const track = state.model.tracks[focus.trackIndex];
  if (track && !isStringsTrack(track)) {
    const result = deleteBeatsInRange(state);
    return result && { ...result, label: "command.deleteNote" };
  }
  return changeFocusedBeat(state, "command.deleteNote", (beat) =>
    withoutNote(
      beat,
      beat.notes.findIndex((note) => note.string === focus.string),
    ),
  );
}

/** Makes rests of all selected beats. */
export const deleteBeatsInRange = (state: EditState): CommandResult | null =>
  forEachBeatInRange(state, "command.deleteSelection", asRest);

export const deleteNoteAt =
  (address: BeatAddress, noteIndex: number): EditCommand =>
  (state) =>
    editResult(
      state,
      updateBeat(state.model, address, (beat) => withoutNote(beat, noteIndex)),
      "command.deleteNote",
    );

/** A beat that loses its last note becomes a rest. The very same beat when there is no such note. */
function withoutNote(beat: BeatModel, noteIndex: number): BeatModel {
  if (!beat.notes[noteIndex]) return beat;
  return beat.notes.length === 1 ? asRest(beat) : { ...beat, notes: removeAt(beat.notes, noteIndex) };
}
