import {
  type BeatModel,
  barCapacities,
  barCapacityTicks,
  beatDurationTicks,
  type CommandResult,
  clamp,
  createRestBeat,
  durationTicks,
  NOTE_VALUES,
  type NoteValue,
  restsToFillBar,
  TICK_TOLERANCE,
  type TimeSignature,
  type Tuplet,
  timeSignatureAt,
  updateVoice,
  voiceAt,
  voiceBeatOffsetTicks,
  voiceTotalTicks,
} from "@quavrelle/model";
import { spliceAt } from "./steps.ts";

/*
 * Rests take the time that the beat before them leaves, and give what it needs: so all behind them stays in its place.
 */

/**
 * Lets the rests behind the beat grow by the time that is free, or shrink when it is less than none, and no further than
 * until the bar is full. Pickups and bars in free time are never full.
 */
export function withRestsBehind(
  result: CommandResult,
  focus: Focus,
  free: number,
  tuplet: Tuplet | undefined,
): CommandResult {
  const capacity = barCapacities(result.model)[focus.barIndex];
  const missing = capacity === undefined ? free : capacity - voiceTotalTicks(voiceAt(result.model, focus)!);
  const change = clamp(missing, Math.min(free, 0), Math.max(free, 0));
  if (Math.abs(change) <= TICK_TOLERANCE) return result;
  const at = focus.beatIndex + 1;
  const { beats } = voiceAt(result.model, focus)!;
  const signature = timeSignatureAt(result.model.masterBars, focus.barIndex)!;
  const { removed, added } = restsInstead(beats, at, change, groupTicks(signature), tuplet);
  return removed === 0 && added.length === 0 ? result : spliceBehind(result, focus, removed, added);
}

/** Replaces so many beats behind the one under the cursor. */
export function spliceBehind(
  result: CommandResult,
  focus: Focus,
  removed: number,
  added: readonly BeatModel[],
): CommandResult {
  const at = focus.beatIndex + 1;
  const model = updateVoice(result.model, focus, (voice) => ({
    ...voice,
    beats: voice.beats.toSpliced(at, removed, ...added),
  }));
  const splices = [...(result.change?.beats ?? []), spliceAt(focus, at, removed, added.length)];
  return { ...result, model, change: { ...result.change, beats: splices } };
}

type Focus = CommandResult["selection"]["focus"];

/**
 * As many of the rests from there on as it takes until notes can write what is left of their time and the free one, and
 * the next rest shows the beats, too.
 */
function restsInstead(
  beats: readonly BeatModel[],
  at: number,
  free: number,
  group: number,
  tuplet: Tuplet | undefined,
): { readonly removed: number; readonly added: readonly BeatModel[] } {
  const start = voiceBeatOffsetTicks(beats, at);
  let left = free;
  for (let removed = 0; ; removed += 1) {
    const next = beats[at + removed];
    const isOver = !next || !isPlainRest(next);
    const added =
      left >= -TICK_TOLERANCE &&
      ((!tuplet && restsOnBeats(start, left, group)) || restsLasting(left, tuplet));
    if (added && (isOver || next.tuplet || next.dots || showsBeats(next.duration, start + left, group)))
      return { removed, added };
    if (isOver) return { removed: left < 0 ? removed : 0, added: [] };
    left += beatDurationTicks(next);
  }
}

/** The time as rests that show the beats of the bar. Null where none do, as behind tuplets. */
function restsOnBeats(start: number, ticks: number, group: number): readonly BeatModel[] | null {
  const end = start + ticks;
  const rests: BeatModel[] = [];
  for (let at = start; at < end - TICK_TOLERANCE; ) {
    const value = NOTE_VALUES.find(
      (candidate) =>
        at + durationTicks(candidate) <= end + TICK_TOLERANCE && showsBeats(candidate, at, group),
    );
    if (!value) return null;
    rests.push(createRestBeat(value));
    at += durationTicks(value);
  }
  return rests;
}

/** Whether a rest there stands where its own length counts, and within its group of notes. */
function showsBeats(value: NoteValue, at: number, group: number): boolean {
  const length = durationTicks(value);
  const place = at % group;
  return place % length === 0 && place + length <= group;
}

/** How long the groups are that rests keep to: the dotted beats of 6/8 and its like, else the whole bar. */
function groupTicks({ numerator, denominator }: TimeSignature): number {
  const isCompound = denominator >= 8 && numerator > 3 && numerator % 3 === 0;
  return barCapacityTicks({ numerator: isCompound ? 3 : numerator, denominator });
}

/** Whether nothing but silence is lost with the beat. */
const isPlainRest = (beat: BeatModel): boolean =>
  beat.isRest === true && Object.keys(beat).every((field) => SILENCE.has(field));

const SILENCE: ReadonlySet<string> = new Set(["duration", "dots", "tuplet", "dynamics", "isRest", "notes"]);

/**
 * Rests that last exactly so long, longest first: in the tuplet, if it can write that, else plain ones. Null when none
 * do, as for fractions of other tuplets.
 */
export function restsLasting(ticks: number, tuplet?: Tuplet): readonly BeatModel[] | null {
  const plain = tuplet ? (ticks * tuplet.numerator) / tuplet.denominator : ticks;
  const rests = restsToFillBar(-plain).map(createRestBeat);
  if (Math.abs(voiceTotalTicks({ beats: rests }) - plain) > TICK_TOLERANCE)
    return tuplet ? restsLasting(ticks) : null;
  return tuplet ? rests.map((rest) => ({ ...rest, tuplet: { ...tuplet } })) : rests;
}
