/*
 * Edits one grace note in the step under the cursor: its fret, key or drum, its bend, and how it
 * leads on. Each command checks its input, then hands a function from old note to new note down to
 * `updateGraceNote`, which finds the note and puts the result back into its step. Returning the
 * very same note means "no change", and the grace notes are then passed on untouched.
 * `setGraceFret` calls `updateGraceNote` directly because it can also create a note; the other
 * commands go through `changeGraceNote`, which needs one to be there.
 */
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
  type SongModel,
  type StringGraceNoteModel,
  withGraceStepNotes,
} from "@quavrelle/model";
import { type EditLabel, editResult, withField } from "../steps/index.ts";
import { copyOfBend } from "./bends.ts";
import { updateFocusedGrace } from "./grace.ts";
import { graceNoteOnString, isTaken, isValidArticulation, isValidPitch } from "./places.ts";

/*
 * Changes of the grace note under the cursor: `graceNoteOnString` where several sound at once. The others stay.
 */

/**
 * Puts the grace note at the fret of the string, which is the cursor's unless another is given. How the note leads on
 * stays, all else goes.
 */
export const setGraceFret =
  (fret: number, string?: number): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const { trackIndex, barIndex, voiceIndex, beatIndex } = focus;
    const track = state.model.tracks[trackIndex];
    const on = string ?? focus.string;
    if (!isIntegerInRange(fret, 0, MAX_FRET) || !track || !isPlayableString(track, on)) return null;
    // `on` both picks the note and becomes its string, so a note found on another string moves
    // there. Without a note, a new one with just string and fret is made.
    const model = updateGraceNote(state, on, (note) => {
      if (note && !isStringGraceNote(note)) return note;
      if (note?.string === on && note.fret === fret) return note;
      const { hammerPullToNext, slide } = note ?? {};
      return compact<StringGraceNoteModel>({ string: on, fret, hammerPullToNext, slide });
    });
    // The step and the string are part of the key, so that frets typed at different places stay
    // apart: track 0, bar 3, voice 0, beat 1, step 0 and string 2 give "0:3:0:1:0:2".
    const place = [trackIndex, barIndex, voiceIndex, beatIndex, graceIndexOf(focus), on].join(":");
    return editResult(state, model, "command.setGraceFret", `setGraceFret:${place}`);
  };

/** How a grace note leads to the next note. */
type GraceTransition = "none" | "hammer" | "legato" | "shift";

/**
 * A hammer wins over a slide if a note has both, and a slide with another `out` counts as "none".
 */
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
      // Rebuilding the note keeps hammer and slide exclusive: going from "hammer" to "legato"
      // clears `hammerPullToNext` and sets `slide` to `{ out: "legato" }`. A bend is not carried
      // over.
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
    // The copy keeps the song from sharing its points with the caller's bend. Null skips the curve
    // check above and removes the bend.
    return changeGraceNote(state, "command.bend", (note) =>
      note.articulation === undefined ? withField(note, "bend", bend && copyOfBend(bend)) : note,
    );
  };

export const setGracePitch =
  (octave: number, tone: number): EditCommand =>
  (state) => {
    if (!isValidPitch(octave, tone)) return null;
    // Comparing with undefined, not by truth, lets octave 0 count as a key. The new key replaces
    // the whole note, so a bend on it goes.
    return changeGraceNote(state, "command.setGracePitch", (note) =>
      note.octave === undefined || (note.octave === octave && note.tone === tone) ? note : { octave, tone },
    );
  };

export const setGraceArticulation =
  (articulation: number): EditCommand =>
  (state) => {
    // The track is needed because valid articulations are judged per track.
    const track = state.model.tracks[state.selection.focus.trackIndex];
    if (!track || !isValidArticulation(track, articulation)) return null;
    return changeGraceNote(state, "command.setGraceArticulation", (note) =>
      note.articulation === undefined || note.articulation === articulation ? note : { articulation },
    );
  };

const changeGraceNote = (
  state: EditState,
  label: EditLabel,
  change: (note: GraceNoteModel) => GraceNoteModel,
): CommandResult | null =>
  editResult(
    state,
    updateGraceNote(state, state.selection.focus.string, (note) => note && change(note)),
    label,
  );

/** A step without notes may get one. No two of a step share a string, key or drum. */
function updateGraceNote(
  state: EditState,
  string: number,
  change: (note: GraceNoteModel | undefined) => GraceNoteModel | undefined,
): SongModel {
  const step = graceIndexOf(state.selection.focus);
  return updateFocusedGrace(state, (grace) => {
    const notes = graceStepNotes(grace, step);
    const note = graceNoteOnString(notes, string);
    const changed = change(note);
    // Handing back the same `grace` object marks the edit as empty, whether the change declined or
    // there was no note to change.
    if (!changed || changed === note) return grace;
    // The note itself is left out by identity, or its own old string or key would count as taken.
    // A change that collides with another note of the step is dropped whole.
    const others = notes.filter((other) => other !== note);
    if (isTaken(others, changed)) return grace;
    // The changed note keeps its position among the notes of the step.
    const after = note ? notes.map((other) => (other === note ? changed : other)) : [changed];
    return withGraceStepNotes(grace, step, after);
  });
}
