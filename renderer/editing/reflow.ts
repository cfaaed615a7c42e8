import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  beatDurationTicks,
  type CommandResult,
  clampSelection,
  collapseTo,
  compact,
  createFollowingBar,
  createRestBeat,
  editedBars,
  exactDurationsForTicks,
  getBeat,
  isExemptBar,
  isPercussionNote,
  isStringNote,
  type NoteModel,
  replaceAt,
  restsToFillBar,
  type Selection,
  type SongModel,
  TICK_TOLERANCE,
  voiceTotalTicks,
  type WrittenLength,
} from "@quavrelle/model";
import { lengthenSong } from "./bar-list.ts";
import { createCapacityResolver, spliceAt, withVoiceBeats } from "./steps.ts";

/**
 * Makes the bars add up again after an edit lengthened or shortened the voice under the cursor. Beats never come
 * back from a later bar. Gives back the very same records when there is nothing to do, and what it moved itself.
 */
export function reflowAfterEdit(before: SongModel, edited: EditedSong, options: ReflowOptions): EditedSong {
  const { model, selection } = edited;
  if (!options.pushOverflow && !options.fillShortage) return { model, selection };
  const { trackIndex, voiceIndex } = selection.focus;
  const beats: BeatSplice[] = [];
  const reflowed = changedBars(before, edited, trackIndex, voiceIndex).reduce(
    (song, barIndex) => reflowFrom(song, { trackIndex, voiceIndex, barIndex }, options, beats),
    model,
  );
  if (reflowed === model) return { model, selection };
  return {
    model: reflowed,
    selection: followSelection(model, reflowed, selection),
    ...(beats.length > 0 && { change: { beats } }),
  };
}

/** What happens to a bar that an edit made too long or too short. */
export interface ReflowOptions {
  /** Beats that overrun the bar move on into the following bars. */
  readonly pushOverflow: boolean;
  /** A bar that is left short is filled with rests. */
  readonly fillShortage: boolean;
}

export type EditedSong = Pick<CommandResult, "model" | "selection" | "change">;

/** The bars in which an edit made a voice longer or shorter, in ascending order. */
function changedBars(
  before: SongModel,
  { model, change = {} }: EditedSong,
  trackIndex: number,
  voiceIndex: number,
): readonly number[] {
  const lengthIn = (bar: BarModel | undefined) => voiceTotalTicks(bar?.voices[voiceIndex] ?? { beats: [] });
  return editedBars(before, model, change, trackIndex)
    .filter(({ bar, old }) => lengthIn(bar) !== lengthIn(old))
    .map(({ barIndex }) => barIndex);
}

/**
 * Fits one voice into its bars from the given bar on, until nothing is left to carry over.
 * Bars that are needed at the end of the song are added to every track.
 */
function reflowFrom(
  song: SongModel,
  { trackIndex, voiceIndex, barIndex }: Omit<BeatAddress, "beatIndex">,
  options: ReflowOptions,
  moved: BeatSplice[],
): SongModel {
  const track = song.tracks[trackIndex];
  if (!track?.bars[barIndex]) return song;
  const capacityOf = createCapacityResolver(song);
  const bars = [...track.bars];
  let carried: readonly BeatModel[] = [];
  let isChanged = false;

  for (let index = barIndex; ; index++) {
    if (index === bars.length) {
      const following = createFollowingBar(bars[index - 1], capacityOf(index));
      bars.push(withVoiceBeats(following, voiceIndex, []));
    }
    const bar = bars[index]!;
    const own = bar.voices[voiceIndex]?.beats ?? [];
    const candidate = carried.length > 0 ? [...carried, ...own] : own;
    if (candidate.length === 0) break;

    // Pickups and bars in free time hold whatever comes. So does a bar whose first beat is longer than the
    // bar and can't be cut: carried on, it would never fit anywhere.
    let { beats, overflow, kept } = isExemptBar(song.masterBars[index])
      ? { beats: candidate, overflow: [], kept: candidate.length }
      : reflowVoice(candidate, capacityOf(index), options);
    if (overflow[0] === candidate[0]) {
      beats = candidate;
      overflow = [];
    }
    if (beats !== own) {
      bars[index] = withVoiceBeats(bar, voiceIndex, beats);
      isChanged = true;
      const voice = { trackIndex, voiceIndex, barIndex: index };
      if (carried.length > 0) moved.push(spliceAt(voice, 0, 0, carried.length));
      if (overflow.length > 0)
        moved.push(spliceAt(voice, kept, candidate.length - kept, beats.length - kept));
    }
    carried = overflow;
    if (carried.length === 0) break;
  }
  if (!isChanged) return song;

  const reflowed = { ...song, tracks: replaceAt(song.tracks, trackIndex, { ...track, bars }) };
  return lengthenSong(reflowed, bars.length);
}

