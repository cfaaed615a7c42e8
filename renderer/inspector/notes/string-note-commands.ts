/*
 * Builds commands that change one finger or the trill's fret of the string note at the cursor. The
 * note is looked up when the command runs, from the state it is given, so a command need not be
 * rebuilt when the cursor moves.
 */
import {
  type BeatModel,
  compact,
  type EditCommand,
  type Finger,
  type Fingering,
  getBeat,
  isStringNote,
  type StringNoteModel,
} from "@quavrelle/model";
import { setFingering, setTrill } from "../../editing/index.ts";

/*
 * Edits of one part of a value. The rest is that of the note under the cursor.
 */

export const noteOnString = (beat: BeatModel | undefined, string: number): StringNoteModel | undefined =>
  beat?.notes.filter(isStringNote).find((note) => note.string === string);

/**
 * Gives null when the cursor's string has no note or when the change yields no command, as for a
 * trill fret without a trill.
 */
const withNote =
  (change: (note: StringNoteModel) => EditCommand | undefined): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const note = noteOnString(getBeat(state.model, focus), focus.string);
    return (note && change(note)?.(state)) ?? null;
  };

const setFinger = (hand: keyof Fingering) => (finger: Finger | null) =>
  withNote(({ fingering }) =>
    setFingering(compact<Fingering>({ ...fingering, [hand]: finger ?? undefined })),
  );

export const setLeftFinger = setFinger("left");
export const setRightFinger = setFinger("right");

export const setTrillFret = (fret: number): EditCommand =>
  withNote(({ trill }) => trill && setTrill({ ...trill, fret }));
