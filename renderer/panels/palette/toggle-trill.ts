import { type EditCommand, isStringNote, MAX_FRET } from "@quavrelle/model";
import { selectionNoteTargets, setTrill } from "../../editing/index.ts";

/** Takes the trill from the one selected string note, or gives it one: two frets up, as far as there are frets. */
export const toggleTrill = (): EditCommand => (state) => {
  const [note, another] = selectionNoteTargets(state.model, state.selection).filter(isStringNote);
  if (!note || another) return null;
  const fret = Math.min(note.fret + 2, MAX_FRET);
  return setTrill(note.trill ? null : { fret, speed: "sixteenth" })(state);
};
