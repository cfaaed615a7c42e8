import type { EditCommand } from "@quavrelle/model";
import { changeFocusedBeat, withField } from "../steps/index.ts";

/*
 * What is written at the beat under the cursor, whatever the selection covers. Blank texts remove it.
 */

export const setBeatText =
  (text: string): EditCommand =>
  (state) =>
    changeFocusedBeat(state, "command.beatText", (beat) => withField(beat, "text", text.trim() || null));

/** One syllable for each line of lyrics. */
export const setLyrics =
  (lines: readonly string[] | null): EditCommand =>
  (state) =>
    changeFocusedBeat(state, "command.lyrics", (beat) =>
      withField(beat, "lyrics", lines?.some((line) => line !== "") ? [...lines] : null),
    );

/** Names the beat's chord, which keeps its diagram. Without a name the whole chord goes. */
export const setChordName =
  (name: string): EditCommand =>
  (state) =>
    changeFocusedBeat(state, "command.chordName", (beat) => {
      const trimmed = name.trim();
      return withField(beat, "chord", trimmed ? { ...beat.chord, name: trimmed } : null);
    });
