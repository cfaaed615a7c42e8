import {
  type BarModel,
  type BeatModel,
  type CommandResult,
  editedBars,
  isSameVoice,
  LINK_REACH_BARS,
  mapList,
  type PlaceInTrack,
  type PlayedTrack,
  placeAfter,
  type SongModel,
} from "@quavrelle/model";

/*
 * What an edit did to the beats of a track, for whatever leads from one beat to another.
 */

/** An edited song, with what was moved in it. */
export type Edited = Pick<CommandResult, "model" | "change">;

export interface TrackChange {
  /** The track before the edit. */
  readonly before: PlayedTrack;
  /** The edited bars as they are now; none when they are equal. */
  readonly start: number;
  readonly end: number;
  readonly gone: Set<BeatModel>;
  readonly arrived: Set<BeatModel>;
  /** Where a beat stood before; undefined for those that arrived. */
  oldPlaceOf(beat: BeatModel, place: PlaceInTrack): PlaceInTrack | undefined;
  /** Where the beat stood that an edit changed into the one that arrived at the place; undefined when it put that there. */
  changedFrom(place: PlaceInTrack): PlaceInTrack | undefined;
  /** Whether the edit took out the beat that stood there, rather than change it. */
  isRemoved(oldPlace: PlaceInTrack): boolean;
}

/** Null for a track that is new or the very same. */
export function trackChange(
  before: SongModel,
  { model: after, change: moved = {} }: Edited,
  trackIndex: number,
): TrackChange | null {
  const track = after.tracks[trackIndex]!;
  const oldIndex = moved.tracks ? moved.tracks[trackIndex]! : trackIndex;
  const oldTrack = before.tracks[oldIndex];
  if (!oldTrack || oldTrack === track) return null;
  const [old, { bars }] = [oldTrack.bars, track];
  const edited = editedBars(before, after, moved, trackIndex);
  // Where bars only went, no bar is edited, but what leads over them is.
  const start = Math.min(edited[0]?.barIndex ?? bars.length, moved.bars?.at ?? bars.length);
  const end = Math.max(start, (edited.at(-1)?.barIndex ?? -1) + 1);

  const places = placesOf(old, start, Math.min(old.length, end + old.length - bars.length));
  const now = placesOf(bars, start, end);
  const beatIndexAfter = (place: PlaceInTrack) =>
    placeAfter(moved, { ...place, trackIndex: oldIndex }).beatIndex;
  return {
    before: { masterBars: before.masterBars, track: oldTrack },
    start,
    end,
    gone: new Set([...places.keys()].filter((beat) => !now.has(beat))),
    arrived: new Set([...now.keys()].filter((beat) => !places.has(beat))),
    oldPlaceOf: (beat, place) => {
      if (place.barIndex < start) return place;
      if (place.barIndex < end) return places.get(beat);
      return { ...place, barIndex: place.barIndex + old.length - bars.length };
    },
    changedFrom: (place) => {
      const beats = (!moved.bars && old[place.barIndex]?.voices[place.voiceIndex]?.beats) || [];
      const voice = { ...place, trackIndex: oldIndex };
      const here = { beats: moved.beats?.filter((splice) => isSameVoice(splice, voice)) ?? [] };
      const beatIndex = beats.findIndex(
        (_, index) => placeAfter(here, { ...voice, beatIndex: index }).beatIndex === place.beatIndex,
      );
      return beatIndex < 0 ? undefined : { ...place, beatIndex };
    },
    isRemoved: (place) => beatIndexAfter(place) < 0,
  };
}

function placesOf(
  bars: readonly BarModel[],
  start: number,
  end: number,
): ReadonlyMap<BeatModel, PlaceInTrack> {
  const places = new Map<BeatModel, PlaceInTrack>();
  for (let barIndex = start; barIndex < end; barIndex += 1) {
    for (const [voiceIndex, { beats }] of bars[barIndex]!.voices.entries()) {
      for (const [beatIndex, beat] of beats.entries()) places.set(beat, { barIndex, voiceIndex, beatIndex });
    }
  }
  return places;
}

/**
 * The edited song after `keep` has seen each beat of the bars that the edit changed, and of so many before them. The very
 * same song when it gives back what it got.
 */
export const keepBeats = (
  before: SongModel,
  edited: Edited,
  barsBefore: number,
  keep: (beat: BeatModel, place: PlaceInTrack, bars: readonly BarModel[], change: TrackChange) => BeatModel,
): SongModel =>
  mapList(edited.model, "tracks", (track, trackIndex) => {
    const { bars } = track;
    const change = trackChange(before, edited, trackIndex);
    if (!change) return track;
    return mapList(track, "bars", (bar, barIndex) =>
      barIndex < change.start - barsBefore || barIndex >= change.end
        ? bar
        : mapList(bar, "voices", (voice, voiceIndex) =>
            mapList(voice, "beats", (beat, beatIndex) =>
              keep(beat, { barIndex, voiceIndex, beatIndex }, bars, change),
            ),
          ),
    );
  });

export const beatAt = (
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
): BeatModel | undefined => bars[barIndex]?.voices[voiceIndex]?.beats[beatIndex];

/** The beats of the voice before the place, which may lie behind its end, the nearest first, as far as a tie can reach. */
export function* beatsBefore(
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
): Generator<PlacedBeat> {
  for (let bar = barIndex; bar >= Math.max(0, barIndex - LINK_REACH_BARS); bar -= 1) {
    const beats = bars[bar]?.voices[voiceIndex]?.beats ?? [];
    const last = (bar === barIndex ? Math.min(beatIndex, beats.length) : beats.length) - 1;
    for (let index = last; index >= 0; index -= 1) {
      yield { beat: beats[index]!, place: { barIndex: bar, voiceIndex, beatIndex: index } };
    }
  }
}

/** The beats of the voice behind the place, the nearest first, as far as a link can reach. */
export function* beatsBehind(
  bars: readonly BarModel[],
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
): Generator<PlacedBeat> {
  for (let bar = barIndex; bar <= barIndex + LINK_REACH_BARS; bar += 1) {
    const beats = bars[bar]?.voices[voiceIndex]?.beats ?? [];
    for (let index = bar === barIndex ? beatIndex + 1 : 0; index < beats.length; index += 1) {
      yield { beat: beats[index]!, place: { barIndex: bar, voiceIndex, beatIndex: index } };
    }
  }
}

/** The first beat that is meant; looks at none behind it. */
export function firstBeat(
  beats: Iterable<PlacedBeat>,
  isMeant: (beat: BeatModel) => boolean,
): PlacedBeat | undefined {
  for (const placed of beats) if (isMeant(placed.beat)) return placed;
  return undefined;
}

interface PlacedBeat {
  readonly beat: BeatModel;
  readonly place: PlaceInTrack;
}
