import {
  type BarModel,
  type BeatModel,
  beatStarts,
  type CommandResult,
  copyOf,
  type EditCommand,
  type EditedBar,
  type EditState,
  editedBars,
  isSameValue,
  isSilent,
  mapRecords,
  type NoteModel,
  normalizeRange,
  noteIdentityKey,
  notesOfBar,
  repeatedBarIndex,
  type SimileMark,
  type SongModel,
  simileSourceBarIndex,
  updateTrack,
  WORD_FIELDS,
  withField,
} from "@quavrelle/model";
import { fitBeats } from "./fit-beats.ts";
import { asDeed, changeFocusedBar } from "./steps.ts";

/*
 * A bar with a simile mark plays what stands in others. When those go, move or get a new neighbour, its music is written
 * out first.
 */

/** Null gives the bar its own notes back. What repeated the same as it goes on to play that. */
export const setSimileMark =
  (mark: SimileMark | null): EditCommand =>
  (state) => {
    const { trackIndex, barIndex } = state.selection.focus;
    const marked = changeFocusedBar(state, "command.simileMark", (bar) => withField(bar, "simileMark", mark));
    const { simileMark = null } = state.model.tracks[trackIndex]?.bars[barIndex] ?? {};
    const result = asDeed(state, marked, { simileMark: mark }, { simileMark });
    if (!result || mark) return result;
    return { ...result, model: withOwnNotes(result.model, state.model, trackIndex, [barIndex]) };
  };

/** The song in which the selected bars repeat no others any more. All else goes on to play what it did before. */
export function withoutSelectedSimiles({ model, selection }: EditState, song: SongModel): SongModel {
  const { trackIndex, startBarIndex, endBarIndex } = normalizeRange(selection);
  const { bars = [] } = model.tracks[trackIndex] ?? {};
  const marked = [...bars.keys()].filter(
    (index) => index >= startBarIndex && index <= endBarIndex && bars[index]!.simileMark,
  );
  return marked.length > 0 ? withOwnNotes(song, model, trackIndex, marked) : song;
}

type Bars = readonly BarModel[];

/** The bars of a track without marks that reach over a bar line, given by the bar behind it. */
export const withoutSimilesAcross = (bars: Bars, barIndex: number): Bars =>
  writtenOut(bars, (index) => reachesOver(bars, index, barIndex));

const reachesOver = (bars: Bars, index: number, barIndex: number): boolean =>
  index >= barIndex && (repeatedBarIndex(bars, index) ?? index) < barIndex;

/** Whether a bar is one of these, or repeats music from them on or before them. */
const concernedBy = (barIndexes: readonly number[], bars: Bars) => (index: number) =>
  barIndexes.some((other) => index === other || reachesOver(bars, index, other + 1));

/** The bars with the music of some written out, always for both halves of a sign. */
function writtenOut(bars: Bars, isMeant: (index: number) => boolean, before: Bars = bars): Bars {
  return mapRecords(bars, (bar, index) => {
    if (!bar.simileMark || !(isMeant(index) || isMeant(otherOfPair(before, index)))) return bar;
    const source = simileSourceBarIndex(before, index);
    return source === index ? bar : withNotesOf(before[source]!, bar);
  });
}

/** The bar as it is heard: one that repeats others has their notes, and the words that stand over its sign. */
export function heardBar(bars: Bars, barIndex: number): BarModel {
  const source = simileSourceBarIndex(bars, barIndex);
  return source === barIndex ? bars[barIndex]! : withNotesOf(bars[source]!, bars[barIndex]!);
}

function withNotesOf(repeated: BarModel, { simileMark: _, ...own }: BarModel): BarModel {
  const voices = copyOf(repeated.voices).map((voice, index) => ({
    ...voice,
    beats: withWordsOf(own.voices[index]?.beats ?? [], voice.beats),
  }));
  return { ...own, voices };
}

/** Beats with the words of others in place of their own. What sounds on where further words stand is cut there, and tied. */
function withWordsOf(others: readonly BeatModel[], beats: readonly BeatModel[]): readonly BeatModel[] {
  const places = beatStarts({ beats: others });
  const spoken = [...others.keys()].filter((at) => WORD_FIELDS.some((field) => others[at]![field]));
  const cut = spoken.reduce((whole, at) => {
    const { head, tail } = fitBeats(whole, places[at]!);
    return [...head, ...tail];
  }, beats);
  const starts = beatStarts({ beats: cut });
  return cut.map((beat, index) => {
    const there = spoken.filter((at) => places[at]! >= starts[index]! && places[at]! < starts[index + 1]!);
    return WORD_FIELDS.reduce((said, field) => {
      const own = there.find((at) => others[at]![field]);
      return withField(said, field, own === undefined ? null : others[own]![field]!);
    }, beat);
  });
}

