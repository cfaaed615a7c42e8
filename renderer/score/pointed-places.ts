import {
  beatStarts,
  type CursorPosition,
  clampIndex,
  editableHitString,
  endOfSelection,
  getBeat,
  isBefore,
  isCollapsed,
  isSilent,
  lacksBeat,
  leadingCount,
  MAX_VOICES,
  type Selection,
  type SongModel,
  toMainBeat,
  toShownBeat,
  voiceAt,
  withField,
  withWholeRests,
} from "@quavrelle/model";
import type { TabView } from "@quavrelle/view";
import { atSameTime } from "../editing/index.ts";

/*
 * What is meant by a point of the score.
 */

/** A point, and the song and cursor for which it means something. */
interface Pointed {
  readonly song: SongModel;
  readonly focus: CursorPosition;
  readonly view: Pick<TabView, "hitTest" | "signAt" | "distanceToCursor" | "barsDrawnWith">;
  readonly clientX: number;
  readonly clientY: number;
}

/**
 * Where a click leads: to the note or rest there, in whatever voice. Beside them it leads to the beat there, whichever voice
 * has it, in the cursor's own voice; in another track, and where the track is silent, in the first one.
 */
export function placeOfClick(pointed: Pointed): CursorPosition | null {
  const { song, focus, view, clientX, clientY } = pointed;
  const first = hitIn(pointed, 0);
  if (!first) return null;
  const { trackIndex, barIndex } = first;
  const isSilentThere = song.tracks[trackIndex]!.bars[barIndex]!.voices.every(isSilent);
  const voiceIndex = trackIndex === focus.trackIndex && !isSilentThere ? focus.voiceIndex : first.voiceIndex;
  const sign = view.signAt(clientX, clientY, { preferredString: focus.string, preferredVoice: voiceIndex });
  if (sign) return editableHitString(song, sign, focus);
  return isSilentThere ? toShownBeat(song, first) : placeInVoice(pointed, voiceIndex);
}

/** The place in a voice, which may have no beat there, at the beat that begins last before the point in any voice. */
function placeInVoice(pointed: Pointed, voiceIndex: number): CursorPosition | null {
  const { song } = pointed;
  const hits = Array.from({ length: MAX_VOICES }, (_, voice) => hitIn(pointed, voice)).flatMap(
    (hit) => hit ?? [],
  );
  const own = hits.find((hit) => hit.voiceIndex === voiceIndex);
  if (own?.isGrace) return own;
  // At the grace notes of a beat, the one before it still sounds.
  const beats = hits.map((hit) =>
    hit.isGrace ? { ...toMainBeat(hit), beatIndex: Math.max(0, hit.beatIndex - 1) } : hit,
  );
  const startOf = (beat: CursorPosition) =>
    beatStarts(voiceAt(song, beat) ?? { beats: [] })[beat.beatIndex] ?? 0;
  const last = beats.reduce((latest, beat) => (startOf(beat) > startOf(latest) ? beat : latest));
  return orBehind(pointed, atSameTime(song, last, { ...last, voiceIndex }));
}

/**
 * The place itself, or that behind the last beat of a bar that lacks time, if the cursor would stand nearer to the point there
 * than on any beat before, of whatever voice.
 */
function orBehind({ song, view, clientX }: Pointed, place: CursorPosition): CursorPosition {
  const behind = { ...toMainBeat(place), beatIndex: place.beatIndex + 1 };
  if (!getBeat(song, place) || getBeat(song, behind) || !lacksBeat(song, place)) return place;
  const distanceOf = (at: CursorPosition) => view.distanceToCursor(song, at, clientX);
  const { voices } = song.tracks[place.trackIndex]!.bars[place.barIndex]!;
  const end = beatStarts(voices[place.voiceIndex]!).at(-1)!;
  const before = voices.flatMap((voice, voiceIndex) => {
    const count = leadingCount(beatStarts(voice).slice(0, -1), (start) => start < end);
    return Array.from({ length: count }, (_, beatIndex) => ({ ...behind, voiceIndex, beatIndex }));
  });
  return distanceOf(behind) < Math.min(...before.map(distanceOf)) ? behind : place;
}

/** The nearest beat, on a string that can be played. Where the preferred voice has none in the bar, that of another voice. */
function hitIn(
  { song, focus, view, clientX, clientY }: Pointed,
  preferredVoice: number,
  onlyTrack?: number,
): CursorPosition | null {
  const hit = view.hitTest(clientX, clientY, { preferredString: focus.string, preferredVoice, onlyTrack });
  return hit && editableHitString(song, hit, focus);
}

/** The beat that a click selects: as `placeOfClick`, but where the cursor's voice has none in the bar, the first voice's there. */
export function beatOfClick(pointed: Pointed): CursorPosition | null {
  const place = placeOfClick(pointed);
  if (!place || getBeat(pointed.song, place)) return place && withField(place, "offset", null);
  return hitIn(pointed, place.voiceIndex);
}

/** The beat at which a selection begins that leads away from the cursor: where its voice has none, in the first one that has. */
export function beatAtCursor(song: SongModel, cursor: CursorPosition): CursorPosition {
  const countIn = (voiceIndex: number) => voiceAt(song, { ...cursor, voiceIndex })?.beats.length ?? 0;
  const voices = [cursor.voiceIndex, ...Array(MAX_VOICES).keys()];
  const voiceIndex = voices.find(countIn) ?? cursor.voiceIndex;
  const there =
    voiceIndex === cursor.voiceIndex ? cursor : atSameTime(song, cursor, { ...cursor, voiceIndex });
  return withField({ ...there, beatIndex: clampIndex(there.beatIndex, countIn(voiceIndex)) }, "offset", null);
}

/**
 * From a beat to the one that is nearest to the point: the selection stays in its track and voice. What is drawn as one rest, of
 * one bar or several, is selected whole.
 */
export function selectionTo(pointed: Pointed, from: CursorPosition): Selection | null {
  const { song, view } = pointed;
  const anchor = toShownBeat(song, from);
  const end = hitIn(pointed, anchor.voiceIndex, anchor.trackIndex);
  if (!end) return null;
  const focus = toShownBeat(song, endOfSelection(song, anchor, end));
  if (isCollapsed({ anchor, focus })) return { anchor, focus };
  const isForwards = isBefore(anchor, focus);
  const reach = (place: CursorPosition, other: CursorPosition, isStart: boolean) => {
    const { first, last } = view.barsDrawnWith(place.barIndex);
    const barIndex = isStart ? first : last;
    const isThere = barIndex === place.barIndex;
    return isThere ? place : endOfSelection(song, other, { ...toMainBeat(place), barIndex, beatIndex: 0 });
  };
  return withWholeRests(song, {
    anchor: reach(anchor, focus, isForwards),
    focus: reach(focus, anchor, !isForwards),
  });
}
