import {
  barFillMeter,
  beatDurationTicks,
  beatsInRange,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type EditState,
  exactDurationsForTicks,
  getBeat,
  isCollapsed,
  isSameValue,
  type NoteValue,
  TICK_TOLERANCE,
  updateBeat,
  type WrittenLength,
} from "@quavrelle/model";
import { uiSettingsStore } from "../state/index.ts";
import {
  changeDuration,
  setDuration,
  setRest,
  stepDuration,
  toggleDot,
  toggleDoubleDot,
  toggleRest,
  withLength,
} from "./beats.ts";
import { keepTime } from "./keep-time.ts";
import { atMoment, withChangesOf } from "./moments.ts";
import { setFret, withMaterializedVoice } from "./notes.ts";
import { fitPickups } from "./pickups.ts";
import { freeTicks } from "./rests.ts";
import { scoreStore } from "./score-store.ts";
import { clearTuplets, fitsTuplet, startTuplet, withoutEmptyTuplet } from "./tuplets.ts";

/*
 * How long the next entered note is: as the user chose, or as the note under the cursor.
 */

/** The length that the next entered note gets. */
export const currentInputDuration = (): NoteValue => uiSettingsStore.getState().inputDuration;

export const currentInputDots = (): 0 | 1 | 2 => uiSettingsStore.getState().inputDots;

const inputLength = (): WrittenLength => ({ duration: currentInputDuration(), dots: currentInputDots() });

/*
 * Keys for another length. A rest under the cursor stands for the next entered note: they change that, at once, and the rest
 * goes along.
 */

/** Gives the selected beats the value, which is also that of the next entered note. */
export function applyInputDuration(value: NoteValue): EditCommand {
  uiSettingsStore.setInputDuration(value);
  return atNextNoteOr(setDuration(value));
}

/** Makes the selected beats one note value longer or shorter. */
export function applyInputStep(direction: "longer" | "shorter"): EditCommand {
  if (isAtNextNote(scoreStore.getState()))
    uiSettingsStore.setInputDuration(stepDuration(currentInputDuration(), direction));
  return atNextNoteOr(changeDuration(direction));
}

/** Gives the dots to the selected beats, or takes them when all have them. */
export function applyInputDots(dots: 1 | 2): EditCommand {
  if (isAtNextNote(scoreStore.getState()))
    uiSettingsStore.setInputDots(currentInputDots() === dots ? 0 : dots);
  return atNextNoteOr(dots === 1 ? toggleDot() : toggleDoubleDot());
}

/**
 * For asking whether such a key has anything to do, which must not change the input: it has where the plain edit has, and
 * always for a next note.
 */
export const applyInputTrial =
  (edit: EditCommand): EditCommand =>
  (state) =>
    isAtNextNote(state) ? { ...state, label: "command.setDuration" } : edit(state);

const atNextNoteOr =
  (command: EditCommand): EditCommand =>
  (state) =>
    isAtNextNote(state) ? fitNextNote(state) : keepTime(command)(state);

/** Makes the rest under the cursor as long as the next entered note, unless it began earlier or its bar has no room. */
const fitNextNote: EditCommand = (state) => {
  const result = state.selection.focus.offset ? null : resizeRest(state);
  const meterOf = ({ model }: EditState) => barFillMeter(model, state.selection.focus)!;
  if (!result || fitPickups(state.model, result.model) !== result.model) return null;
  const { status, deltaTicks } = meterOf(result);
  return status === "over" && deltaTicks > meterOf(state).deltaTicks ? null : result;
};

/** A tuplet that can't hold the length gives way if there are no notes in it. */
const resizeRest: EditCommand = (state) => {
  const { duration, dots } = inputLength();
  const resize = keepTime(setRest(duration, dots));
  if (fitsTuplet(state, { duration, dots })) return resize(state);
  const plain = withoutEmptyTuplet(state);
  return plain && withChangesOf(plain, resize(plain));
};

/** Whether all selected beats have so many dots; at a rest, whether the next entered note gets them. */
export const hasInputDots = (state: EditState, dots: 1 | 2): boolean => {
  if (isAtNextNote(state)) return currentInputDots() === dots;
  const beats = beatsInRange(state.model, state.selection);
  return beats.length > 0 && beats.every((address) => getBeat(state.model, address)!.dots === dots);
};

/** Whether the cursor stands where the next note begins a beat: on a rest, or in a voice without beats. */
function isAtNextNote({ model, selection }: EditState): boolean {
  const beat = getBeat(model, selection.focus);
  return isCollapsed(selection) && (!beat || beat.isRest === true);
}

/**
 * What typing a fret does: `setFret` with the input's length, or another one. Nothing behind the note moves, so it gets
 * shorter where there isn't as much free time.
 */
