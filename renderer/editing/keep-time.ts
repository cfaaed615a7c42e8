import {
  type BeatModel,
  barCapacities,
  beatDurationTicks,
  type CommandResult,
  type EditCommand,
  getBeat,
  isCollapsed,
  TICK_TOLERANCE,
  updateVoice,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { restsLasting, spliceAt } from "./steps.ts";

/**
 * The command, which changes the beat under the cursor, so that nothing behind that moves and a full bar stays full:
 * what it takes from a rest stays a rest behind the beat, and what the beat gains comes from the rests behind it, as far
 * as there are any. Notes that get shorter draw the others near.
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
    if (Math.abs(free) <= TICK_TOLERANCE || (free > 0 && !before.isRest)) return result;
    return withRestsBehind(result, focus, Math.min(free, spareTicks(result, focus)));
  };

/** The same for a command that changes all selected beats: when that is only one. */
export const keepTimeOfOne =
  (command: EditCommand): EditCommand =>
  (state) =>
    (isCollapsed(state.selection) ? keepTime(command) : command)(state);

/** Lets the rests behind the beat grow by the time that is free, or shrink when it is less than none. */
function withRestsBehind(result: CommandResult, focus: Focus, free: number): CommandResult {
  const at = focus.beatIndex + 1;
  const { beats } = voiceAt(result.model, focus)!;
  const { removed, added } = restsInstead(beats, at, free, beats[focus.beatIndex]!);
  if (removed === 0 && added.length === 0) return result;
  const model = updateVoice(result.model, focus, (voice) => ({
    ...voice,
    beats: voice.beats.toSpliced(at, removed, ...added),
  }));
  const splices = [...(result.change?.beats ?? []), spliceAt(focus, at, removed, added.length)];
  return { ...result, model, change: { ...result.change, beats: splices } };
}

type Focus = CommandResult["selection"]["focus"];

/** How much time the bar has left for rests. Pickups and bars in free time take any. */
function spareTicks({ model }: CommandResult, focus: Focus): number {
  const capacity = barCapacities(model)[focus.barIndex] ?? Number.POSITIVE_INFINITY;
  return Math.max(0, capacity - voiceTotalTicks(voiceAt(model, focus)!));
}

/** As many of the rests from there on as it takes until notes can write what is left of their time and the free one. */
function restsInstead(
  beats: readonly BeatModel[],
  at: number,
  free: number,
  { tuplet }: BeatModel,
): { readonly removed: number; readonly added: readonly BeatModel[] } {
  let left = free;
  for (let removed = 0; ; removed += 1) {
    const added = left >= -TICK_TOLERANCE && restsLasting(left, tuplet);
    if (added) return { removed, added };
    const next = beats[at + removed];
    if (!next || !isPlainRest(next)) return { removed: left < 0 ? removed : 0, added: [] };
    left += beatDurationTicks(next);
  }
}

/** Whether nothing but silence is lost with the beat. */
const isPlainRest = (beat: BeatModel): boolean =>
  beat.isRest === true && Object.keys(beat).every((field) => SILENCE.has(field));

const SILENCE: ReadonlySet<string> = new Set(["duration", "dots", "tuplet", "dynamics", "isRest", "notes"]);
