import {
  type BeatModel,
  barCapacities,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  clampIndex,
  collapseTo,
  compact,
  createRestBeat,
  type EditCommand,
  type EditState,
  getBeat,
  groupVoiceTuplets,
  isCollapsed,
  NOTE_VALUES,
  type NoteValue,
  normalizeRange,
  restsToFillBar,
  type SongModel,
  TICK_TOLERANCE,
  type Tuplet,
  toMainBeat,
  tupletAt,
  updateBeat,
  type VoiceModel,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { ofLength, setTuplet, TUPLET_DENOMINATORS, withLength } from "./beats.ts";
import { withTimeOf } from "./keep-time.ts";
import { isPlainRest, restsLasting } from "./rests.ts";
import { spliceBeats } from "./steps.ts";

/*
 * Tuplets are made, changed and cleared whole. What behind them is moved only where there are no rests to take time from.
 */

/**
 * Makes the selected beats tuplets, and completes them with rests. At a mere cursor a rest takes the given value for it;
 * where the bar has no room for that, the beat is divided instead.
 */
export const startTuplet = (numerator: number, value: NoteValue): EditCommand =>
  ofLength((state) => {
    const { model, selection } = state;
    const { focus } = selection;
    const beat = getBeat(model, focus);
    if (!beat || beat.tuplet || !isCollapsed(selection)) return changeTuplets(state, numerator);
    const startWith = (first: BeatModel) =>
      changeTuplets(
        state,
        numerator,
        updateBeat(model, focus, () => first),
      );
    const whole = startWith(beat.isRest ? withLength(beat, value, 0) : beat);
    const part = partOf(beat, numerator);
    if (!whole || !part) return whole;
    const ticksIn = (song: SongModel) => voiceTotalTicks(voiceAt(song, focus)!);
    const room = Math.max(ticksIn(model), barCapacities(model)[focus.barIndex] ?? 0);
    if (ticksIn(whole.model) <= room + TICK_TOLERANCE) return whole;
    const divided = startWith(part);
    if (divided) undivided.set(getBeat(divided.model, focus)!, beat);
    return divided;
  });

/** The beats that were divided into tuplets, by the first part of each: as long as nothing else is in it, they come back. */
const undivided = new WeakMap<BeatModel, BeatModel>();

/** Makes plain beats of all tuplets that the selection touches. */
export const clearTuplets = (): EditCommand =>
  ofLength((state) => joined(state) ?? changeTuplets(state, null));

/** The beat that was divided, in place of its tuplet. Null where there was none, or the tuplet has got other notes. */
function joined(state: EditState): CommandResult | null {
  const { first, last } = wholeTuplets(state);
  const [part, ...rests] =
    voiceAt(state.model, first)?.beats.slice(first.beatIndex, last.beatIndex + 1) ?? [];
  const beat = part && undivided.get(part);
  if (!beat || first.barIndex !== last.barIndex || !rests.every(isPlainRest)) return null;
  const model = updateBeat(state.model, first, () => beat);
  const result = { model, selection: collapseTo(first), label: "command.tuplet" } as const;
  return spliceBeats(result, { ...first, beatIndex: first.beatIndex + 1 }, rests.length, []);
}

/**
 * The result with the tuplet whole that the place is the last beat of. What the voice gains comes from the rests behind
 * it, and what it loses goes there.
 */
function completed(result: CommandResult, last: CursorPosition, before: VoiceModel): CommandResult {
  const { beats } = voiceAt(result.model, last)!;
  const rests = restsToComplete(beats.slice(0, last.beatIndex + 1));
  const behind = { ...last, beatIndex: last.beatIndex + 1 };
  const whole = rests.length > 0 ? spliceBeats(result, behind, 0, rests) : result;
  return withTimeOf(before, whole, { ...last, beatIndex: last.beatIndex + rests.length });
}

/** The first beat of the tuplet that is as long as the beat; undefined when no note is that short. */
function partOf(beat: BeatModel, numerator: number): BeatModel | undefined {
  const steps = Math.log2(TUPLET_DENOMINATORS[numerator] ?? 1);
  const duration = NOTE_VALUES[NOTE_VALUES.indexOf(beat.duration) + steps];
  return duration && withLength(beat, duration);
}

/** Gives the selected beats and their whole tuplets another ratio, or none. `sized` is the song with beats that fit it. */
function changeTuplets(
  state: EditState,
  numerator: number | null,
  sized: SongModel = state.model,
): CommandResult | null {
  const { first, last } = wholeTuplets(state);
  const changed = setTuplet(numerator)({ model: sized, selection: { anchor: first, focus: last } });
  let result = changed && { ...changed, selection: state.selection };
  for (let { barIndex } = first; result && barIndex <= last.barIndex; barIndex += 1) {
    const before = voiceAt(state.model, { ...last, barIndex });
    if (!before?.beats.length) continue;
    const start = barIndex === first.barIndex ? first.beatIndex : 0;
    const end = barIndex === last.barIndex ? last.beatIndex : before.beats.length - 1;
    const isSounding = (beat: BeatModel, index: number) => index <= end && !beat.isRest;
    // Rests of a tuplet that is none any more give their time like those behind it.
    const beatIndex = numerator === null ? Math.max(start, before.beats.findLastIndex(isSounding)) : end;
    result = completed(result, { ...last, barIndex, beatIndex }, before);
  }
  return result;
}

/** The ends of the selection, moved to those of the tuplets that they stand in. */
function wholeTuplets({ model, selection }: EditState): Record<"first" | "last", CursorPosition> {
  const range = normalizeRange(selection);
  const voice = toMainBeat(selection.focus);
  const first = { ...voice, barIndex: range.startBarIndex, beatIndex: range.startBeatIndex };
  const last = { ...voice, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex };
  const tupletOf = (place: CursorPosition) =>
    tupletAt(voiceAt(model, place) ?? { beats: [] }, place.beatIndex);
  return {
    first: { ...first, beatIndex: tupletOf(first)[0] ?? first.beatIndex },
    last: { ...last, beatIndex: tupletOf(last).at(-1) ?? last.beatIndex },
  };
}

/** What the last beats lack to be a whole tuplet: rests as long as its notes, where these are equal. None for plain beats. */
export function restsToComplete(beats: readonly BeatModel[]): readonly BeatModel[] {
  const tuplet = beats.at(-1)?.tuplet;
  if (!tuplet) return [];
  const { duration, dots } = lengthToGoOn(beats);
  const rest = () => compact<BeatModel>({ ...createRestBeat(duration), dots, tuplet: { ...tuplet } });
  const rests: BeatModel[] = [];
  for (; rests.length < MOST_RESTS; rests.push(rest())) {
    const all = [...beats, ...rests];
    const { idAt, fullIds } = groupVoiceTuplets({ beats: all });
    const id = idAt.at(-1)!;
    if (!fullIds.has(id)) continue;
    const isEven = areEven(all.filter((_, index) => idAt[index] === id));
    return (!isEven && restsLasting(voiceTotalTicks({ beats: rests }), tuplet)) || rests;
  }
  return [];
}

/**
 * Rests that last so long behind the beats, in the tuplet that was there if that can write it. Behind a part of a tuplet,
 * the rest of it comes first.
 */
export function restsToFollow(
  beats: readonly BeatModel[],
  ticks: number,
  there?: Tuplet,
): readonly BeatModel[] {
  const rests = restsLasting(ticks, there);
  if (rests) return rests;
  const { idAt, fullIds } = groupVoiceTuplets({ beats });
  const begun = beats.slice(0, 1 + idAt.findLastIndex((id) => id !== undefined && !fullIds.has(id)));
  const lacking = restsToComplete(begun);
  const left = ticks - voiceTotalTicks({ beats: lacking });
  if (left < -TICK_TOLERANCE) return restsLasting(ticks, begun.at(-1)!.tuplet) ?? [];
  return [...lacking, ...restsToFillBar(-left).map(createRestBeat)];
}

/** As long as the notes of the tuplet that the last beat is in, or what divides them all where they differ. */
function lengthToGoOn(beats: readonly BeatModel[]): Pick<BeatModel, "duration" | "dots"> {
  const begun = tupletAt({ beats }, beats.length - 1).map((index) => beats[index]!);
  if (areEven(begun)) return beats.at(-1)!;
  const steps = begun.map(({ duration, dots = 0 }) => NOTE_VALUES.indexOf(duration) + dots);
  return { duration: NOTE_VALUES[clampIndex(Math.max(...steps), NOTE_VALUES.length)]! };
}

const areEven = (beats: readonly BeatModel[]): boolean =>
  beats.every((beat) => beatDurationTicks(beat) === beatDurationTicks(beats[0]!));

/** As many as a tuplet could need. */
const MOST_RESTS = 32;