export const enterFret = (fret: number, length: Partial<WrittenLength> = {}): EditCommand =>
  atMoment((state) => {
    const { duration, dots } = lengthWithin(state, { ...inputLength(), ...length });
    return atCursor(keepTime(setFret(fret, duration, dots)))(state);
  });

/** How long a rest is that is inserted at the cursor: undefined is as long as the note there. */
export const insertedDuration = (): NoteValue | undefined =>
  isAtNextNote(scoreStore.getState()) ? currentInputDuration() : undefined;

/** Makes a rest of the beat under the cursor. A voice without beats begins with one. */
export const enterRest = (): EditCommand => (state) =>
  (getBeat(state.model, state.selection.focus) ? toggleRest() : enterRestInLength())(state);

/** Puts a rest at the cursor, as long as the next entered note. A note there becomes one of its own length. */
export const enterRestInLength = (): EditCommand => (state) => {
  const enter = keepTime(({ model, selection }) => {
    const { duration, dots } = inputLength();
    const begun = withMaterializedVoice(model, selection.focus, duration, dots);
    const entered = { model: begun, selection, label: "command.toggleRest" } as const;
    return setRest(duration, dots)(entered) ?? entered;
  });
  const result = atMoment(enter)(state);
  return result?.model === state.model ? null : result;
};

/** Makes tuplets of the selected beats, at a rest or in a voice without beats of notes of the input's length. Null makes plain beats. */
export const enterTuplet = (numerator: number | null): EditCommand =>
  numerator === null
    ? clearTuplets()
    : atMoment((state) => {
        const value = currentInputDuration();
        const model = withMaterializedVoice(state.model, state.selection.focus, value);
        return startTuplet(numerator, value)({ ...state, model });
      });

/** The same for a command that adds a note at a place: a rest, or a voice without beats, takes it as `enterFret` does. */
export const inInputLength = (add: (place: CursorPosition) => EditCommand): EditCommand =>
  atMoment(
    atCursor(
      keepTime((state) => {
        const { focus } = state.selection;
        const { duration, dots } = lengthWithin(state, inputLength());
        const model = updateBeat(withMaterializedVoice(state.model, focus, duration, dots), focus, (beat) =>
          beat.isRest ? withLength(beat, duration, dots) : beat,
        );
        return add(focus)({ ...state, model });
      }),
    ),
  );

/** The command for the beat under the cursor alone. What is selected stays so. */
const atCursor =
  (command: EditCommand): EditCommand =>
  ({ model, selection }) => {
    const result = command({ model, selection: collapseTo(selection.focus) });
    return result && { ...result, selection };
  };

/**
 * The length for a note on the rest under the cursor: the wanted one, or as much as there is free time for. What a tuplet
 * can't hold gets the length of the rest.
 */
function lengthWithin(state: EditState, wanted: WrittenLength): WrittenLength {
  const rest = getBeat(state.model, state.selection.focus);
  const own: WrittenLength | undefined = rest && { duration: rest.duration, dots: rest.dots ?? 0 };
  if (own && !fitsTuplet(state, wanted)) return own;
  if (hasRoom(state, wanted)) return wanted;
  return exactDurationsForTicks(plainRoom(state))?.[0] ?? own ?? wanted;
}

const hasRoom = (state: EditState, { duration, dots }: WrittenLength): boolean =>
  beatDurationTicks({ duration, ...(dots > 0 && { dots: dots as 1 | 2 }) }) <=
  plainRoom(state) + TICK_TOLERANCE;

/** How long a note on the rest under the cursor can be written, which is longer within a tuplet. */
function plainRoom({ model, selection: { focus } }: EditState): number {
  const { numerator, denominator } = getBeat(model, focus)?.tuplet ?? { numerator: 1, denominator: 1 };
  return (freeTicks(model, focus) * numerator) / denominator;
}

/**
 * Keeps the length of the next entered note that of the note under the cursor: whenever that comes to one, or its note gets
 * longer or shorter. On a rest, and on a note that was just entered, the length stays as it was chosen. Another song begins
 * with quarter notes. Gives the function that ends this.
 */
export const followNoteLength = (): (() => void) =>
  scoreStore.subscribe((state, before) => {
    if (state.documentInstance !== before.documentInstance)
      uiSettingsStore.setState({ inputDuration: "quarter", inputDots: 0 });
    const now = noteLengthAt(state);
    const last = state.selection === before.selection ? (noteLengthAt(before) ?? now) : null;
    if (now && !isSameValue(now, last))
      uiSettingsStore.setState({ inputDuration: now.duration, inputDots: now.dots });
  });

function noteLengthAt({ model, selection }: EditState): WrittenLength | null {
  const beat = getBeat(model, selection.focus);
  return beat && !beat.isRest ? { duration: beat.duration, dots: beat.dots ?? 0 } : null;
}
