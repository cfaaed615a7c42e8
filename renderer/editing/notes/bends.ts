import { type Bend, type EditCommand, isBendCurve } from "@quavrelle/model";
import { applyToNotes, collectPitchTargets, withField } from "../steps/index.ts";
import { stringNoteAtCursor } from "./places.ts";

/** The note that the bend editor edits. */
export const bendEditorTarget = stringNoteAtCursor;

/** Bends every note but drums. Null removes the bends; one without points is a bend too. */
export const setBend =
  (bend: Bend | null): EditCommand =>
  (state) => {
    if (bend && !isBendCurve(bend)) return null;
    return applyToNotes(state, collectPitchTargets(state), "command.bend", (note) =>
      withField(note, "bend", bend && copyOfBend(bend)),
    );
  };

export const copyOfBend = ({ type, points }: Bend): Bend => ({
  type,
  points: points.map((point) => ({ ...point })),
});
