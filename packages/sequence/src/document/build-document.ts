import type { SongModel, TrackModel } from "@quavrelle/model";
import { type SongPerformance, songPerformance } from "../performance/song-performance.ts";
import { roundSeconds } from "../time/rounding.ts";
import { createTickToSeconds } from "../time/tempo.ts";
import { beatGridOf, markersOf } from "./markers.ts";
import type { SequenceDocument, SequenceEvent, SequenceTrack } from "./sequence-document.ts";
import { playedSoundChanges } from "./sound-changes.ts";
import { drumEvents, voiceEvents, whammyEvents } from "./track-events.ts";

/** The song as it is played, in seconds. Throws what `songPerformance` throws. */
export function sequenceDocument(
  song: SongModel,
  performance: SongPerformance = songPerformance(song),
): SequenceDocument {
  const { tempos, tickShift, instances, geometry } = performance;
  const toSeconds = createTickToSeconds(tempos, tickShift);
  const secondsAt = (tick: number) => roundSeconds(toSeconds(tick));
  const last = instances.at(-1);
  return {
    tracks: song.tracks.map(trackOf),
    events: eventsOf(song, performance, secondsAt).sort((a, b) => a.at - b.at || eventRank(a) - eventRank(b)),
    duration: last ? secondsAt(last.startTick + geometry.durationTicks[last.barIndex]!) : 0,
    markers: markersOf(song, performance, secondsAt),
    beatGrid: beatGridOf(performance, secondsAt),
  };
}

const trackOf = (track: TrackModel, trackIndex: number): SequenceTrack => ({
  trackIndex,
  name: track.name,
  program: track.midiProgram,
  ...(track.midiBank !== undefined && { bank: track.midiBank }),
  ...(track.isPercussion && { isPercussion: true }),
});

function eventsOf(
  song: SongModel,
  performance: SongPerformance,
  secondsAt: (tick: number) => number,
): SequenceEvent[] {
  const barStarts = performance.instances.map(({ startTick }) => secondsAt(startTick));
  const tempos = performance.tempos.map(
    ({ tick, bpm }): SequenceEvent => ({ kind: "tempo", at: secondsAt(tick), bpm }),
  );
  let voiceCount = 0;
  return tempos.concat(
    ...performance.tracks.map((played, trackIndex) => {
      const firstVoice = voiceCount;
      voiceCount += played.notes.length;
      const changes = playedSoundChanges(song, trackIndex, performance).map(
        ({ tick, ...change }): SequenceEvent => ({
          kind: "soundChange",
          at: secondsAt(tick),
          trackIndex,
          ...change,
        }),
      );
      if (song.tracks[trackIndex]!.isPercussion)
        return changes.concat(drumEvents(played, trackIndex, secondsAt));
      return changes.concat(
        voiceEvents(played, trackIndex, secondsAt, ({ index }) => `v${firstVoice + index}`),
        whammyEvents(played, trackIndex, secondsAt, barStarts),
      );
    }),
  );
}

const RANKS: Readonly<Record<SequenceEvent["kind"], number>> = {
  tempo: 0,
  soundChange: 0,
  noteOff: 1,
  noteOn: 2,
  drumHit: 2,
  reexcite: 3,
  bend: 4,
};

/** The order within one moment: voices end before others start, and those are there before they are bent. */
function eventRank(event: SequenceEvent): number {
  if (event.kind !== "bend" || !event.supply) return RANKS[event.kind];
  return event.supply === "release" ? 1.5 : 1.75;
}
