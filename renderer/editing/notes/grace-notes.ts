import {
  type Bend,
  type CommandResult,
  compact,
  type EditCommand,
  type EditState,
  type GraceNoteModel,
  graceIndexOf,
  graceStepNotes,
  isBendCurve,
  isIntegerInRange,
  isPlayableString,
  isStringGraceNote,
  MAX_FRET,
  type StringGraceNoteModel,
  withGraceStepNotes,
} from "@quavrelle/model";
import { type EditLabel, editResult, withField } from "../steps/index.ts";
import { copyOfBend } from "./bends.ts";
import { updateFocusedGrace } from "./grace.ts";
import { isValidArticulation, isValidPitch } from "./places.ts";

/*
 * Changes of the grace note under the cursor. Where several sound at once, the first one is changed and the
 * others go.
 */

/** Puts the grace note on the cursor's string at the fret. How it leads on stays, all else goes. */
export const setGraceFret =
  (fret: number): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const { trackIndex, barIndex, voiceIndex, beatIndex, string } = focus;
    const track = state.model.tracks[trackIndex];
    if (!isIntegerInRange(fret, 0, MAX_FRET) || !track || !isPlayableString(track, string)) return null;
    const step = graceIndexOf(focus);
    const model = updateFocusedGrace(state, (grace) => {
      const notes = graceStepNotes(grace, step);
      const [first] = notes;
      if (first && !isStringGraceNote(first)) return grace;
      if (notes.length === 1 && first?.string === string && first.fret === fret) return grace;
      const { hammerPullToNext, slide } = first ?? {};
      const note = compact<StringGraceNoteModel>({ string, fret, hammerPullToNext, slide });
      return withGraceStepNotes(grace, step, [note]);
    });
    const place = [trackIndex, barIndex, voiceIndex, beatIndex, step, string].join(":");
    return editResult(state, model, "command.setGraceFret", `setGraceFret:${place}`);
  };

/** How a grace note leads to the next note. */
type GraceTransition = "none" | "hammer" | "legato" | "shift";

export function graceTransitionOf(note: GraceNoteModel): GraceTransition {
  if (note.hammerPullToNext) return "hammer";
  const out = note.slide?.out;
  return out === "legato" || out === "shift" ? out : "none";
}

export const setGraceTransition =
  (transition: GraceTransition): EditCommand =>
  (state) =>
    changeGraceNote(state, "command.setGraceTransition", (note) => {
      if (!isStringGraceNote(note) || graceTransitionOf(note) === transition) return note;
      const { string, fret, isDead } = note;
      const isSlide = transition === "legato" || transition === "shift";
      return compact<StringGraceNoteModel>({
        string,
        fret,
        isDead,
        hammerPullToNext: transition === "hammer" || undefined,
        slide: isSlide ? { out: transition } : undefined,
      });
    });

export const setGraceDead =
  (on: boolean): EditCommand =>
  (state) =>
    changeGraceNote(state, "command.setGraceDead", (note) =>
      isStringGraceNote(note) ? withField(note, "isDead", on || null) : note,
    );

/** For all grace notes but drums. */
export const setGraceBend =
  (bend: Bend | null): EditCommand =>
  (state) => {
    if (bend && !isBendCurve(bend)) return null;
    return changeGraceNote(state, "command.bend", (note) =>
      note.articulation === undefined ? withField(note, "bend", bend && copyOfBend(bend)) : note,
    );
  };

export const setGracePitch =
  (octave: number, tone: number): EditCommand =>
  (state) => {
    if (!isValidPitch(octave, tone)) return null;
    return changeGraceNote(state, "command.setGracePitch", (note) =>
      note.octave === undefined || (note.octave === octave && note.tone === tone) ? note : { octave, tone },
    );
  };

export const setGraceArticulation =
  (articulation: number): EditCommand =>
  (state) => {
    const track = state.model.tracks[state.selection.focus.trackIndex];
    if (!track || !isValidArticulation(track, articulation)) return null;
    return changeGraceNote(state, "command.setGraceArticulation", (note) =>
      note.articulation === undefined || note.articulation === articulation ? note : { articulation },
    );
  };

/** Changes the first note of the step under the cursor, which then is its only one. */
function changeGraceNote(
  state: EditState,
  label: EditLabel,
  change: (note: GraceNoteModel) => GraceNoteModel,
): CommandResult | null {
  const step = graceIndexOf(state.selection.focus);
  const model = updateFocusedGrace(state, (grace) => {
    const [note] = graceStepNotes(grace, step);
    const changed = note && change(note);
    return !changed || changed === note ? grace : withGraceStepNotes(grace, step, [changed]);
  });
  return editResult(state, model, label);
}
