import type { BeatAddress, CursorPosition, Selection, VoiceAddress } from "./addresses.ts";
import { graceIndexOf, graceStepCount, graceStepNotes } from "./edit/grace-steps.ts";
import { type BarModel, MAX_VOICES, type VoiceModel } from "./records/bar.ts";
import { type BeatModel, type GraceModel, isPlainRest } from "./records/beat.ts";
import type { NoteModel } from "./records/note.ts";
import type { SongModel } from "./records/song.ts";
import { isPickup, isShownAsRest, lackingTicks } from "./time/bar-fill.ts";
import { beatDurationTicks, durationTicks } from "./time/durations.ts";
import { isPlayableString, isStringsTrack } from "./tracks.ts";
import { clampIndex, isSameValue } from "./values.ts";

/** Undefined when any of the indexes does not exist. */
export const voiceAt = (song: SongModel, address: VoiceAddress): VoiceModel | undefined =>
  song.tracks[address.trackIndex]?.bars[address.barIndex]?.voices[address.voiceIndex];

/** The beat at the address, also when the cursor stands on its grace notes; undefined when there is none. */
export const getBeat = (song: SongModel, address: BeatAddress): BeatModel | undefined =>
  voiceAt(song, address)?.beats[address.beatIndex];

/** The grace notes that the cursor stands on, if it does. */
export const getGrace = (song: SongModel, position: CursorPosition): GraceModel | undefined =>
  position.isGrace ? getBeat(song, position)?.grace : undefined;

/** All notes that the track plays in the bar, but for grace notes. */
export const notesOfBar = ({ voices }: BarModel): readonly NoteModel[] =>
  voices.flatMap(({ beats }) => beats.flatMap(({ notes }) => notes));

export const sameAddress = (a: BeatAddress, b: BeatAddress): boolean =>
  a.trackIndex === b.trackIndex &&
  a.barIndex === b.barIndex &&
  a.voiceIndex === b.voiceIndex &&
  a.beatIndex === b.beatIndex;

/** Whether an edit has left all beats in their time: it only changed how they sound or look, as a track's volume does. */
export const hasSameBeats = (song: SongModel, edited: SongModel): boolean =>
  song === edited ||
  (song.tempoBpm === edited.tempoBpm &&
    song.masterBars === edited.masterBars &&
    song.tracks.length === edited.tracks.length &&
    song.tracks.every(({ bars }, index) => bars === edited.tracks[index]!.bars));

/** The next beat of the same track and voice, across bars where the voice is empty; undefined at the end. */
export function nextBeat<Place extends BeatAddress>(song: SongModel, position: Place): Place | undefined {
  const beatIndex = position.beatIndex + 1;
  if (beatIndex < (voiceAt(song, position)?.beats.length ?? 0)) return { ...position, beatIndex };
  const barCount = song.tracks[position.trackIndex]?.bars.length ?? 0;
  for (let barIndex = position.barIndex + 1; barIndex < barCount; barIndex += 1) {
    const start = { ...position, barIndex, beatIndex: 0 };
    if (getBeat(song, start)) return start;
  }
  return undefined;
}

/** The mirror image of `nextBeat`. */
export function prevBeat<Place extends BeatAddress>(song: SongModel, position: Place): Place | undefined {
  const previous = { ...position, beatIndex: position.beatIndex - 1 };
  if (getBeat(song, previous)) return previous;
  for (let barIndex = position.barIndex - 1; barIndex >= 0; barIndex -= 1) {
    const beatCount = voiceAt(song, { ...position, barIndex })?.beats.length ?? 0;
    if (beatCount > 0) return { ...position, barIndex, beatIndex: beatCount - 1 };
  }
  return undefined;
}

/** The start of the beat itself, instead of its grace notes or a moment within a rest. */
export function toMainBeat(position: CursorPosition): CursorPosition {
  const { isGrace, graceIndex, offset, ...main } = position;
  return isGrace || graceIndex !== undefined || offset !== undefined ? main : position;
}

/** Where one gets to that comes from elsewhere: a bar that is drawn as one rest has but its beginning. */
export function toShownBeat(song: SongModel, position: CursorPosition): CursorPosition {
  const isWithin = position.beatIndex > 0 && !position.isGrace;
  return isWithin && isShownAsRest(song, position) ? { ...toMainBeat(position), beatIndex: 0 } : position;
}

/** Whether a voice has time left for a beat behind its last one. */
export const lacksBeat = (song: SongModel, voice: VoiceAddress): boolean =>
  lackingTicks(song, voice) >= durationTicks("sixtyFourth");

/**
 * The nearest position that the song has. It keeps its voice, also in bars that lack it: the voice begins with what is
 * written there. Behind the last beat is one, too, where the voice lacks a beat, and in pickups.
 */
