import {
  barFillMeter,
  type EditCommand,
  type NoteValue,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import { insertBeatAfter } from "../beats/index.ts";
import { currentInputDuration } from "../input-value.ts";
import { insertBar } from "../structure/index.ts";
import { moveHorizontal } from "./moves.ts";
import { enterNextBarVoice } from "./second-voice.ts";

/** How the cursor goes on after a note was entered: to a place that is there, or to one made by an edit. */
export type CursorAdvance =
  | { readonly kind: "select"; readonly selection: Selection }
  | { readonly kind: "append"; readonly command: EditCommand };

export const advanceCursorMove = (song: SongModel, selection: Selection, extend = false): Selection | null =>
  moveHorizontal(song, selection, 1, extend);

export function advanceCursor(song: SongModel, selection: Selection): CursorAdvance {
  const next = advanceCursorMove(song, selection);
  return next ? { kind: "select", selection: next } : { kind: "append", command: advanceCursorAppend() };
}

/** `advanceAtSongEnd` with the length that the next entered note gets. */
export const advanceCursorAppend = (): EditCommand => advanceAtSongEnd(currentInputDuration());

/**
 * Makes room behind the last beat of a voice and goes there: a rest while the bar has time left or need not
 * be full, else the voice's next bar, else a new one at the end of the song.
 */
export const advanceAtSongEnd =
  (duration: NoteValue): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const meter = barFillMeter(state.model, focus);
    if (!meter || meter.exempt || meter.status === "short") return insertBeatAfter(duration)(state);
    const barCount = state.model.tracks[focus.trackIndex]?.bars.length ?? 0;
    if (focus.barIndex < barCount - 1) return enterNextBarVoice(state);
    const appended = insertBar()(state);
    return appended && { ...appended, label: "command.appendBar" };
  };
