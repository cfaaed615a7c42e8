import {
  type BeatModel,
  barCapacities,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  createRestBar,
  type EditCommand,
  type EditState,
  getBeat,
  isCollapsed,
  isPlainRest,
  isSameValue,
  NOTE_VALUES,
  type NoteValue,
  normalizeRange,
  type SongModel,
  TICK_TOLERANCE,
  TICKS_PER_QUARTER,
  toMainBeat,
  tupletAt,
  updateBeat,
  type VoiceModel,
  voiceAt,
  voiceBeatOffsetTicks,
  voiceTotalTicks,
  type WrittenLength,
} from "@quavrelle/model";
import { ofLength, setTuplet, TUPLET_DENOMINATORS, withLength } from "./beats.ts";
import { withTimeOf } from "./keep-time.ts";
import { withChangesOf } from "./moments.ts";
import { restsLasting, restsToComplete } from "./rests.ts";
import { asSetting, selectedBeats, spliceBeats } from "./steps.ts";

/*
 * Tuplets are made, changed and cleared whole. What behind them is moved only where there are no rests to take time from.
 */

/**
 * Makes the selected beats tuplets, and completes them with rests. At a mere cursor a rest takes the given value for it;
 * where the bar has no room for that, the time of the beat, or of its old tuplet, is divided instead.
 */
export const startTuplet = (numerator: number, value: NoteValue): EditCommand =>
  ofLength((state) => {
    const { model, selection } = state;
    const { focus } = selection;
    const beat = getBeat(model, focus);
    if (!beat || !isCollapsed(selection)) {
      const together = inOneBar(state, numerator);
      const result = changeTuplets({ ...state, ...together }, numerator);
      return together ? withChangesOf(together, result) : result;
    }
    const isNewAtRest = beat.isRest && !beat.tuplet;
    const grown = isNewAtRest ? updateBeat(model, focus, () => withLength(beat, value, 0)) : model;
    const whole = changeTuplets(state, numerator, grown);
    const ticksIn = (song: SongModel) => voiceTotalTicks(voiceAt(song, focus)!);
    const room = Math.max(ticksIn(model), barCapacities(model)[focus.barIndex] ?? 0);
    if (!whole || ticksIn(whole.model) <= room + TICK_TOLERANCE) return whole;
    const parts = dividedInto(state, numerator);
    return (parts && changeTuplets(state, numerator, parts)) ?? whole;
  });

/** Makes plain beats of all tuplets that the selection touches. */
export const clearTuplets = (): EditCommand => ofLength((state) => changeTuplets(state, null));

/** Whether the tuplet at the cursor has time left for a note of that length; always outside tuplets. */
export function fitsTuplet({ model, selection: { focus } }: EditState, length: WrittenLength): boolean {
  const { beats = [] } = voiceAt(model, focus) ?? {};
  const own = beats[focus.beatIndex];
  if (!own?.tuplet) return true;
  const ticksOf = (indexes: readonly number[]) =>
    voiceTotalTicks({ beats: indexes.map((index) => beats[index]!) });
  // Brackets count an eighth and a sixteenth as complete, but the tuplet goes on to the end of their beat.
  const toEndOfBeat = (parts: readonly number[]): readonly number[] => {
    const next = parts.at(-1)! + 1;
    const longer = [...parts, ...tupletAt({ beats }, next)];
    const goesOn =
      isSameValue(beats[next]?.tuplet, own.tuplet) && ticksOf(longer) <= TICKS_PER_QUARTER + TICK_TOLERANCE;
    return goesOn ? toEndOfBeat(longer) : parts;
  };
  const left = toEndOfBeat(tupletAt({ beats }, focus.beatIndex)).filter((index) => index >= focus.beatIndex);
  return beatDurationTicks(withLength(own, length.duration, length.dots)) <= ticksOf(left) + TICK_TOLERANCE;
}

