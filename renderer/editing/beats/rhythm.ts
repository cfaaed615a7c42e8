import {
  type BeatModel,
  clampIndex,
  type Dots,
  type EditCommand,
  NOTE_VALUES,
  type NoteValue,
} from "@quavrelle/model";
import {
  changeFocusedBeat,
  forEachBeatInRange,
  setOnBeats,
  toggleOnBeats,
  withField,
} from "../steps/index.ts";

/** Tuplets that can be written, by their numerator: 3 notes in the time of 2, and so on. */
export const TUPLET_DENOMINATORS: Readonly<Record<number, number>> = {
  3: 2,
  5: 4,
  6: 4,
  7: 4,
  9: 8,
  10: 8,
  11: 8,
  12: 8,
  13: 8,
};

/** The next longer or shorter note value; the same at either end. */
function stepDuration(value: NoteValue, direction: "longer" | "shorter"): NoteValue {
  const next = NOTE_VALUES.indexOf(value) + (direction === "longer" ? -1 : 1);
  return NOTE_VALUES[clampIndex(next, NOTE_VALUES.length)]!;
}

/** Gives the selected beats another note value; dots and tuplets stay. */
export const setDuration =
  (value: NoteValue): EditCommand =>
  (state) =>
    setOnBeats(state, "duration", value, "command.setDuration");

/** Moves every selected beat one note value on; dots and tuplets stay. */
export const changeDuration =
  (direction: "longer" | "shorter"): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.setDuration", (beat) =>
      withField(beat, "duration", stepDuration(beat.duration, direction)),
    );

export const toggleDot = (): EditCommand => (state) => toggleOnBeats(state, "dots", 1, "command.dot");

export const toggleDoubleDot = (): EditCommand => (state) =>
  toggleOnBeats(state, "dots", 2, "command.doubleDot");

/** Null makes plain beats of the selected ones. Numerators that are not in the table do nothing. */
export const setTuplet =
  (numerator: number | null): EditCommand =>
  (state) => {
    const denominator = numerator === null ? undefined : TUPLET_DENOMINATORS[numerator];
    if (numerator !== null && !denominator) return null;
    return forEachBeatInRange(state, "command.tuplet", (beat) =>
      withField(beat, "tuplet", numerator && denominator ? { numerator, denominator } : null),
    );
  };

/** Gives the notes under the cursor another length; what is not given stays. Not for rests and grace notes. */
export const setNoteBeatRhythm =
  ({ duration, dots }: { readonly duration?: NoteValue; readonly dots?: Dots }): EditCommand =>
  (state) => {
    if (state.selection.focus.isGrace) return null;
    const label = duration === undefined ? "command.dot" : "command.setDuration";
    return changeFocusedBeat(state, label, (beat) => (beat.isRest ? beat : withLength(beat, duration, dots)));
  };

/** The beat in another length; what is not given stays. */
export function withLength(beat: BeatModel, duration: NoteValue = beat.duration, dots?: Dots): BeatModel {
  const lengthened = withField(beat, "duration", duration);
  return dots === undefined ? lengthened : withField(lengthened, "dots", dots || null);
}
