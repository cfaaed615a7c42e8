import {
  type BeatAddress,
  collapseTo,
  type EditCommand,
  type EditState,
  type GraceModel,
  type GraceType,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepCount,
  isIntegerInRange,
  isPlayableString,
  MAX_FRET,
  type SongModel,
  toMainBeat,
  updateBeat,
  withoutGraceStep,
} from "@quavrelle/model";
import { editResult, graceAt, withField } from "../steps/index.ts";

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
      selection: collapseTo(graceAt(main, 0)),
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
    ? graceAt(focus, Math.min(step, graceStepCount(remaining) - 1))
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

/** The very same song when the cursor stands on no grace note. */
export const updateFocusedGrace = (
  { model, selection: { focus } }: EditState,
  change: (grace: GraceModel) => GraceModel | undefined,
): SongModel => updateGrace(model, focus, (grace) => (grace && focus.isGrace ? change(grace) : grace));

/** Changes the beat's grace notes; undefined are none. */
export const updateGrace = (
  model: SongModel,
  address: BeatAddress,
  change: (grace: GraceModel | undefined) => GraceModel | undefined,
): SongModel => updateBeat(model, address, (beat) => withField(beat, "grace", change(beat.grace)));
