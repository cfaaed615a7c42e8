import {
  type Dots,
  type EditCommand,
  getBeat,
  type NoteValue,
  type Selection,
  type SongModel,
  updateBeat,
  withField,
} from "@quavrelle/model";
import { uiSettingsStore } from "../state/index.ts";
import { setDuration } from "./beats.ts";
import { keepTime, keepTimeOfOne } from "./keep-time.ts";
import { setFret, withMaterializedVoice } from "./notes.ts";
import { scoreStore } from "./score-store.ts";
import { clearTuplets, startTuplet } from "./tuplets.ts";

/*
 * How long the next entered note is: as the user chose, or as the note under the cursor.
 */

/** The length that the next entered note gets. */
export const currentInputDuration = (): NoteValue => uiSettingsStore.getState().inputDuration;

export const currentInputDots = (): 0 | 1 | 2 => uiSettingsStore.getState().inputDots;

/**
 * Makes the value that of the next entered note, at once, and gives the command that sets the selected beats
 * to it. To ask whether that command would apply, use `setDuration`: asking must not change the input.
 */
export function applyInputDuration(value: NoteValue): EditCommand {
  uiSettingsStore.setInputDuration(value);
  return keepTimeOfOne(setDuration(value));
}

/** What typing a fret does: `setFret` with the input's length, and nothing behind it moves. */
export const enterFret = (fret: number, dots?: Dots): EditCommand =>
  keepTime(setFret(fret, currentInputDuration(), dots));

/** Makes tuplets of the selected beats, at a rest of notes of the input's length. Null makes plain beats. */
export const enterTuplet = (numerator: number | null): EditCommand =>
  numerator === null ? clearTuplets() : startTuplet(numerator, currentInputDuration());

/** The same for a command that adds a note: a rest, or a voice without beats, takes it in the input's length. */
export const inInputLength = (add: EditCommand): EditCommand =>
  keepTime((state) => {
    const { focus } = state.selection;
    const duration = currentInputDuration();
    const model = updateBeat(withMaterializedVoice(state.model, focus, duration), focus, (beat) =>
      beat.isRest ? withField(beat, "duration", duration) : beat,
    );
    return add({ ...state, model });
  });

/** Keeps the length of the next entered note that of the note under the cursor. Gives the function that ends this. */
export const followNoteLength = (): (() => void) =>
  scoreStore.subscribe(({ model, selection }) => {
    const before = uiSettingsStore.getState();
    const inputDuration = inputDurationForSelection(model, selection, before.inputDuration);
    const inputDots = inputDotsForSelection(model, selection, before.inputDots);
    if (inputDuration !== before.inputDuration || inputDots !== before.inputDots)
      uiSettingsStore.setState({ inputDuration, inputDots });
  });

/** The length that the note input takes over from the note under the cursor; the fallback on rests. */
const inputDurationForSelection = (model: SongModel, selection: Selection, fallback: NoteValue): NoteValue =>
  focusedNoteBeat(model, selection)?.duration ?? fallback;

function inputDotsForSelection(model: SongModel, selection: Selection, fallback: 0 | 1 | 2): 0 | 1 | 2 {
  const beat = focusedNoteBeat(model, selection);
  return beat ? (beat.dots ?? 0) : fallback;
}

function focusedNoteBeat(model: SongModel, { focus }: Selection) {
  const beat = getBeat(model, focus);
  return beat?.isRest ? undefined : beat;
}
