import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  barsLedOtherwise,
  type Crescendo,
  dynamicsAt,
  leadingVoice,
  mapList,
  type PlaceInTrack,
  type SongModel,
  withField,
} from "@quavrelle/model";
import {
  beatsBefore,
  beatsBehind,
  type Edited,
  firstBeat,
  keepBeats,
  type TrackChange,
  trackChange,
} from "../track-change.ts";

/*
 * How loud the music is, an edit leaves as it was: hairpins stay whole, and voices at their level.
 */

/**
 * Lets a hairpin go on across the rests that an edit put into it, so that it stays one. The very same song when it put
 * none there.
 */
export const keepHairpins = (before: SongModel, edited: Edited): SongModel =>
  keepBeats(before, edited, 0, (beat, place, bars, change) =>
    isNewRest(beat, change) ? withField(beat, "crescendo", hairpinAround(bars, place, change)) : beat,
  );

const isNewRest = (beat: BeatModel, { arrived }: TrackChange): boolean =>
  beat.isRest === true && !beat.crescendo && arrived.has(beat);

/** The hairpin in which the beats on both sides of the rest were before. */
function hairpinAround(
  bars: readonly BarModel[],
  place: PlaceInTrack,
  change: TrackChange,
): Crescendo | undefined {
  const isOther = (beat: BeatModel) => !isNewRest(beat, change);
  const first = firstBeat(beatsBefore(bars, place), isOther);
  const last = firstBeat(beatsBehind(bars, place), isOther)?.beat;
  const oldFirst = first && change.oldPlaceOf(first.beat, first.place);
  const { crescendo } = first?.beat ?? {};
  if (!oldFirst || !crescendo || crescendo !== last?.crescendo) return undefined;
  for (const { beat } of beatsBehind(change.before.track.bars, oldFirst)) {
    if (beat.crescendo !== crescendo) return undefined;
    if (beat === last) return crescendo;
  }
  return undefined;
}

/**
 * Names the level of beats that went with another voice and would now go with a new one, or with none, so that they stay
 * as loud as they were. Where the voice that leads them got other dynamics they go along. The very same song when all are
 * led as before.
 */
export function keepLevels(before: SongModel, edited: Edited): SongModel {
  const { model, change = {} } = edited;
  if (change.tracks) return model;
  return mapList(model, "tracks", (track, trackIndex) => {
    const ledOtherwise = barsLedOtherwise(before, model, trackIndex);
    if (ledOtherwise === 0) return track;
    const { oldPlaceOf, end: editedEnd = 0 } = trackChange(before, edited, trackIndex) ?? {};
    const end = change.bars ? track.bars.length : Math.max(ledOtherwise, editedEnd);
    const kept = (beat: BeatModel, address: BeatAddress): BeatModel => {
      if (beat.isRest || beat.dynamics) return beat;
      const oldPlace = oldPlaceOf ? oldPlaceOf(beat, address) : address;
      const old = oldPlace && { trackIndex, ...oldPlace };
      if (!old || isSameVoice(leadingVoice(before, old), leadingVoice(model, address))) return beat;
      const level = dynamicsAt(before, old);
      return dynamicsAt(model, address) === level ? beat : { ...beat, dynamics: level };
    };
    return mapList(track, "bars", (bar, barIndex) =>
      barIndex >= end
        ? bar
        : mapList(bar, "voices", (voice, voiceIndex) =>
            mapList(voice, "beats", (beat, beatIndex) =>
              kept(beat, { trackIndex, barIndex, voiceIndex, beatIndex }),
            ),
          ),
    );
  });
}

type Voice = ReturnType<typeof leadingVoice>;

const isSameVoice = (a: Voice, b: Voice): boolean =>
  a.trackIndex === b.trackIndex && a.voiceIndex === b.voiceIndex;
