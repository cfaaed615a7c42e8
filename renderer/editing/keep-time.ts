import { beatDurationTicks, type EditCommand, getBeat, isCollapsed } from "@quavrelle/model";
import { isPlainRest, withRestsBehind } from "./rests.ts";
import { keepTuplets } from "./tuplets.ts";

/**
 * The command, which changes the beat under the cursor, so that nothing behind that moves and a full bar stays full:
 * what the beat loses stays behind it, in rests that show the beats of the bar, and what it gains comes from what the bar
 * lacked and from the rests behind it, as far as there are any. Notes that get shorter draw the next note near.
 */
export const keepTime = (command: EditCommand): EditCommand =>
  keepTuplets((state) => {
    const result = command(state);
    const { focus } = state.selection;
    const before = getBeat(state.model, focus);
    const after = result && getBeat(result.model, focus);
    if (!before || !after) return result;
    const free = beatDurationTicks(before) - beatDurationTicks(after);
    const next = getBeat(result.model, { ...focus, beatIndex: focus.beatIndex + 1 });
    const leavesRest = before.isRest || (next && isPlainRest(next));
    return free > 0 && !leavesRest ? result : withRestsBehind(result, focus, free, after.tuplet);
  });

/** The same for a command that changes all selected beats: when that is only one. */
export const keepTimeOfOne =
  (command: EditCommand): EditCommand =>
  (state) =>
    (isCollapsed(state.selection) ? keepTime(command) : keepTuplets(command))(state);
