import {
  type CommandResult,
  type CursorPosition,
  type EditCommand,
  groupVoiceTuplets,
  isCollapsed,
  isPickup,
  isSilent,
  normalizeRange,
  type TupletMembership,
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
      const { idAt } = groupVoiceTuplets(before);
      const isOfTuplet = isCollapsed(state.selection) && idAt[last] !== undefined;
      // Time that a tuplet gives stays in it; what it needs comes from behind all that is held on.
      const isShorter = voiceTotalTicks(after) < voiceTotalTicks(before);
      const beatIndex = endOfSound(after, last, isShorter ? idAt : []);
      result = withTimeOf(before, result, { ...bar, beatIndex }, isOfTuplet);
    }
    return result;
  };

/**
 * The result with that voice as long as it was before, as far as rests behind the place can do that. A pickup ends with its
 * last note, so it gets shorter with that.
 */
export function withTimeOf(
  before: VoiceModel,
  result: CommandResult,
  place: CursorPosition,
  isOfTuplet = false,
): CommandResult {
  const after = voiceAt(result.model, place)!;
  const gained = voiceTotalTicks(after) - voiceTotalTicks(before);
  const isLast = place.beatIndex === after.beats.length - 1;
  if (gained < 0 && isLast && isPickup(result.model.masterBars[place.barIndex]) && !isSilent(before))
    return result;
  return withRestsBehind(result, place, -gained, isOfTuplet, before.beats[place.beatIndex]);
}

/** The last beat of the voice that only holds on what the beat sounds, in the same tuplet or outside as that. */
function endOfSound({ beats }: VoiceModel, beatIndex: number, tupletIds: TupletMembership["idAt"]): number {
  const next = beats[beatIndex + 1]?.notes ?? [];
  const isHeld = next.length > 0 && next.every((note) => note.tiedToPrevious);
  const isTogether = tupletIds[beatIndex + 1] === tupletIds[beatIndex];
  return isHeld && isTogether ? endOfSound({ beats }, beatIndex + 1, tupletIds) : beatIndex;
}
