import {
  type BeatModel,
  barCapacities,
  type CommandResult,
  type CursorPosition,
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
  type SongModel,
  TICK_TOLERANCE,
  toMainBeat,
  updateBeat,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { setTuplet, TUPLET_DENOMINATORS, withLength } from "./beats.ts";
import { spliceBehind, withRestsBehind } from "./keep-time.ts";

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
  if (!changed) return null;
  const result = { ...changed, selection: state.selection };
  if (first.barIndex !== last.barIndex) return result;

  const beatsOf = (song: SongModel) => voiceAt(song, last)!.beats;
  const rests = restsToComplete(beatsOf(result.model).slice(0, last.beatIndex + 1));
  const completed = rests.length > 0 ? spliceBehind(result, last, 0, rests) : result;
  const free =
    voiceTotalTicks({ beats: beatsOf(state.model) }) - voiceTotalTicks({ beats: beatsOf(completed.model) });
  if (free > 0 && !getBeat(state.model, state.selection.focus)?.isRest) return completed;
  const lastNote = beatsOf(result.model).findLastIndex(
    (beat, index) => index <= last.beatIndex && !beat.isRest,
  );
  const end = numerator === null ? Math.max(first.beatIndex, lastNote) : last.beatIndex + rests.length;
  return withRestsBehind(completed, { ...last, beatIndex: end }, free, undefined);
}

/** The ends of the selection, moved to those of the tuplets that they stand in. */
function wholeTuplets({ model, selection }: EditState): Record<"first" | "last", CursorPosition> {
  const range = normalizeRange(selection);
  const voice = toMainBeat(selection.focus);
  const first = { ...voice, barIndex: range.startBarIndex, beatIndex: range.startBeatIndex };
  const last = { ...voice, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex };
  return {
    first: { ...first, beatIndex: tupletAt(model, first)[0] ?? first.beatIndex },
    last: { ...last, beatIndex: tupletAt(model, last).at(-1) ?? last.beatIndex },
  };
}

/** The indexes of the beats that are in one tuplet with that at the place; none outside tuplets. */
function tupletAt(model: SongModel, place: CursorPosition): readonly number[] {
  const { idAt } = groupVoiceTuplets(voiceAt(model, place) ?? { beats: [] });
  const id = idAt[place.beatIndex];
  return id === undefined ? [] : [...idAt.keys()].filter((index) => idAt[index] === id);
}

/** What the last beats lack to be a whole tuplet: rests as long as the shortest of them. None for plain beats. */
function restsToComplete(beats: readonly BeatModel[]): readonly BeatModel[] {
  const { idAt } = groupVoiceTuplets({ beats });
  const [shortest] = beats
    .filter((_, index) => idAt[index] !== undefined && idAt[index] === idAt.at(-1))
    .sort((a, b) => NOTE_VALUES.indexOf(b.duration) - NOTE_VALUES.indexOf(a.duration));
  const tuplet = shortest?.tuplet;
  const rests: BeatModel[] = [];
  while (tuplet && rests.length < tuplet.numerator) {
    const { idAt: ids, fullIds } = groupVoiceTuplets({ beats: [...beats, ...rests] });
    if (fullIds.has(ids.at(-1)!)) return rests;
    const { duration, dots } = shortest;
    rests.push(compact<BeatModel>({ ...createRestBeat(duration), dots, tuplet: { ...tuplet } }));
  }
  return [];
}
