import type { TrackModel } from "@quavrelle/model";
import type { AudioCommandLayout, DialItem } from "../../contracts/index.ts";
import { openStringPitch } from "../strings/positions.ts";
import type { AudioDial } from "./dial-state.ts";
import { dialItemAt } from "./layout.ts";
import { matchDialString } from "./trigger.ts";

/** What an open string chooses on the dial. */
export interface DialEntry {
  readonly string: number;
  readonly openMidi: number;
  readonly item: DialItem | null;
  /** A higher string that sounds the same and is taken for this one. */
  readonly shadowedBy: number | null;
}

/** One entry for each string of the track, string 1 first. */
export const dialEntries = (
  track: TrackModel,
  layer: AudioDial["layer"],
  layout: AudioCommandLayout,
): readonly DialEntry[] =>
  (track.tuning ?? []).map((_, index, { length }) => {
    const string = index + 1;
    const openMidi = openStringPitch(string, track)!;
    const heardAs = matchDialString(openMidi, track);
    return {
      string,
      openMidi,
      item: dialItemAt(string, length, layer, layout),
      shadowedBy: heardAs === string ? null : heardAs,
    };
  });
