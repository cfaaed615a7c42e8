import {
  type Bend,
  type EditCommand,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepNotes,
  isBendCurve,
  isStringGraceNote,
  isStringNote,
  type Selection,
  type SongModel,
  type StringGraceNoteModel,
  type StringNoteModel,
} from "@quavrelle/model";
import { applyToNotes, collectPitchTargets, withField } from "../steps/index.ts";

/**
 * The note that the bend editor edits: the grace note under the cursor, or the beat's note on the cursor's
 * string. Null off string tracks.
 */
export function bendEditorTarget(
  model: SongModel,
  { focus }: Selection,
): StringNoteModel | StringGraceNoteModel | null {
  if (focus.isGrace) {
    const grace = getGrace(model, focus);
    const note = grace && graceStepNotes(grace, graceIndexOf(focus))[0];
    return note && isStringGraceNote(note) ? note : null;
  }
  const notes = getBeat(model, focus)?.notes.filter(isStringNote) ?? [];
  return notes.find((note) => note.string === focus.string) ?? null;
}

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
