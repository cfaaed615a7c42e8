import {
  type BarModel,
  type BeatAddress,
  remember,
  type SongModel,
  type TrackModel,
  updateBeat,
  withField,
} from "@quavrelle/model";
import { createBeatTimes, playedTime, UnplayableSongError } from "@quavrelle/sequence";
import type { Edited } from "../track-change.ts";

/**
 * Boxes at beats tell the time that has passed there. Where an edit makes the music before them longer or shorter they go
 * with it. The very same song when none stands elsewhere in time.
 */
export function keepTimers(before: SongModel, { model }: Edited): SongModel {
  const boxes = boxesOf(model);
  const [was, now] = boxes.length > 0 ? [timesOf(before), timesOf(model)] : [];
  if (!was || !now) return model;
  /** How far each stored time was from ours: whoever wrote the file may have counted otherwise. */
  const distances = new Map(boxesOf(before).map(({ timer, address }) => [timer, timer - was(address)]));
  return boxes.reduce((song, { timer, address }) => {
    const time = Math.max(0, Math.round(now(address) + (distances.get(timer) ?? 0)));
    return updateBeat(song, address, (beat) => withField(beat, "timer", time));
  }, model);
}

interface Box {
  readonly address: BeatAddress;
  /** In milliseconds. */
  readonly timer: number;
}

const boxesOf = ({ tracks }: SongModel): readonly Box[] =>
  tracks.flatMap((track, trackIndex) =>
    boxesOfTrack(track).map(({ timer, ...place }) => ({ timer, address: { trackIndex, ...place } })),
  );

const boxesOfTrack = remember(({ bars }: TrackModel) =>
  bars.flatMap((bar, barIndex) => boxesOfBar(bar).map((box) => ({ barIndex, ...box }))),
);

const boxesOfBar = remember(({ voices }: BarModel) =>
  voices.flatMap(({ beats }, voiceIndex) =>
    beats.flatMap(({ showTimer, timer }, beatIndex) =>
      showTimer && timer !== undefined ? [{ timer, voiceIndex, beatIndex }] : [],
    ),
  ),
);

/** Says when a beat is played first, in milliseconds. Null for a song that can't be played to its end. */
function timesOf(song: SongModel): ((address: BeatAddress) => number) | null {
  try {
    const times = createBeatTimes(song, playedTime(song));
    return (address) => 1000 * (times(address)?.start ?? 0);
  } catch (error) {
    if (!(error instanceof UnplayableSongError)) console.error("[song] timing the beats failed:", error);
    return null;
  }
}
