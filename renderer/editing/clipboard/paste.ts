import { collapseTo, type EditCommand, toMainBeat } from "@quavrelle/model";
import { createCapacityResolver, lengthenSong } from "../steps/index.ts";
import { prepareBeatsForPaste } from "./fit-to-track.ts";
import type { BeatClipboardPayload } from "./payload.ts";
import { writeBeats } from "./write-beats.ts";

/**
 * Writes copied beats, as `parsePayload` gives them, from the cursor on and goes to the last of them. Adds
 * bars to the song where it ends too early. Null when the track under the cursor cannot hold them.
 */
export const pasteBeats =
  (payload: BeatClipboardPayload): EditCommand =>
  ({ model, selection }) => {
    const focus = toMainBeat(selection.focus);
    const track = model.tracks[focus.trackIndex];
    const beats = track && prepareBeatsForPaste(payload, track);
    if (!track || !beats?.length) return null;
    // Copies, because the same beats may be pasted again and every place needs records of its own.
    const copies = beats.map((beat) => structuredClone(beat));
    const { bars, ...last } = writeBeats(track.bars, focus, copies, createCapacityResolver(model));
    const written = { ...model, tracks: model.tracks.with(focus.trackIndex, { ...track, bars }) };
    return {
      model: lengthenSong(written, bars.length),
      selection: collapseTo({ ...focus, ...last }),
      label: "command.paste",
    };
  };
