import {
  type BeatAddress,
  type Bend,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  compact,
  type EditCommand,
  type EditState,
  type GraceModel,
  type GraceNoteModel,
  type GraceType,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  isIntegerInRange,
  isPlayableString,
  isStringGraceNote,
  MAX_FRET,
  type SongModel,
  type StringGraceNoteModel,
  toMainBeat,
  updateBeat,
  withGraceStepNotes,
  withoutGraceStep,
} from "@quavrelle/model";
import { type EditLabel, editResult, withField } from "../steps/index.ts";
import { copyOfBend, isValidBend } from "./bends.ts";
import { isValidArticulation, isValidPitch } from "./places.ts";

/*
 * Grace notes. All commands but the first two act on the step under the cursor and apply only there; a step
 * that they change holds one note afterwards.
 */

/** Gives the beat under the cursor a first grace note on the cursor's string, and goes there. */
export const addGrace =
  (fret = 0): EditCommand =>
  ({ model, selection }) => {
    const main = toMainBeat(selection.focus);
    const { trackIndex, string } = main;
    const track = model.tracks[trackIndex];
    const beat = getBeat(model, main);
    if (!beat || beat.isRest || beat.grace || !isIntegerInRange(fret, 0, MAX_FRET)) return null;
    if (!track || !isPlayableString(track, string)) return null;
    const grace: GraceModel = { type: "beforeBeat", duration: "sixteenth", notes: [{ string, fret }] };
    return {
      model: updateGrace(model, main, () => grace),
      selection: collapseTo(atGraceStep(main, 0)),
      label: "command.addGrace",
    };
  };

/** Removes all grace notes of the beat, and leaves the cursor there. */
export const removeGrace = (): EditCommand => (state) => {
  const main = toMainBeat(state.selection.focus);
  const model = updateGrace(state.model, main, () => undefined);
  return model === state.model ? null : { model, selection: collapseTo(main), label: "command.removeGrace" };
};

/** Removes the step under the cursor, which goes to the next one, else the last, else the beat. */
export const deleteGrace = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const step = graceIndexOf(focus);
  const model = updateFocusedGrace(state, (grace) => withoutGraceStep(grace, step));
  if (model === state.model) return null;
  const remaining = getGrace(model, focus);
  const position = remaining
    ? atGraceStep(focus, Math.min(step, graceStepCount(remaining) - 1))
    : toMainBeat(focus);
  return { model, selection: collapseTo(position), label: "command.deleteGrace" };
};

export const setGraceType =
  (type: GraceType): EditCommand =>
  (state) =>
    editResult(
      state,
      updateFocusedGrace(state, (grace) => withField(grace, "type", type)),
      "command.setGraceType",
    );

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
export type GraceTransition = "none" | "hammer" | "legato" | "shift";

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
    if (bend && !isValidBend(bend)) return null;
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

/** The very same song when the cursor stands on no grace note. */
const updateFocusedGrace = (
  { model, selection: { focus } }: EditState,
  change: (grace: GraceModel) => GraceModel | undefined,
): SongModel => updateGrace(model, focus, (grace) => (grace && focus.isGrace ? change(grace) : grace));

/** Changes the beat's grace notes; undefined are none. */
export const updateGrace = (
  model: SongModel,
  address: BeatAddress,
  change: (grace: GraceModel | undefined) => GraceModel | undefined,
): SongModel => updateBeat(model, address, (beat) => withField(beat, "grace", change(beat.grace)));

export function atGraceStep(position: CursorPosition, step: number): CursorPosition {
  const first: CursorPosition = { ...toMainBeat(position), isGrace: true };
  return step > 0 ? { ...first, graceIndex: step } : first;
}
