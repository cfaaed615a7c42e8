import {
  type BeatAddress,
  type EditCommand,
  getBeat,
  type NoteValue,
  type Selection,
  type SongModel,
  updateBeat,
} from "@quavrelle/model";
import { uiSettingsStore } from "../settings/index.ts";
import { setDuration } from "./beats/index.ts";
import { scoreStore } from "./score-store.ts";

/** The length that the next entered note gets. */
export const currentInputDuration = (): NoteValue => uiSettingsStore.getState().inputDuration;
export const currentInputDots = (): 0 | 1 | 2 => uiSettingsStore.getState().inputDots;

/**
 * Makes the value that of the next entered note, at once, and gives the command that sets the selected beats
 * to it. To ask whether that command would apply, use `setDuration`: asking must not change the input.
 */
export function applyInputDuration(value: NoteValue): EditCommand {
  uiSettingsStore.setInputDuration(value);
  return setDuration(value);
}

/** The command that adds a note, but a rest becomes a note of the input's length, as it does when a fret is typed. */
export const inInputLength =
  (address: BeatAddress, add: EditCommand): EditCommand =>
  (state) =>
    add({
      ...state,
      model: updateBeat(state.model, address, (beat) =>
        beat.isRest ? { ...beat, duration: currentInputDuration() } : beat,
      ),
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
export const inputDurationForSelection = (
  model: SongModel,
  selection: Selection,
  fallback: NoteValue,
): NoteValue => focusedNoteBeat(model, selection)?.duration ?? fallback;

export function inputDotsForSelection(
  model: SongModel,
  selection: Selection,
  fallback: 0 | 1 | 2,
): 0 | 1 | 2 {
  const beat = focusedNoteBeat(model, selection);
  return beat ? (beat.dots ?? 0) : fallback;
}

function focusedNoteBeat(model: SongModel, { focus }: Selection) {
  const beat = getBeat(model, focus);
  return beat?.isRest ? undefined : beat;
}
