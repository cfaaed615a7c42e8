/*
 * Finds the track at the cursor and shows it by colour and name.
 */
import type { TrackModel } from "@quavrelle/model";
import { useStore } from "zustand";
import { scoreStore } from "../editing/index.ts";
import { trackColor, trackLabel, useT } from "../i18n/index.ts";

export interface FocusedTrack {
  readonly index: number;
  readonly track: TrackModel;
}

/** The track at the cursor. */
export function useFocusedTrack(): FocusedTrack | null {
  const index = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  // Selected apart from the index, since one selector that built a new object would never return
  // an equal result. This way only a changed index or track causes a render.
  const track = useStore(scoreStore, (state) => state.model.tracks[index]);
  // Null when the index points at no track.
  return track ? { index, track } : null;
}

export const TrackSwatch = ({ index, track }: FocusedTrack) => (
  <i className="track-swatch" style={{ background: trackColor(index, track.color) }} />
);

/** The track's name behind its colour. */
export const TrackName = (focused: FocusedTrack) => (
  <>
    <TrackSwatch {...focused} />
    {trackLabel(useT(), focused.track, focused.index)}
  </>
);
