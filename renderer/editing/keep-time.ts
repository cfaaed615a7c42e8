import { beatDurationTicks, type EditCommand, getBeat, isCollapsed } from "@quavrelle/model";
import { withRestsBehind } from "./rests.ts";

/**
 * The command, which changes the beat under the cursor, so that nothing behind that moves and a full bar stays full:
 * what it takes from a rest stays behind the beat, in rests that show the beats of the bar, and what the beat gains comes
 * from what the bar lacked and from the rests behind it, as far as there are any. Notes that get shorter draw the others
 * near.
 */
export const keepTime =
  (command: EditCommand): EditCommand =>
  (state) => {
    const result = command(state);
    const { focus } = state.selection;
    const before = getBeat(state.model, focus);
    const after = result && getBeat(result.model, focus);
    if (!before || !after) return result;
    const free = beatDurationTicks(before) - beatDurationTicks(after);
    return free > 0 && !before.isRest ? result : withRestsBehind(result, focus, free, after.tuplet);
  };

/** The same for a command that changes all selected beats: when that is only one. */
export const keepTimeOfOne =
  (command: EditCommand): EditCommand =>
  (state) =>
    (isCollapsed(state.selection) ? keepTime(command) : command)(state);
