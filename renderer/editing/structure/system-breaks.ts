import {
  type EditCommand,
  hasSystemBreak,
  isIntegerInRange,
  normalizeSystemBreaks,
  type SystemBreakScope,
  updateTrackGroup,
} from "@quavrelle/model";
import { editResult, withField } from "../steps/index.ts";

/** Starts a new system at the bar under the cursor, or no longer. The first bar always starts one. */
export const toggleSystemBreak =
  (scope: SystemBreakScope): EditCommand =>
  (state) => {
    const { model, selection } = state;
    const { barIndex } = selection.focus;
    const barCount = model.masterBars.length;
    if (!isIntegerInRange(barIndex, 1, barCount - 1)) return null;

    const isRemoved = hasSystemBreak(model, scope, barIndex);
    const toggled = (breaks: readonly number[] = []) =>
      normalizeSystemBreaks(
        isRemoved ? breaks.filter((bar) => bar !== barIndex) : [...breaks, barIndex],
        barCount,
      );
    if (scope.kind === "song") {
      const changed = withField(model, "systemBreaks", toggled(model.systemBreaks));
      return editResult(state, changed, "command.toggleSystemBreak");
    }
    if (!model.tracks[scope.trackIndex]) return null;
    const changed = updateTrackGroup(model, scope.trackIndex, (track) =>
      withField(track, "systemBreaks", toggled(track.systemBreaks)),
    );
    return editResult(state, changed, "command.toggleSystemBreak");
  };