/** Plain rests in place of the tuplet at the cursor, which goes to the first of them. Null when it holds anything else. */
export function withoutEmptyTuplet({ model, selection }: EditState): CommandResult | null {
  const { focus } = selection;
  const { beats = [] } = voiceAt(model, focus) ?? {};
  const indexes = tupletAt({ beats }, focus.beatIndex);
  const parts = indexes.map((index) => beats[index]!);
  const rests = restsLasting(voiceTotalTicks({ beats: parts }));
  if (parts.length === 0 || !parts.every(isPlainRest) || !rests) return null;
  const place = { ...focus, beatIndex: indexes[0]! };
  const before = { model, selection: collapseTo(place), label: "command.setDuration" } as const;
  return spliceBeats(before, place, parts.length, rests);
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

/** The song with the beat, or those of its tuplet, so short that the new tuplet lasts no longer. Null when no notes are. */
function dividedInto({ model, selection: { focus } }: EditState, numerator: number): SongModel | null {
  const { tuplet } = getBeat(model, focus)!;
  const steps = Math.log2((TUPLET_DENOMINATORS[numerator] ?? 1) / (tuplet?.denominator ?? 1));
  const indexes = tuplet ? tupletAt(voiceAt(model, focus)!, focus.beatIndex) : [focus.beatIndex];
  return indexes.reduce<SongModel | null>((song, beatIndex) => {
    const beat = getBeat(model, { ...focus, beatIndex })!;
    const duration = NOTE_VALUES[NOTE_VALUES.indexOf(beat.duration) + steps];
    return song && duration
      ? updateBeat(song, { ...focus, beatIndex }, () => withLength(beat, duration))
      : null;
  }, model);
}

/**
 * The selected notes in one bar, where they were too long for it before: as tuplets they fill it, and only rests follow them in
 * the next one. Else null.
 */
function inOneBar(state: EditState, numerator: number): CommandResult | null {
  const { model, selection } = state;
  const { first, last } = wholeTuplets(state);
  if (last.barIndex !== first.barIndex + 1) return null;
  const [begun = [], next = []] = [first, last].map((place) => voiceAt(model, place)?.beats);
  const early = begun.slice(first.beatIndex);
  const late = next.slice(0, last.beatIndex + 1);
  const notes = [...early, ...late];
  const isNew = notes.every((beat) => !beat.tuplet) && next.slice(late.length).every(isPlainRest);
  const ticks = (voiceTotalTicks({ beats: notes }) * (TUPLET_DENOMINATORS[numerator] ?? 0)) / numerator;
  const [capacity = 0, nextCapacity] = barCapacities(model).slice(first.barIndex);
  const left = capacity - voiceBeatOffsetTicks(begun, first.beatIndex) - ticks;
  // Behind mere rests a note stands on the beat where it was meant.
  if (!isNew || early.every(isPlainRest) || Math.abs(left) > TICK_TOLERANCE) return null;
  const moved = (place: CursorPosition) =>
    place.barIndex === first.barIndex
      ? place
      : { ...place, barIndex: first.barIndex, beatIndex: begun.length + place.beatIndex };
  const together = { anchor: moved(selection.anchor), focus: moved(selection.focus) };
  const before = { model, selection: together, label: "command.tuplet" } as const;
  const rests = createRestBar(nextCapacity).voices[0]!.beats;
  const emptied = spliceBeats(before, { ...last, beatIndex: 0 }, next.length, rests);
  return spliceBeats(emptied, { ...first, beatIndex: begun.length }, 0, late);
}

/** Gives the selected beats and their whole tuplets another ratio, or none. `sized` is the song with beats that fit it. */
function changeTuplets(
  state: EditState,
  numerator: number | null,
  sized: SongModel = state.model,
): CommandResult | null {
  const { first, last } = wholeTuplets(state);
  const changed = setTuplet(numerator)({ model: sized, selection: { anchor: first, focus: last } });
  let result: CommandResult | null = changed && { ...changed, selection: state.selection };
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
  const were = selectedBeats(state).map(({ tuplet }) => tuplet?.numerator);
  return asSetting(state, result, "tuplet", numerator, were);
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
