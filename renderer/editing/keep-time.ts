import { type EditCommand, normalizeRange, toMainBeat, voiceAt, voiceTotalTicks } from "@quavrelle/model";
import { withRestsBehind } from "./rests.ts";

/**
 * The command, which changes how long the selected beats are, so that nothing behind them moves and a full bar stays
 * full: the time that they give stays behind the last of them, in rests that show the beats of the bar, and what they
 * gain comes from what the bar lacked and from the rests behind them, as far as there are any.
 */
export const keepTime =
  (command: EditCommand): EditCommand =>
  (state) => {
    let result = command(state);
    const { startBarIndex, endBarIndex, endBeatIndex } = normalizeRange(state.selection);
    for (let barIndex = startBarIndex; result && barIndex <= endBarIndex; barIndex += 1) {
      const bar = { ...toMainBeat(state.selection.focus), barIndex };
      const before = voiceAt(state.model, bar);
      const after = voiceAt(result.model, bar);
      if (!before?.beats.length || !after || before === after) continue;
      const beatIndex = barIndex === endBarIndex ? endBeatIndex : before.beats.length - 1;
      result = withRestsBehind(
        result,
        { ...bar, beatIndex },
        voiceTotalTicks(before) - voiceTotalTicks(after),
      );
    }
    return result;
  };
