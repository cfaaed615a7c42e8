import {
  type BeatModel,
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
  isPickup,
  isPlainRest,
  isSameValue,
  isSilentBar,
  type NoteValue,
  sameAddress,
  TICK_TOLERANCE,
  updateBeat,
  updateVoice,
  voiceAt,
  type WrittenLength,
  withField,
} from "@quavrelle/model";
import {
  changeDuration,
  setDuration,
  setNoteBeatRhythm,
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
import { clearTuplets, fitsTuplet, startTuplet, withoutEmptyTuplet } from "./tuplets.ts";

/*
 * How long the next entered note is: as the user chose, or as the note under the cursor. The score store holds it beside the
 * selection, and commands find it in the state that they are given.
 */

const QUARTER: WrittenLength = { duration: "quarter", dots: 0 };

/** The length that the next entered note gets. */
export const inputLengthOf = ({ inputLength = QUARTER }: Pick<EditState, "inputLength">): WrittenLength =>
  inputLength;

/**
 * The length after a step that chooses none: that of the note to which the cursor came, or behind which, or which got another.
 * Else it stays, as on rests.
 */
export function followedLength(before: EditState, after: EditState): WrittenLength {
  const { focus } = after.selection;
  const isSameBeat = sameAddress(focus, before.selection.focus);
  const isBehind = !isSameBeat && !getBeat(after.model, focus);
  const last = { ...focus, beatIndex: focus.beatIndex - 1 };
  const now = noteLengthAt(isBehind ? { ...after, selection: collapseTo(last) } : after);
  return now && !(isSameBeat && isSameValue(now, noteLengthAt(before))) ? now : inputLengthOf(before);
}

/** Null at a rest, and where there is no beat. */
export function noteLengthAt({ model, selection }: EditState): WrittenLength | null {
  const beat = getBeat(model, selection.focus);
  return beat && !beat.isRest ? lengthOf(beat) : null;
}

const lengthOf = ({ duration, dots }: BeatModel): WrittenLength => ({ duration, dots: dots ?? 0 });

/*
 * Keys for another length. A rest under the cursor stands for the next entered note: they change the length of that, and the
 * rest goes along.
 */

/** Gives the selected beats the value, which is also that of the next entered note. At a rest that gets no dots. */
export const applyInputDuration =
  (duration: NoteValue): EditCommand =>
  (state) =>
    choose({ duration, dots: 0 }, isAtNextNote(state) ? fitNextNote : resized(setDuration(duration)))(state);

/** Makes the selected beats one note value longer or shorter; at a rest the next entered note, which gets no dots. */
export const applyInputStep =
  (direction: "longer" | "shorter"): EditCommand =>
  (state) =>
    isAtNextNote(state)
      ? applyInputDuration(stepDuration(inputLengthOf(state).duration, direction))(state)
      : resized(changeDuration(direction))(state);

/** Gives the dots to the selected beats, or takes them when all have them; at a rest to the next entered note. */
export const applyInputDots =
  (count: 1 | 2): EditCommand =>
  (state) =>
    isAtNextNote(state)
      ? choose(withToggledDots(state, count), fitNextNote)(state)
      : resized(count === 1 ? toggleDot() : toggleDoubleDot())(state);

/** Chooses a length for the selected beats, as if none had been tried out right before. */
const resized =
  (command: EditCommand): EditCommand =>
  (state) => {
    const { model, selection, lengths = model } = state.tried ?? state;
    const chosen = command({ ...state, model: lengths, selection });
    const result = keepTime(() => chosen)({ model, selection });
    return result && { ...result, lengths: chosen!.model };
  };

/** The same for whoever plays notes in: for the note under the cursor and the next one. Rests stay as they are. */
export const playInputDuration = (duration: NoteValue): EditCommand =>
  choose({ duration, dots: 0 }, keepTime(setNoteBeatRhythm({ duration })));

export const playInputDot = (): EditCommand => (state) => {
  const length = withToggledDots(state, 1);
  return choose(length, keepTime(setNoteBeatRhythm({ dots: length.dots })))(state);
};

function withToggledDots(state: EditState, count: 1 | 2): WrittenLength {
  const { duration, dots } = inputLengthOf(state);
  return { duration, dots: dots === count ? 0 : count };
}

/** The edit, and that length for the next entered note, unless the cursor is at a note then: it gets the length of that. */
const choose =
  (length: WrittenLength, edit: EditCommand): EditCommand =>
  (state) => {
    const { model, selection } = state;
    const result = edit({ ...state, inputLength: length });
    const inputLength = noteLengthAt(result ?? state) ?? length;
    if (!result && isSameValue(inputLength, inputLengthOf(state))) return null;
    return { model, selection, label: "command.setDuration", ...result, inputLength };
  };

/**
 * Makes the rest under the cursor as long as the next entered note, unless it began earlier or there is no room: in its bar, or
 * in a pickup where others would wait for it.
 */
const fitNextNote: EditCommand = (state) => {
  const { focus } = state.selection;
  const result = focus.offset ? null : resizeRest(state);
  if (!result || fitPickups(state.model, result.model) !== result.model) return null;
  // Where the bar is too long already, as when the rest was just put in, there is no end to keep to. Nor is there where the rest
  // went on into another bar since then, with a length that was only tried out.
  const hasMovedOn = result.selection.focus.barIndex !== focus.barIndex;
  if (hasMovedOn || barFillMeter(state.model, focus)!.status === "over") return result;
  const { status, deltaTicks } = barFillMeter(result.model, focus)!;
  const isLonger = deltaTicks > barFillMeter(state.model, focus)!.deltaTicks;
  const behind = voiceAt(state.model, focus)?.beats.slice(focus.beatIndex) ?? [];
  const others = updateVoice(state.model, focus, () => ({ beats: [] }));
  const isFull = isPickup(state.model.masterBars[focus.barIndex])
    ? !behind.every(isPlainRest) && !isSilentBar(others, focus.barIndex)
    : status === "over";
  return isFull && isLonger ? null : result;
};

/** A tuplet that can't hold the length gives way if there are no notes in it. */
const resizeRest: EditCommand = (state) => {
  const length = inputLengthOf(state);
  const resize = setRest(length.duration, length.dots);
  if (fitsTuplet(state, length)) return resized(resize)(state);
  const plain = withoutEmptyTuplet(state);
  return plain && withChangesOf(plain, keepTime(resize)(plain));
};

/** Whether all selected beats have so many dots; at a rest, whether the next entered note gets them. */
export const hasInputDots = (state: EditState, dots: 1 | 2): boolean => {
  if (isAtNextNote(state)) return inputLengthOf(state).dots === dots;
  const beats = beatsInRange(state.model, state.selection);
  return beats.length > 0 && beats.every((address) => getBeat(state.model, address)!.dots === dots);
};

/** Whether the cursor stands where the next note begins a beat: on a rest, or where there is no beat. */
function isAtNextNote({ model, selection }: EditState): boolean {
  const beat = getBeat(model, selection.focus);
  return isCollapsed(selection) && (!beat || beat.isRest === true);
}

/** What typing a fret does: `setFret` with the input's length, or another one. */
export const enterFret = (fret: number, length?: Partial<WrittenLength>): EditCommand =>
  inInputLength(() => setFret(fret), length);

/**
 * The command that adds a note at a place: a rest, or where there is no beat, takes it in the input's length, or another one.
 * Nothing behind the note moves, so it gets shorter where there isn't as much free time.
 */
export const inInputLength = (
  add: (place: CursorPosition) => EditCommand,
  length: Partial<WrittenLength> = {},
): EditCommand =>
  keepInputLength(
    atMoment(
      atCursor(
        keepTime((state) => {
          const { focus } = state.selection;
          const { duration, dots } = lengthWithin(state, { ...inputLengthOf(state), ...length });
          const model = updateBeat(
            withMaterializedVoice(state.model, focus, duration, dots),
            focus,
            (beat) => (beat.isRest ? withLength(beat, duration, dots) : beat),
          );
          return add(focus)({ ...state, model });
        }),
      ),
    ),
  );

/** The command, which enters a note: where that had to be shorter, the length that was chosen is still that of the next. */
const keepInputLength =
  (command: EditCommand): EditCommand =>
  (state) => {
    const result = command(state);
    return result && withField(result, "inputLength", state.inputLength ?? null);
  };

/** The command for a new beat at the cursor: at a rest as long as the next entered note; undefined is as long as the note there. */
export const atInputDuration =
  (insert: (duration?: NoteValue) => EditCommand): EditCommand =>
  (state) =>
    insert(isAtNextNote(state) ? inputLengthOf(state).duration : undefined)(state);

/** Makes a rest of the notes under the cursor. Where there are none, it is as long as the next entered note. */
export const enterRest = (): EditCommand => (state) =>
  (isAtNextNote(state) ? enterRestInLength() : toggleRest())(state);

/**
 * Puts a rest at the cursor, as long as the next entered note, or as there is silence for it. A note there becomes one of its
 * own length.
 */
export const enterRestInLength = (): EditCommand => (state) => {
  const enter = atMoment((state) => {
    const wanted = inputLengthOf(state);
    const { duration, dots } = isAtNextNote(state) ? lengthWithin(state, wanted) : wanted;
    return keepTime(({ model, selection }) => {
      const begun = withMaterializedVoice(model, selection.focus, duration, dots);
      const entered = { model: begun, selection, label: "command.toggleRest" } as const;
      return setRest(duration, dots)(entered) ?? entered;
    })(state);
  });
  const result = enter(state);
  // A length chosen next is for the rest, and doesn't take it back.
  return !result || result.model === state.model ? null : withField(result, "opposite", null);
};

/**
 * Makes tuplets of the selected beats, or of notes of the input's length at a rest and where there is no beat. Null makes
 * plain beats. The next note is as long as the parts of a tuplet that has none yet.
 */
export const enterTuplet = (numerator: number | null): EditCommand =>
  numerator === null
    ? clearTuplets()
    : atMoment((state) => {
        const value = inputLengthOf(state).duration;
        const model = withMaterializedVoice(state.model, state.selection.focus, value);
        const result = startTuplet(numerator, value)({ ...state, model });
        const part = result && isAtNextNote(result) && getBeat(result.model, result.selection.focus);
        return part ? { ...result, inputLength: lengthOf(part) } : result;
      });

/** The command for the beat under the cursor alone. What is selected stays so. */
const atCursor =
  (command: EditCommand): EditCommand =>
  (state) => {
    const { selection } = state;
    const result = command({ ...state, selection: collapseTo(selection.focus) });
    return result && { ...result, selection };
  };

/**
 * The length for a note on the rest under the cursor: the wanted one, or as much as there is free time for. What a tuplet
 * can't hold gets the length of the rest.
 */
function lengthWithin(state: EditState, wanted: WrittenLength): WrittenLength {
  const rest = getBeat(state.model, state.selection.focus);
  const own = rest && lengthOf(rest);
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
