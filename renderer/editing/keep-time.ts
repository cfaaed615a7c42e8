import {
  type CommandResult,
  type CursorPosition,
  type EditCommand,
  isPickup,
  isSilent,
  normalizeRange,
  toMainBeat,
  type VoiceModel,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { withRestsBehind } from "./rests.ts";

/**
 * The command, which changes how long the selected beats are, so that nothing behind them moves and a full bar stays
 * full: the time that they give stays behind the last of them, in rests that show the beats of the bar, and what they
 * gain comes from the rests behind them and from what the bar lacked, as far as there are any.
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
      const last = barIndex === endBarIndex ? endBeatIndex : before.beats.length - 1;
      result = withTimeOf(before, result, { ...bar, beatIndex: endOfSound(after, last) });
    }
    return result;
  };

/**
 * The result with that voice as long as it was before, as far as rests behind the place can do that. A pickup ends with its
 * last note, so it gets shorter with that.
 */
export function withTimeOf(before: VoiceModel, result: CommandResult, place: CursorPosition): CommandResult {
  const after = voiceAt(result.model, place)!;
  const gained = voiceTotalTicks(after) - voiceTotalTicks(before);
  const isLast = place.beatIndex === after.beats.length - 1;
  if (gained < 0 && isLast && isPickup(result.model.masterBars[place.barIndex]) && !isSilent(before))
    return result;
  return withRestsBehind(result, place, -gained);
}

/** The last beat of the voice that only holds on what the beat sounds. */
function endOfSound({ beats }: VoiceModel, beatIndex: number): number {
  const next = beats[beatIndex + 1]?.notes ?? [];
  const isHeld = next.length > 0 && next.every((note) => note.tiedToPrevious);
  return isHeld ? endOfSound({ beats }, beatIndex + 1) : beatIndex;
}
