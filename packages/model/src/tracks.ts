import { updateTrack } from "./edit/update.ts";
import type { BarModel, SimileMark } from "./records/bar.ts";
import type { SongModel } from "./records/song.ts";
import type { TrackKind, TrackModel } from "./records/track.ts";
import { clampIndex, compact } from "./values.ts";

type Strung = Pick<TrackModel, "isPercussion" | "tuning">;

/** What kind of notes the track holds. */
export function trackKind(track: Strung): TrackKind {
  if (track.isPercussion) return "percussion";
  return track.tuning?.length ? "strings" : "pitched";
}

export const isStringsTrack = (track: Strung): boolean => trackKind(track) === "strings";

/** Whether the page tells the strings of a chord apart: slashes alone don't. */
export const showsStrings = (
  track: Strung & Pick<TrackModel, "showStandardNotation" | "showTablature">,
): boolean =>
  isStringsTrack(track) && (track.showStandardNotation !== false || track.showTablature !== false);

/** Whether the track has a string of that number, counted from 1, the highest. */
export const isPlayableString = (track: Strung, string: number): boolean =>
  isStringsTrack(track) && Number.isInteger(string) && string >= 1 && string <= (track.tuning?.length ?? 0);

/** A string track with a bass program, or with no open string above D3. */
export function isBassTrack(track: Strung & Pick<TrackModel, "midiProgram">): boolean {
  if (!isStringsTrack(track)) return false;
  return (track.midiProgram >= 32 && track.midiProgram <= 39) || Math.max(...(track.tuning ?? [])) <= 50;
}

/**
 * The simile mark that holds in a bar: played and drawn is what it repeats, not what the bar has itself. Half a double
 * sign, and one with too few bars before it, count as none.
 */
export function simileMarkAt(bars: readonly BarModel[], barIndex: number): SimileMark | undefined {
  const markOf = (index: number) => bars[index]?.simileMark;
  const mark = markOf(barIndex);
  switch (mark) {
    case "simple":
      return barIndex >= 1 ? mark : undefined;
    case "firstOfDouble":
      return barIndex >= 2 && markOf(barIndex + 1) === "secondOfDouble" ? mark : undefined;
    case "secondOfDouble":
      return barIndex >= 3 && markOf(barIndex - 1) === "firstOfDouble" ? mark : undefined;
    default:
      return undefined;
  }
}

/** The bar that a simile mark names, which may have one itself; undefined for a bar that plays its own notes. */
export function repeatedBarIndex(bars: readonly BarModel[], barIndex: number): number | undefined {
  const mark = simileMarkAt(bars, barIndex);
  return mark && barIndex - BARS_BACK[mark];
}

const BARS_BACK: Readonly<Record<SimileMark, number>> = { simple: 1, firstOfDouble: 2, secondOfDouble: 2 };

/** The bar whose notes a bar of a track plays: its own, or those that its simile mark leads to. */
export function simileSourceBarIndex(bars: readonly BarModel[], barIndex: number): number {
  const repeated = repeatedBarIndex(bars, barIndex);
  return repeated === undefined ? barIndex : simileSourceBarIndex(bars, repeated);
}

/*
 * A staff group is one instrument: a track and the tracks directly below it that have `staffOfPrevious`.
 * Its members agree in name, sound, mixer values, visibility, system layout and pedalboard.
 */

/** All groups as lists of track indexes, top to bottom. */
export function staffGroups(song: SongModel): readonly (readonly number[])[] {
  const groups: number[][] = [];
  song.tracks.forEach((track, index) => {
    const last = groups.at(-1);
    if (track.staffOfPrevious && last) last.push(index);
    else groups.push([index]);
  });
  return groups;
}

/** The first track of the group; an index outside the song counts as the nearest track. */
export function groupHeadIndex(song: SongModel, trackIndex: number): number {
  let head = clampIndex(trackIndex, song.tracks.length);
  while (head > 0 && song.tracks[head]?.staffOfPrevious) head -= 1;
  return head;
}

/** The whole group of a track, head first. */
export function groupMemberIndexes(song: SongModel, trackIndex: number): readonly number[] {
  const members = [groupHeadIndex(song, trackIndex)];
  for (let next = members[0]! + 1; song.tracks[next]?.staffOfPrevious; next += 1) members.push(next);
  return members;
}

/** `updateTrack` for every member of the track's group. */
export const updateTrackGroup = (
  song: SongModel,
  trackIndex: number,
  update: (track: TrackModel) => TrackModel,
): SongModel =>
  groupMemberIndexes(song, trackIndex).reduce((result, index) => updateTrack(result, index, update), song);

/**
 * The song with tracks added, removed or moved. What names a track by its index follows that track, which
 * is recognised by its record: keep the records of the tracks that stay, and change them before or after.
 */
export function withTracks(song: SongModel, tracks: readonly TrackModel[]): SongModel {
  const indexes = new Map(tracks.map((track, index) => [track, index]));
  const followed = song.perTrackMultiBarRest
    ?.flatMap((oldIndex) => {
      const track = song.tracks[oldIndex];
      const index = track && indexes.get(track);
      return index === undefined ? [] : [index];
    })
    .sort((a, b) => a - b);
  return compact<SongModel>({
    ...song,
    tracks,
    perTrackMultiBarRest: followed?.length ? followed : undefined,
  });
}

/** Whether a text is a colour that a track may have: "#" and six hex digits. */
export const isTrackColor = (value: unknown): value is string =>
  typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);

/** The track's own colour, or undefined when it has none or a file gave it something that is no colour. */
export const trackColorOf = (track: Pick<TrackModel, "color">): string | undefined =>
  isTrackColor(track.color) ? track.color : undefined;

/** What a track without a short name is called where there is little room. */
export const derivedShortName = (name: string): string => name.slice(0, 10);
