import { type BeatModel, type Dots, type EditCommand, getBeat, type NoteValue } from "@quavrelle/model";
import { changeFocusedBeat } from "../steps/index.ts";
import { withLength } from "./rhythm.ts";

/** The beat without its notes; all else about it stays. The very same beat when it is a rest already. */
export const asRest = (beat: BeatModel): BeatModel =>
  beat.isRest ? beat : { ...beat, notes: [], isRest: true };

/** Makes the beat under the cursor a rest. Does nothing on rests: typing a fret makes notes of them. */
export const toggleRest = (): EditCommand => (state) =>
  changeFocusedBeat(state, "command.toggleRest", asRest);

/** Gives the rest under the cursor another length. Notes become a rest first, of their own length. */
export const setRest =
  (duration: NoteValue, dots?: Dots): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    if (focus.isGrace) return null;
    if (!getBeat(state.model, focus)?.isRest) return toggleRest()(state);
    return changeFocusedBeat(state, "command.setDuration", (beat) => withLength(beat, duration, dots));
  };
