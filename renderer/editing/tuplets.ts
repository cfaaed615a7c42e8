import {
  type BeatModel,
  barCapacities,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  clampIndex,
  compact,
  createRestBeat,
  type EditCommand,
  type EditState,
  getBeat,
  groupVoiceTuplets,
  isCollapsed,
  isSameValue,
  NOTE_VALUES,
  type NoteValue,
  normalizeRange,
  type SongModel,
  selectionAfter,
  TICK_TOLERANCE,
  toMainBeat,
  tupletAt,
  updateBeat,
  type VoiceModel,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { setTuplet, TUPLET_DENOMINATORS, withLength } from "./beats.ts";
import { isPlainRest, restsLasting, spliceBehind, withRestsBehind } from "./rests.ts";

/*
 * Tuplets are made, changed and cleared whole. What behind them is moved only where there are no rests to take time from.
 */

/**
 * Makes the selected beats tuplets, and completes them with rests. At a mere cursor a rest takes the given value for it;
 * where the bar has no room for that, the beat is divided instead.
 */
export const startTuplet =
  (numerator: number, value: NoteValue): EditCommand =>
  (state) => {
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
    return ticksIn(whole.model) > room + TICK_TOLERANCE ? startWith(part) : whole;
  };

/** Makes plain beats of all tuplets that the selection touches. */
export const clearTuplets = (): EditCommand => (state) => changeTuplets(state, null);

/**
 * The command, which changes the selected beats, so that it leaves no part of a tuplet: rests complete what is left, and
 * go where they would be left alone. What that takes comes from the rests behind it.
 */
export const keepTuplets =
  (command: EditCommand): EditCommand =>
  (state) => {
    const changed = command(state);
    if (!changed) return null;
    const { focus } = changed.selection;
    const { startBarIndex, endBarIndex } = normalizeRange(state.selection);
    let kept = changed;
    for (let barIndex = startBarIndex; barIndex <= Math.max(endBarIndex, focus.barIndex); barIndex += 1)
      kept = withWholeTuplets(kept, state.model, { ...state.selection.focus, barIndex });
    if (kept === changed) return changed;
    const beats = kept.change?.beats?.slice(changed.change?.beats?.length ?? 0);
    const selection = selectionAfter(beats ? [{ beats }] : [], changed.selection);
    return selection.focus.beatIndex < 0 ? kept : { ...kept, selection };
  };

/** The result without parts of tuplets in one bar, unless it had some before. */
function withWholeTuplets(result: CommandResult, before: SongModel, bar: CursorPosition): CommandResult {
  const old = voiceAt(before, bar);
  const voice = voiceAt(result.model, bar);
  if (!old || !voice || voice === old || partsOfTuplets(old).length > 0) return result;
  // The last one first: so the others stay where they are.
  return partsOfTuplets(voice).reduceRight((kept, part) => {
    const { beats } = voiceAt(kept.model, bar)!;
    const behind = (beatIndex: number) => ({ ...bar, beatIndex });
    const lastNote = part.findLast((index) => !isPlainRest(beats[index]!));
    if (lastNote === undefined && part.length < beats.length)
      return spliceBehind(kept, behind(part[0]! - 1), part.length, []);
    // Its last rests may be too many by now.
    const last = lastNote ?? part[0]!;
    const trimmed = spliceBehind(kept, behind(last), part.at(-1)! - last, []);
    return completed(trimmed, behind(last), old, shortestNeeded(beats.slice(0, last + 1)));
  }, result);
}

/**
 * The result with the tuplet whole that the place is the last beat of. What the voice gains comes from the rests behind it,
 * and what rests lose goes there.
 */
function completed(
  result: CommandResult,
  last: CursorPosition,
  before: VoiceModel,
  unit?: NoteLength,
): CommandResult {
  const { beats } = voiceAt(result.model, last)!;
  const rests = restsToComplete(beats.slice(0, last.beatIndex + 1), unit);
  const whole = rests.length > 0 ? spliceBehind(result, last, 0, rests) : result;
  const free = voiceTotalTicks(before) - voiceTotalTicks(voiceAt(whole.model, last)!);
  const end = { ...last, beatIndex: last.beatIndex + rests.length };
  return free < 0 || beats[last.beatIndex]!.isRest ? withRestsBehind(whole, end, free, undefined) : whole;
}

/** The tuplets that lack something, each by the indexes of its beats. */
function partsOfTuplets(voice: VoiceModel): readonly (readonly number[])[] {
  const { idAt, fullIds } = groupVoiceTuplets(voice);
  const ids = new Set(idAt.filter((id) => id !== undefined && !fullIds.has(id)));
  return [...ids].map((id) => [...idAt.keys()].filter((index) => idAt[index] === id));
}

/** The longest note value that divides the last beat and those of the same ratio right before it. */
function shortestNeeded(beats: readonly BeatModel[]): NoteLength {
  const last = beats.at(-1)!;
  const run = beats.slice(beats.findLastIndex(({ tuplet }) => !isSameValue(tuplet, last.tuplet)) + 1);
  const steps = run.map(({ duration, dots = 0 }) => NOTE_VALUES.indexOf(duration) + dots);
  return { duration: NOTE_VALUES[clampIndex(Math.max(...steps), NOTE_VALUES.length)]! };
}

type NoteLength = Pick<BeatModel, "duration" | "dots">;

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
  const isInOneBar = first.barIndex === last.barIndex;
  const change = isInOneBar ? setTuplet(numerator) : keepTuplets(setTuplet(numerator));
  const changed = change({ model: sized, selection: { anchor: first, focus: last } });
  if (!changed) return null;
  const result = { ...changed, selection: state.selection };
  if (!isInOneBar) return result;
  const { beats } = voiceAt(result.model, last)!;
  const isSounding = (beat: BeatModel, index: number) => index <= last.beatIndex && !beat.isRest;
  // Rests of a tuplet that is none any more give their time like those behind it.
  const end =
    numerator === null ? Math.max(first.beatIndex, beats.findLastIndex(isSounding)) : last.beatIndex;
  return completed(result, { ...last, beatIndex: end }, voiceAt(state.model, last)!);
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

/**
 * What the last beats lack to be a whole tuplet: rests of the given length, or longer ones where the notes aren't equal,
 * either. None for plain beats.
 */
export function restsToComplete(
  beats: readonly BeatModel[],
  { duration, dots }: NoteLength = lengthToGoOn(beats),
): readonly BeatModel[] {
  const tuplet = beats.at(-1)?.tuplet;
  if (!tuplet) return [];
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

/** As long as the notes of the tuplet that the last beat is in, or what divides them where they differ. */
function lengthToGoOn(beats: readonly BeatModel[]): NoteLength {
  const begun = tupletAt({ beats }, beats.length - 1).map((index) => beats[index]!);
  return areEven(begun) ? beats.at(-1)! : shortestNeeded(beats);
}

const areEven = (beats: readonly BeatModel[]): boolean =>
  beats.every((beat) => beatDurationTicks(beat) === beatDurationTicks(beats[0]!));

/** As many as a tuplet could need. */
const MOST_RESTS = 32;
