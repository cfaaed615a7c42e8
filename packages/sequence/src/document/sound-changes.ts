import type { SongModel, SoundChange, TrackModel } from "@quavrelle/model";
import type { SongPerformance } from "../performance/song-performance.ts";

/** A change of a track's sound, one of the times that it is played. */
interface PlayedSoundChange {
  readonly tick: number;
  readonly midiProgram: number;
  readonly midiBank?: number;
  readonly label?: string;
}

/** The changes of one track's sound. At the very start the track's own sound counts, which the user may have changed since. */
export function playedSoundChanges(
  song: SongModel,
  trackIndex: number,
  { instances, geometry }: SongPerformance,
): readonly PlayedSoundChange[] {
  const track = song.tracks[trackIndex]!;
  return instances.flatMap(({ barIndex, startTick }) =>
    (track.bars[barIndex]?.soundChanges ?? []).map((change) => ({
      tick: startTick + change.position * geometry.durationTicks[barIndex]!,
      ...programOf(track, barIndex, change),
      ...(change.label !== undefined && { label: change.label }),
    })),
  );
}

function programOf(track: TrackModel, barIndex: number, change: SoundChange) {
  const { midiProgram, midiBank } = barIndex === 0 && change.position <= 0 ? track : change;
  return { midiProgram, ...(midiBank !== undefined && { midiBank }) };
}
