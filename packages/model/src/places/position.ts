import { clamp } from "../clamp.ts";
import { graceIndexOf, graceStepCount } from "../edit/grace-steps.ts";
import type { VoiceAddress } from "../edit/update.ts";
import type { VoiceModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { GraceModel } from "../records/grace.ts";
import type { SongModel } from "../records/song.ts";
import { isPlayableString, isStringsTrack } from "../tracks/track-kind.ts";

/** Where a beat stands in the song. */
export interface BeatAddress {
  readonly trackIndex: number;
  readonly barIndex: number;
  readonly voiceIndex: number;
  readonly beatIndex: number;
}

/** A place for the cursor: a beat, or one step of its grace notes, and a string. */
export interface CursorPosition extends BeatAddress {
  /** 1 is the highest-sounding string. 0, no string, occurs only off string tracks. */
  readonly string: number;
  readonly isGrace?: true;
  /** The grace step, with `isGrace`. Absent: 0. */
  readonly graceIndex?: number;
}

/** Undefined when any of the indexes does not exist. */
export const voiceAt = (song: SongModel, address: VoiceAddress): VoiceModel | undefined =>
  song.tracks[address.trackIndex]?.bars[address.barIndex]?.voices[address.voiceIndex];

/** The beat at the address, also when the cursor stands on its grace notes; undefined when there is none. */
export const getBeat = (song: SongModel, address: BeatAddress): BeatModel | undefined =>
  voiceAt(song, address)?.beats[address.beatIndex];

/** The grace notes that the cursor stands on, if it does. */
export const getGrace = (song: SongModel, position: CursorPosition): GraceModel | undefined =>
  position.isGrace ? getBeat(song, position)?.grace : undefined;

export const sameAddress = (a: BeatAddress, b: BeatAddress): boolean =>
  a.trackIndex === b.trackIndex &&
  a.barIndex === b.barIndex &&
  a.voiceIndex === b.voiceIndex &&
  a.beatIndex === b.beatIndex;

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

/** The beat itself instead of its grace notes. */
export function toMainBeat(position: CursorPosition): CursorPosition {
  if (!position.isGrace && position.graceIndex === undefined) return position;
  const { isGrace: _isGrace, graceIndex: _graceIndex, ...main } = position;
  return main;
}

/** The index within a list of that length; 0 for an empty one. */
export const clampIndex = (index: number, count: number): number => clamp(index, 0, Math.max(0, count - 1));

/** The nearest position that the song has. */
export function clampPosition(song: SongModel, position: CursorPosition): CursorPosition {
  const trackIndex = clampIndex(position.trackIndex, song.tracks.length);
  const track = song.tracks[trackIndex];
  const barIndex = clampIndex(position.barIndex, track?.bars.length ?? 0);
  const voiceIndex = clampIndex(position.voiceIndex, track?.bars[barIndex]?.voices.length ?? 0);
  const beats = voiceAt(song, { trackIndex, barIndex, voiceIndex })?.beats;
  const beatIndex = clampIndex(position.beatIndex, beats?.length ?? 0);
  const isOffStrings = position.string === 0 && track !== undefined && !isStringsTrack(track);
  const string = isOffStrings ? 0 : clampIndex(position.string - 1, track?.tuning?.length ?? 0) + 1;
  const main = { trackIndex, barIndex, voiceIndex, beatIndex, string };

  const grace = position.isGrace ? beats?.[beatIndex]?.grace : undefined;
  if (!grace) return main;
  const graceIndex = clampIndex(graceIndexOf(position), graceStepCount(grace));
  return graceIndex > 0 ? { ...main, isGrace: true, graceIndex } : { ...main, isGrace: true };
}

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