/** The cursor goes with its beat into another bar; when the beat was cut, it stays where it was. */
function followSelection(before: SongModel, after: SongModel, { focus }: Selection): Selection {
  const beat = getBeat(before, focus);
  const bars = after.tracks[focus.trackIndex]?.bars ?? [];
  if (beat) {
    for (const [barIndex, bar] of bars.entries()) {
      const beatIndex = bar.voices[focus.voiceIndex]?.beats.indexOf(beat) ?? -1;
      if (beatIndex >= 0) return collapseTo({ ...focus, barIndex, beatIndex });
    }
  }
  return clampSelection(after, collapseTo(focus));
}

/*
 * One voice and its bar.
 */

interface FittedVoice {
  /** The very same list when nothing moves. */
  readonly beats: readonly BeatModel[];
  /** What goes on into the next bar. */
  readonly overflow: readonly BeatModel[];
  /** How many of the beats keep their place; one that is cut does, with its first part. */
  readonly kept: number;
}

/** Fits the beats of one voice into its bar. */
function reflowVoice(beats: readonly BeatModel[], capacity: number, options: ReflowOptions): FittedVoice {
  let kept = beats.length;
  if (!Number.isFinite(capacity) || capacity <= TICK_TOLERANCE) return { beats, overflow: [], kept };
  if (!options.pushOverflow) return { beats: fillVoice(beats, capacity, options), overflow: [], kept };

  const placed: BeatModel[] = [];
  const overflow: BeatModel[] = [];
  let total = 0;
  for (const [index, beat] of beats.entries()) {
    const ticks = beatDurationTicks(beat);
    if (overflow.length > 0) overflow.push(beat);
    else if (total + ticks <= capacity + TICK_TOLERANCE) {
      placed.push(beat);
      total += ticks;
    } else {
      const parts = splitBeat(beat, capacity - total);
      kept = parts ? index + 1 : index;
      placed.push(...(parts?.head ?? []));
      overflow.push(...(parts?.tail ?? [beat]));
    }
  }
  return { beats: fillVoice(overflow.length > 0 ? placed : beats, capacity, options), overflow, kept };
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

/**
 * Cuts a beat at a bar line: what still fits, and the rest, tied to it. Null for beats that move whole:
 * tuplets, drums, and lengths that no row of note values adds up to.
 */
export function splitBeat(
  beat: BeatModel,
  fittingTicks: number,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[] } | null {
  if (fittingTicks <= TICK_TOLERANCE || beat.tuplet || beat.notes.some(isPercussionNote)) return null;
  const fitting = exactDurationsForTicks(fittingTicks);
  const remaining = exactDurationsForTicks(beatDurationTicks(beat) - fittingTicks);
  const [first, ...others] = fitting ?? [];
  if (!first || !remaining) return null;
  return {
    head: [headBeat(beat, first), ...others.map((value) => continuationBeat(beat, value))],
    tail: remaining.map((value) => continuationBeat(beat, value)),
  };
}

/** The beat itself, with all its techniques and texts, in another length. */
const headBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({ ...beat, duration, dots: dots || undefined, tuplet: undefined });

/** A beat that only holds on what sounds already. */
const continuationBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({
    duration,
    dots: dots || undefined,
    isRest: beat.isRest,
    dynamics: beat.dynamics,
    notes: beat.notes.map(tiedContinuationOf),
  });

const tiedContinuationOf = (note: NoteModel): NoteModel =>
  isStringNote(note)
    ? { string: note.string, fret: note.fret, tiedToPrevious: true }
    : ({ octave: note.octave, tone: note.tone, tiedToPrevious: true } as NoteModel);
