import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  barCapacityTicks,
  type CommandResult,
  type CursorPosition,
  clampPosition,
  createFollowingBar,
  editedBars,
  getBeat,
  isExemptBar,
  isPlainRest,
  replaceAt,
  type Selection,
  type SongModel,
  TICK_TOLERANCE,
  type TimeSignature,
  voiceTotalTicks,
  withField,
} from "@quavrelle/model";
import { lengthenSong } from "../bar-list.ts";
import { fitBeats } from "../fit-beats.ts";
import { givesTime, restsBehind } from "../rests.ts";
import { createSignatureResolver, spliceAt, withVoiceBeats } from "../steps.ts";

/**
 * Makes the bars add up again after an edit lengthened or shortened the voice under the cursor. Beats never come
 * back from a later bar. Gives back the very same records when there is nothing to do, and what it moved itself.
 */
export function reflowAfterEdit(before: SongModel, edited: EditedSong, options: ReflowOptions): EditedSong {
  const { model, selection, kept } = edited;
  if (edited.keepsBars || (!options.pushOverflow && !options.fillShortage)) return { model, selection, kept };
  const { trackIndex, voiceIndex } = selection.focus;
  const moves: Moves = { beats: [], firstParts: new Map() };
  const changed = changedBars(before, edited, trackIndex, voiceIndex);
  const cursor = getBeat(model, selection.focus);
  const isSpare = (beat: BeatModel, barIndex: number) =>
    isPlainRest(beat) && beat !== cursor && (changed.get(barIndex)?.includes(beat) ?? true);
  const reflowed = [...changed.keys()].reduce(
    (song, barIndex) => reflowFrom(song, { trackIndex, voiceIndex, barIndex }, options, isSpare, moves),
    model,
  );
  if (reflowed === model) return { model, selection, kept };
  return {
    model: reflowed,
    selection: followSelection(model, reflowed, selection, moves),
    kept: kept && followSelection(model, reflowed, kept, moves),
    ...(moves.beats.length > 0 && { change: { beats: moves.beats } }),
  };
}

/** What happens to a bar that an edit made too long or too short. */
export interface ReflowOptions {
  /** Beats that overrun the bar move on into the following bars. */
  readonly pushOverflow: boolean;
  /** A bar that is left short is filled with rests. */
  readonly fillShortage: boolean;
}

export interface EditedSong extends Pick<CommandResult, "model" | "selection" | "change" | "keepsBars"> {
  /** Where the beats are now that were selected before the edit; null when they are gone. */
  readonly kept: Selection | null;
}

/** The bars in which an edit made a voice longer or shorter, in ascending order, each with the beats that it had there. */
function changedBars(
  before: SongModel,
  { model, change = {} }: EditedSong,
  trackIndex: number,
  voiceIndex: number,
): ReadonlyMap<number, readonly BeatModel[]> {
  const beatsOf = (bar: BarModel | undefined) => bar?.voices[voiceIndex]?.beats ?? [];
  return new Map(
    editedBars(before, model, change, trackIndex)
      .map(({ barIndex, bar, old }) => ({ barIndex, beats: beatsOf(bar), old: beatsOf(old) }))
      .filter(({ beats, old }) => voiceTotalTicks({ beats }) !== voiceTotalTicks({ beats: old }))
      .map(({ barIndex, old }) => [barIndex, old]),
  );
}

/**
 * Fits one voice into its bars from the given bar on, until nothing is left to carry over: the rests that end a bar and
 * are to spare give way first. Bars that are needed at the end of the song are added to every track, but no bar or voice for
 * silence.
 */