export function clampPosition(song: SongModel, position: CursorPosition): CursorPosition {
  const trackIndex = clampIndex(position.trackIndex, song.tracks.length);
  const track = song.tracks[trackIndex];
  const barIndex = clampIndex(position.barIndex, track?.bars.length ?? 0);
  const voiceIndex = clampIndex(position.voiceIndex, MAX_VOICES);
  const beats = voiceAt(song, { trackIndex, barIndex, voiceIndex })?.beats;
  const count = beats?.length ?? 0;
  const isBehind =
    position.beatIndex === count &&
    (isPickup(song.masterBars[barIndex]) || lacksBeat(song, { trackIndex, barIndex, voiceIndex }));
  const beatIndex = isBehind ? count : clampIndex(position.beatIndex, count);
  const isOffStrings = position.string === 0 && track !== undefined && !isStringsTrack(track);
  const string = isOffStrings ? 0 : clampIndex(position.string - 1, track?.tuning?.length ?? 0) + 1;
  const main = { trackIndex, barIndex, voiceIndex, beatIndex, string };

  const beat = beats?.[beatIndex];
  const grace = position.isGrace ? beat?.grace : undefined;
  const { offset = 0 } = position;
  if (!grace) return offset > 0 && offset < ticksToDivide(beat) ? { ...main, offset } : main;
  const graceIndex = clampIndex(graceIndexOf(position), graceStepCount(grace));
  return graceIndex > 0 ? { ...main, isGrace: true, graceIndex } : { ...main, isGrace: true };
}

/** How long a rest is within which the cursor can stand. Where there is no beat, it is silent to the bar's end. */
const ticksToDivide = (beat: BeatModel | undefined): number => {
  if (!beat) return Number.POSITIVE_INFINITY;
  return isPlainRest(beat) && !beat.tuplet ? beatDurationTicks(beat) : 0;
};

/**
 * A clicked position with a string that can be played: the cursor's own where the click gave none.
 * Clicks that name a string, and those off string tracks, stay as they are.
 */
export function editableHitString(
  song: SongModel,
  hit: CursorPosition,
  focus: CursorPosition,
): CursorPosition {
  const track = song.tracks[hit.trackIndex];
  if (hit.string !== 0 || !track || !isStringsTrack(track)) return hit;
  if (focus.trackIndex === hit.trackIndex && isPlayableString(track, focus.string)) {
    return { ...hit, string: focus.string };
  }
  return { ...hit, string: clampIndex(focus.string - 1, track.tuning?.length ?? 0) + 1 };
}

/** The beats of a selection, both ends included; always within one track and voice. */
interface SelectionRange {
  readonly trackIndex: number;
  readonly voiceIndex: number;
  readonly startBarIndex: number;
  readonly startBeatIndex: number;
  readonly endBarIndex: number;
  readonly endBeatIndex: number;
}

type BeatOfTrack = Pick<BeatAddress, "barIndex" | "beatIndex">;

/** The selection of one place. */
export const collapseTo = (position: CursorPosition): Selection => ({ anchor: position, focus: position });

/** Whether the selection is one place: the same beat, string and grace step at both ends. */
export const isCollapsed = ({ anchor, focus }: Selection): boolean =>
  sameAddress(anchor, focus) &&
  anchor.string === focus.string &&
  (anchor.isGrace ?? false) === (focus.isGrace ?? false) &&
  graceIndexOf(anchor) === graceIndexOf(focus);

/** Whether a stands before b in their track, or at the same beat. */
export const isBefore = (a: BeatOfTrack, b: BeatOfTrack): boolean =>
  a.barIndex < b.barIndex || (a.barIndex === b.barIndex && a.beatIndex <= b.beatIndex);

/** The selection's beats in order. With its ends in different tracks or voices, the focus beat alone. */
export function normalizeRange({ anchor, focus }: Selection): SelectionRange {
  const isOneVoice = anchor.trackIndex === focus.trackIndex && anchor.voiceIndex === focus.voiceIndex;
  const other = isOneVoice ? anchor : focus;
  const [start, end] = isBefore(other, focus) ? [other, focus] : [focus, other];
  return {
    trackIndex: focus.trackIndex,
    voiceIndex: focus.voiceIndex,
    startBarIndex: start.barIndex,
    startBeatIndex: start.beatIndex,
    endBarIndex: end.barIndex,
    endBeatIndex: end.beatIndex,
  };
}

/**
 * Whether the position lies in the selected range; never in a collapsed selection. Bars between its ends lie in it with
 * all their voices.
 */
