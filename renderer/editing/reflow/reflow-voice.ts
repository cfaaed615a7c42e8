import {
  type BeatModel,
  beatDurationTicks,
  createRestBeat,
  restsToFillBar,
  TICK_TOLERANCE,
  voiceTotalTicks,
} from "@quavrelle/model";
import type { ReflowOptions } from "../../contracts/index.ts";
import { splitBeat } from "./split-beat.ts";

/**
 * Fits the beats of one voice into its bar: `beats` stay, `overflow` goes on into the next bar.
 * `beats` is the very same list when nothing moves.
 */
export function reflowVoice(
  beats: readonly BeatModel[],
  capacity: number,
  options: ReflowOptions,
): { readonly beats: readonly BeatModel[]; readonly overflow: readonly BeatModel[] } {
  if (!Number.isFinite(capacity) || capacity <= TICK_TOLERANCE) return { beats, overflow: [] };
  if (!options.pushOverflow) return { beats: fillVoice(beats, capacity, options), overflow: [] };

  const placed: BeatModel[] = [];
  const overflow: BeatModel[] = [];
  let total = 0;
  for (const beat of beats) {
    const ticks = beatDurationTicks(beat);
    if (overflow.length > 0) overflow.push(beat);
    else if (total + ticks <= capacity + TICK_TOLERANCE) {
      placed.push(beat);
      total += ticks;
    } else {
      const parts = splitBeat(beat, capacity - total);
      placed.push(...(parts?.head ?? []));
      overflow.push(...(parts?.tail ?? [beat]));
    }
  }
  return { beats: fillVoice(overflow.length > 0 ? placed : beats, capacity, options), overflow };
}

/** The beats, followed by rests when the bar would stay short and the options ask for it. */
function fillVoice(
  beats: readonly BeatModel[],
  capacity: number,
  { fillShortage }: ReflowOptions,
): readonly BeatModel[] {
  if (!fillShortage) return beats;
  const rests = restsToFillBar(voiceTotalTicks({ beats }) - capacity);
  return rests.length > 0 ? [...beats, ...rests.map(createRestBeat)] : beats;
}
