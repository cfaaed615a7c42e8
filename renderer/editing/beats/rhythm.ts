import type { EditCommand, NoteValue } from "@quavrelle/model";
import { setOnBeats } from "../steps/index.ts";

/** Gives the selected beats another note value; dots and tuplets stay. */
export const setDuration =
  (value: NoteValue): EditCommand =>
  (state) =>
    setOnBeats(state, "duration", value, "command.setDuration");