export function selectionContainsPosition(selection: Selection, position: CursorPosition): boolean {
  if (isCollapsed(selection)) return false;
  const range = normalizeRange(selection);
  const isBetween = range.startBarIndex < position.barIndex && position.barIndex < range.endBarIndex;
  return (
    position.trackIndex === range.trackIndex &&
    (position.voiceIndex === range.voiceIndex || isBetween) &&
    isBefore({ barIndex: range.startBarIndex, beatIndex: range.startBeatIndex }, position) &&
    isBefore(position, { barIndex: range.endBarIndex, beatIndex: range.endBeatIndex })
  );
}

/**
 * Where a selection ends that is drawn from the anchor to a place: it keeps its voice, and passes over bars that lack it. In the
 * first voice, a bar without beats is part of it.
 */
export function endOfSelection(
  song: SongModel,
  anchor: CursorPosition,
  place: CursorPosition,
): CursorPosition {
  const { voiceIndex } = anchor;
  if (place.voiceIndex === voiceIndex && getBeat(song, place)) return place;
  const start = { ...toMainBeat(place), voiceIndex, beatIndex: 0 };
  if (voiceIndex === 0 && !getBeat(song, start)) return start;
  const isAfter = isBefore(anchor, start);
  return (isAfter ? prevBeat(song, start) : nextBeat(song, start)) ?? anchor;
}

/** The selection with the whole of the bars that it begins and ends in, where these are drawn as one rest. */
export function withWholeRests(song: SongModel, { anchor, focus }: Selection): Selection {
  const isForwards = isBefore(anchor, focus);
  const reach = (place: CursorPosition, isStart: boolean) => {
    const last = { ...toMainBeat(place), beatIndex: (voiceAt(song, place)?.beats.length ?? 0) - 1 };
    const first = toShownBeat(song, last);
    if (first === last) return place;
    return isStart ? first : last;
  };
  return { anchor: reach(anchor, isForwards), focus: reach(focus, !isForwards) };
}

/** The addresses of all beats that exist in the selected range, in order. */
export function beatsInRange(song: SongModel, selection: Selection): readonly BeatAddress[] {
  const range = normalizeRange(selection);
  const { trackIndex, voiceIndex } = range;
  const addresses: BeatAddress[] = [];
  for (let barIndex = range.startBarIndex; barIndex <= range.endBarIndex; barIndex += 1) {
    const last = (voiceAt(song, { trackIndex, barIndex, voiceIndex })?.beats.length ?? 0) - 1;
    const end = barIndex === range.endBarIndex ? Math.min(range.endBeatIndex, last) : last;
    const start = barIndex === range.startBarIndex ? range.startBeatIndex : 0;
    for (let beatIndex = start; beatIndex <= end; beatIndex += 1) {
      addresses.push({ trackIndex, barIndex, voiceIndex, beatIndex });
    }
  }
  return addresses;
}

/**
 * The selection moved to the nearest places that the song has. From where its voice has no beat, a range begins with the next
 * one towards the focus; but in the first voice, a bar without beats is part of it.
 */
export function clampSelection(song: SongModel, selection: Selection): Selection {
  const anchor = clampPosition(song, selection.anchor);
  const focus = clampPosition(song, selection.focus);
  const isEmptyBar = anchor.voiceIndex === 0 && anchor.beatIndex === 0;
  if (isEmptyBar || getBeat(song, anchor) || !getBeat(song, focus)) return { anchor, focus };
  const next = (isBefore(anchor, focus) ? nextBeat : prevBeat)(song, toMainBeat(anchor));
  return { anchor: next ?? focus, focus };
}

/**
 * Where the cursor stands that comes from another beat: on a string that is played there, if no tablature shows on which one it
 * is. Keys and panels then mean a note that one sees.
 */
export function onPlayedString(song: SongModel, selection: Selection, from?: Selection | null): Selection {
  const { focus } = selection;
  const { string } = focus;
  const isThere = from && isCollapsed(from) && isSameValue({ ...from.focus, string }, focus);
  const isSeen = song.tracks[focus.trackIndex]?.showTablature !== false;
  if (isSeen || isThere || !isCollapsed(selection)) return selection;
  const grace = getGrace(song, focus);
  const notes = grace ? graceStepNotes(grace, graceIndexOf(focus)) : (getBeat(song, focus)?.notes ?? []);
  const isPlayed = notes.length === 0 || notes.some((note) => note.string === string);
  return isPlayed ? selection : collapseTo({ ...focus, string: notes[0]!.string ?? string });
}

/** Where the cursor stands in a song just opened. */
export function initialSelection(song: SongModel): Selection {
  const start = { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0, string: 1 };
  return onPlayedString(song, collapseTo(clampPosition(song, start)));
}