function reflowFrom(
  song: SongModel,
  { trackIndex, voiceIndex, barIndex }: Omit<BeatAddress, "beatIndex">,
  options: ReflowOptions,
  isSpare: (beat: BeatModel, barIndex: number) => boolean,
  moves: Moves,
): SongModel {
  const track = song.tracks[trackIndex];
  if (!track?.bars[barIndex]) return song;
  const signatureOf = createSignatureResolver(song);
  const bars = [...track.bars];
  let carried: readonly BeatModel[] = [];
  let isChanged = false;

  for (let index = barIndex; ; index++) {
    const own = bars[index]?.voices[voiceIndex]?.beats ?? [];
    if (own.length === 0 && carried.every((beat) => isSpare(beat, index))) break;
    if (index === bars.length) {
      const following = createFollowingBar(bars[index - 1], barCapacityTicks(signatureOf(index)));
      bars.push(withVoiceBeats(following, voiceIndex, []));
    }
    const bar = bars[index]!;
    const candidate = carried.length > 0 ? [...carried, ...own] : own;

    // Pickups and bars in free time hold whatever comes. So does a bar whose first beat is longer than the
    // bar and can't be cut: carried on, it would never fit anywhere.
    let { beats, overflow, kept } = isExemptBar(song.masterBars[index])
      ? { beats: candidate, overflow: [], kept: candidate.length }
      : reflowVoice(candidate, signatureOf(index), options, (beat) => isSpare(beat, index));
    if (overflow.length > 0 && overflow[0] === candidate[0]) {
      beats = candidate;
      overflow = [];
      kept = candidate.length;
    }
    const [last, stays] = [candidate[kept - 1], beats[kept - 1]];
    if (last && stays && last !== stays) moves.firstParts.set(last, stays);
    if (beats !== own) {
      bars[index] = withVoiceBeats(bar, voiceIndex, beats);
      isChanged = true;
      const voice = { trackIndex, voiceIndex, barIndex: index };
      if (carried.length > 0) moves.beats.push(spliceAt(voice, 0, 0, carried.length));
      if (kept < candidate.length || overflow.length > 0)
        moves.beats.push(spliceAt(voice, kept, candidate.length - kept, beats.length - kept));
    }
    carried = overflow;
    if (carried.length === 0) break;
  }
  if (!isChanged) return song;

  const reflowed = { ...song, tracks: replaceAt(song.tracks, trackIndex, { ...track, bars }) };
  return lengthenSong(reflowed, bars.length);
}

/** What reflow has moved so far. */
interface Moves {
  readonly beats: BeatSplice[];
  /** Of each beat that was cut, what came first. */
  readonly firstParts: Map<BeatModel, BeatModel>;
}

/** The selection goes with its beats into other bars; where one was cut, it stays with its first part. */
function followSelection(
  before: SongModel,
  after: SongModel,
  { anchor, focus }: Selection,
  { firstParts }: Moves,
): Selection {
  const follow = (place: CursorPosition): CursorPosition => {
    const old = getBeat(before, place);
    const beat = old && (firstParts.get(old) ?? old);
    const bars = after.tracks[place.trackIndex]?.bars ?? [];
    for (let barIndex = place.barIndex; beat && barIndex < bars.length; barIndex += 1) {
      const beatIndex = bars[barIndex]!.voices[place.voiceIndex]?.beats.indexOf(beat) ?? -1;
      if (beatIndex >= 0) return { ...place, barIndex, beatIndex };
    }
    return clampPosition(after, place);
  };
  return { anchor: follow(anchor), focus: follow(focus) };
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
function reflowVoice(
  beats: readonly BeatModel[],
  signature: TimeSignature,
  options: ReflowOptions,
  isSpare: (beat: BeatModel) => boolean,
): FittedVoice {
  const capacity = barCapacityTicks(signature);
  const isEndless = !Number.isFinite(capacity) || capacity <= TICK_TOLERANCE;
  if (isEndless || !options.pushOverflow)
    return {
      beats: isEndless ? beats : fillVoice(beats, signature, options),
      overflow: [],
      kept: beats.length,
    };
  const spared = withoutSpareRests(beats, signature, isSpare);
  const { head, tail, kept } = fitBeats(spared.beats, capacity, signature);
  return {
    beats: fillVoice(head, signature, options),
    overflow: tail,
    kept: Math.min(kept, spared.kept),
  };
}

/**
 * Where the beats are too long for the bar, the spare rests that they end with give way: as few stand there as show what is
 * left of their time. `kept` of the beats stay as they are.
 */
function withoutSpareRests(
  beats: readonly BeatModel[],
  signature: TimeSignature,
  isSpare: (beat: BeatModel) => boolean,
): Pick<FittedVoice, "beats" | "kept"> {
  const capacity = barCapacityTicks(signature);
  const kept = 1 + beats.findLastIndex((beat, index) => !isSpare(beat) || !givesTime(beats, index));
  if (kept === beats.length || voiceTotalTicks({ beats }) <= capacity + TICK_TOLERANCE)
    return { beats, kept: beats.length };
  const staying = beats.slice(0, kept);
  const { dynamics } = beats[kept]!;
  const rests = restsBehind(staying, capacity - voiceTotalTicks({ beats: staying }), signature);
  return { beats: [...staying, ...rests.map((rest) => withField(rest, "dynamics", dynamics))], kept };
}

/** The beats, followed by rests when the bar would stay short and the options ask for it. */
function fillVoice(
  beats: readonly BeatModel[],
  signature: TimeSignature,
  { fillShortage }: ReflowOptions,
): readonly BeatModel[] {
  if (!fillShortage) return beats;
  const missing = barCapacityTicks(signature) - voiceTotalTicks({ beats });
  const rests = missing > TICK_TOLERANCE ? restsBehind(beats, missing, signature) : [];
  return rests.length > 0 ? [...beats, ...rests] : beats;
}