/** The bar itself when its simile mark is for it alone. */
function otherOfPair(bars: Bars, barIndex: number): number {
  const wayOf = (index: number) => WAYS_TO_OTHER[bars[index]?.simileMark ?? "simple"];
  const other = barIndex + wayOf(barIndex);
  return wayOf(other) + wayOf(barIndex) === 0 ? other : barIndex;
}

const WAYS_TO_OTHER: Readonly<Record<SimileMark, number>> = {
  simple: 0,
  firstOfDouble: 1,
  secondOfDouble: -1,
};

/** The song in which these bars of a track play their own notes, and all that repeated them what it played before. */
function withOwnNotes(
  song: SongModel,
  before: SongModel,
  trackIndex: number,
  barIndexes: readonly number[],
  notesOf: (own: BarModel, repeated: BarModel, old?: BarModel) => BarModel = (own) => own,
): SongModel {
  const old = before.tracks[trackIndex]!.bars;
  return updateTrack(song, trackIndex, (track) => {
    const kept = writtenOut(track.bars, concernedBy(barIndexes, old), old);
    const bars = mapRecords(kept, (bar, index) =>
      barIndexes.includes(index)
        ? withField(notesOf(track.bars[index]!, bar, old[index]), "simileMark", null)
        : bar,
    );
    return bars === track.bars ? track : { ...track, bars };
  });
}

/** Where notes were written, they take the place of the repeated ones in their voice; all other voices go on. */
function besideRepeated(own: BarModel, repeated: BarModel, old: BarModel | undefined): BarModel {
  const voiceAfter = (index: number) => {
    const voice = own.voices[index];
    const isWritten = voice && voice !== old?.voices[index] && !isSilent(voice);
    return (isWritten ? voice : repeated.voices[index]) ?? { beats: [] };
  };
  const count = Math.max(own.voices.length, repeated.voices.length);
  return { ...own, voices: Array.from({ length: count }, (_, index) => voiceAfter(index)) };
}

/**
 * Takes the simile mark from each bar into which an edit brought notes: with it, the bar would play others. Copied bars for
 * drums are all that is played there. Other strings bring no notes: those that they move stay unseen.
 */
export function endWrittenSimiles(
  before: SongModel,
  { model, selection, keepsBars }: CommandResult,
): SongModel {
  const isMainVoice = selection.focus.voiceIndex === 0;
  return model.tracks.reduce((song, { isPercussion, tuning }, trackIndex) => {
    if (!isSameValue(tuning, before.tracks[trackIndex]?.tuning)) return song;
    const written = editedBars(before, model, {}, trackIndex)
      .filter((edited) => edited.bar.simileMark && hasNewNotes(edited))
      .map(({ barIndex }) => barIndex);
    if (written.length === 0) return song;
    const notesOf = keepsBars && isPercussion && isMainVoice ? undefined : besideRepeated;
    return withOwnNotes(song, before, trackIndex, written, notesOf);
  }, model);
}

/** Whether there are notes that were not there before, played however they may be. */
function hasNewNotes({ bar, old }: EditedBar): boolean {
  const left = old ? notesOfBar(old).map(soundOf) : [];
  return notesOfBar(bar).some((note) => {
    const index = left.indexOf(soundOf(note));
    if (index >= 0) left.splice(index, 1);
    return index < 0;
  });
}

const soundOf = (note: NoteModel): string => `${noteIdentityKey(note)}:${note.fret}`;

/**
 * The edited song with the repeated music written out wherever reflow carries beats to it, so that they come before it.
 * The very same song when they come nowhere near.
 */
export const writeOutReached = (before: SongModel, edited: SongModel, reflowed: SongModel): SongModel =>
  edited.tracks.reduce((song, { bars }, trackIndex) => {
    const old = before.tracks[trackIndex]?.bars;
    const now = reflowed.tracks[trackIndex]!.bars;
    if (!old || now === bars || !bars.some((bar) => bar.simileMark)) return song;
    const reached = bars.flatMap((bar, index) => (bar === old[index] && bar !== now[index] ? [index] : []));
    const written = writtenOut(bars, concernedBy(reached, old), old);
    return updateTrack(song, trackIndex, (track) => (written === bars ? track : { ...track, bars: written }));
  }, edited);
