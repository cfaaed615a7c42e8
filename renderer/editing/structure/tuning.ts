import {
  clampSelection,
  compact,
  type EditCommand,
  isIntegerInRange,
  isSameList,
  isStringsTrack,
  mapRecords,
  type TrackModel,
  updateTrack,
} from "@quavrelle/model";
import { type LostStringRule, remapBarStrings } from "./lost-strings.ts";

/** Whether an instrument can have these open strings: 1 to 10 MIDI numbers. */
export const isValidTuning = (tuning: readonly number[]): boolean =>
  isIntegerInRange(tuning.length, 1, 10) && tuning.every((pitch) => isIntegerInRange(pitch, 0, 127));

/**
 * Gives a string track other open strings, lowest first. Notes keep their string and fret; the rule says
 * what becomes of those on strings that the track loses.
 */
export const setTuning =
  (trackIndex: number, tuning: readonly number[], lostStrings: LostStringRule): EditCommand =>
  ({ model, selection }) => {
    const before = model.tracks[trackIndex];
    if (!before?.tuning || !isStringsTrack(before)) return null;
    if (!isValidTuning(tuning) || isSameList(before.tuning, tuning)) return null;
    const hasFewer = tuning.length < before.tuning.length;
    const changed = updateTrack(model, trackIndex, (track) =>
      compact<TrackModel>({
        ...track,
        tuning: [...tuning],
        tuningName: undefined,
        bars: hasFewer
          ? mapRecords(track.bars, (bar) => remapBarStrings(bar, tuning.length, lostStrings))
          : track.bars,
      }),
    );
    return { model: changed, selection: clampSelection(changed, selection), label: "command.setTuning" };
  };
