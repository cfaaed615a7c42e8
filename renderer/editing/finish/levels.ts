import {
  type BeatAddress,
  type BeatModel,
  dynamicsAt,
  isLedAlike,
  leadingVoice,
  mapList,
  type SongModel,
} from "@quavrelle/model";
import { type Edited, trackChange } from "./track-change.ts";

/**
 * Names the level of beats that went with another voice and would now go with a new one, or with none, so that they stay
 * as loud as they were. Where the voice that leads them got other dynamics they go along. The very same song when all are
 * led as before.
 */
export function keepLevels(before: SongModel, edited: Edited): SongModel {
  const { model, change = {} } = edited;
  if (change.tracks) return model;
  return mapList(model, "tracks", (track, trackIndex) => {
    if (isLedAlike(before, model, trackIndex)) return track;
    const oldPlaceOf = trackChange(before, edited, trackIndex)?.oldPlaceOf;
    const kept = (beat: BeatModel, address: BeatAddress): BeatModel => {
      if (beat.isRest || beat.dynamics) return beat;
      const oldPlace = oldPlaceOf ? oldPlaceOf(beat, address) : address;
      const old = oldPlace && { trackIndex, ...oldPlace };
      if (!old || isSameVoice(leadingVoice(before, old), leadingVoice(model, address))) return beat;
      const level = dynamicsAt(before, old);
      return dynamicsAt(model, address) === level ? beat : { ...beat, dynamics: level };
    };
    return mapList(track, "bars", (bar, barIndex) =>
      mapList(bar, "voices", (voice, voiceIndex) =>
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
