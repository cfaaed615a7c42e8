import {
  type EditCommand,
  isIntegerInRange,
  isStringsTrack,
  updateTrack,
  updateTrackGroup,
} from "@quavrelle/model";
import { editResult, normalizeFlag, withField } from "../steps/index.ts";

/*
 * What of the tracks is drawn.
 */

/** Shows or hides the instrument where several tracks are shown. The last visible one stays. */
export const setTrackVisibleOnMultiTrack =
  (trackIndex: number, isVisible: boolean): EditCommand =>
  (state) => {
    if (!state.model.tracks[trackIndex]) return null;
    const changed = updateTrackGroup(state.model, trackIndex, (track) =>
      withField(track, "isVisibleOnMultiTrack", isVisible ? null : false),
    );
    if (changed.tracks.every((track) => track.isVisibleOnMultiTrack === false)) return null;
    return editResult(state, changed, "command.setTrackVisible");
  };

export const hideFocusedTrackOnMultiTrack = (): EditCommand => (state) =>
  setTrackVisibleOnMultiTrack(state.selection.focus.trackIndex, false)(state);

export const showAllTracksOnMultiTrack = (): EditCommand => (state) => {
  const changed = state.model.tracks.reduce(
    (song, _, index) => updateTrack(song, index, (track) => withField(track, "isVisibleOnMultiTrack", null)),
    state.model,
  );
  return editResult(state, changed, "command.setTrackVisible");
};

/** Whether each staff is drawn unless the track says otherwise. */
const STAVES = {
  showTablature: true,
  showStandardNotation: true,
  showSlash: false,
  showNumbered: false,
} as const;
const STAFF_FLAGS = Object.keys(STAVES) as (keyof typeof STAVES)[];

type StaffDisplay = { readonly [Flag in keyof typeof STAVES]?: boolean } & {
  /** 1 to 20. */
  readonly standardNotationLineCount?: number;
};

/** Changes what is given of the track's staves. Only string tracks have a tablature. */
export const setStaffDisplay =
  (trackIndex: number, display: StaffDisplay): EditCommand =>
  (state) => {
    const lineCount = display.standardNotationLineCount;
    if (lineCount !== undefined && !isIntegerInRange(lineCount, 1, 20)) return null;
    const changed = updateTrack(state.model, trackIndex, (track) => {
      if (display.showTablature !== undefined && !isStringsTrack(track)) return track;
      const shown = STAFF_FLAGS.reduce(
        (result, flag) => withField(result, flag, normalizeFlag(display[flag], track[flag], STAVES[flag])),
        track,
      );
      if (lineCount === undefined) return shown;
      return withField(shown, "standardNotationLineCount", lineCount === 5 ? null : lineCount);
    });
    return editResult(state, changed, "command.staffDisplay");
  };
