import {
  type BeatAddress,
  compact,
  groupHeadIndex,
  type SongModel,
  type SoundChange,
  TICKS_PER_WHOLE,
  type TimeSignature,
  type TrackModel,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import type {
  BeatGridEntry,
  SequenceDocument,
  SequenceEvent,
  SequenceMarker,
  SequenceTrack,
} from "./sequence-document.ts";
import {
  type BarInstance,
  type PlayedTime,
  type SongPerformance,
  songPerformance,
} from "./song-performance.ts";
import {
  beatTicks,
  createTickToSeconds,
  graceGroupTicksOf,
  playedPlaces,
  roundSeconds,
  TUPLET_GAP,
} from "./time.ts";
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

/**
 * The order within one moment: voices end before others start, and those are there before they are bent. But the whammy
 * bar has moved before them, and is let go behind its last movement.
 */
function eventRank(event: SequenceEvent): number {
  if (event.kind !== "bend" || event.voiceId !== undefined) return RANKS[event.kind];
  return { none: 1.25, release: 1.5, redeclare: 1.75 }[event.supply ?? "none"];
}

/** A change of a track's sound, one of the times that it is played. */
interface PlayedSoundChange extends Omit<SoundChange, "position"> {
  readonly tick: number;
}

/**
 * The changes of one track's sound: all staves of an instrument go with its first. Each bar begins with the sound that holds
 * there as written, so a jump may change it, too. At the very start the track's own sound counts, which the user may have
 * changed since.
 */
export function playedSoundChanges(
  song: SongModel,
  trackIndex: number,
  { instances, geometry }: SongPerformance,
): readonly PlayedSoundChange[] {
  const { bars, midiProgram, midiBank } = song.tracks[groupHeadIndex(song, trackIndex)]!;
  const own = compact<SoundChange>({ position: 0, midiProgram, midiBank });
  let written = own;
  const changesOfBars = bars.map(({ soundChanges = [] }, barIndex) => {
    const held = { ...written, position: 0 };
    const changes = soundChanges.map((change) =>
      barIndex === 0 && change.position <= 0 ? compact<SoundChange>({ ...own, label: change.label }) : change,
    );
    written = changes.at(-1) ?? written;
    return { held, changes };
  });

  let sounding = own;
  return instances.flatMap(({ barIndex, startTick }) => {
    const { held, changes } = changesOfBars[barIndex]!;
    const isHeld = isSameSound(held, sounding) || (changes[0] && changes[0].position <= 0);
    const played = isHeld ? changes : [held, ...changes];
    sounding = played.at(-1) ?? sounding;
    return played.map(({ position, ...sound }) => ({
      tick: startTick + position * geometry.durationTicks[barIndex]!,
      ...sound,
    }));
  });
}

const isSameSound = (a: SoundChange, b: SoundChange): boolean =>
  a.midiProgram === b.midiProgram && a.midiBank === b.midiBank;

/** A place for the cursor at each beat that starts in a bar, and at the bar's head, each time that it is played. */
function markersOf(
  song: SongModel,
  { instances, geometry }: SongPerformance,
  secondsAt: (tick: number) => number,
): readonly SequenceMarker[] {
  const starts = geometry.startTicks.map((_, barIndex) => beatStartsOf(song, barIndex));
  const passes = starts.map(() => 0);
  return instances.flatMap(({ barIndex, startTick }) => {
    const length = geometry.durationTicks[barIndex]!;
    const repeatPass = passes[barIndex]!;
    passes[barIndex]! += 1;
    return starts[barIndex]!.filter(({ offset }) => offset < length || offset === 0).map(
      ({ offset, address, graceTicks }): SequenceMarker => {
        const at = secondsAt(startTick + offset);
        return {
          at,
          bar: barIndex,
          barOffset: offset === 0 ? 0 : offset / length,
          repeatPass,
          ...(address && { address }),
          ...(graceTicks > 0 && { leadIn: roundSeconds(at - secondsAt(startTick + offset - graceTicks)) }),
        };
      },
    );
  });
}

/** A place in a bar at which beats start. */
interface BeatStart {
  readonly offset: number;
  /** The beat of the first voice that does so; null at the head of a bar without one. */
  readonly address: BeatAddress | null;
  /** How long the grace notes before it are, in whichever voice. */
  readonly graceTicks: number;
}

/** Where beats start in a bar, ascending from its head. */
function beatStartsOf({ tracks }: SongModel, barIndex: number): readonly BeatStart[] {
  const starts = new Map<number, BeatStart>([[0, { offset: 0, address: null, graceTicks: 0 }]]);
  const voiceCount = Math.max(...tracks.map(({ bars }) => bars[barIndex]!.voices.length));
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    tracks.forEach(({ bars }, trackIndex) => {
      let offset = 0;
      bars[barIndex]!.voices[voiceIndex]?.beats.forEach((beat, beatIndex) => {
        const known = starts.get(offset);
        const graceTicks = beat.grace?.type === "beforeBeat" ? graceGroupTicksOf(beat.grace).total : 0;
        if (!known?.address || graceTicks > known.graceTicks)
          starts.set(offset, {
            offset,
            address: known?.address ?? { trackIndex, barIndex, voiceIndex, beatIndex },
            graceTicks: Math.max(graceTicks, known?.graceTicks ?? 0),
          });
        offset += beatTicks(beat);
      });
    });
  }
  return [...starts.values()].sort((a, b) => a.offset - b.offset);
}

/** The metronome's beats in every bar played. Those of a pickup are the last ones of a whole bar. */
const beatGridOf = (
  { instances, geometry }: SongPerformance,
  secondsAt: (tick: number) => number,
): readonly BeatGridEntry[] =>
  instances.flatMap(({ barIndex, startTick }) => {
    const timeSignature = geometry.timeSignatures[barIndex]!;
    const unit = beatUnitTicks(timeSignature);
    const missing = geometry.missingTicks[barIndex]!;
    const first = Math.ceil((missing - TUPLET_GAP) / unit);
    const count = Math.ceil((missing + geometry.durationTicks[barIndex]!) / unit);
    return Array.from({ length: count - first }, (_, index) => ({
      at: secondsAt(startTick + Math.max(0, (first + index) * unit - missing)),
      bar: barIndex,
      isDownbeat: first + index === 0,
    }));
  });

/** The length of a metronome's beat: compound meters count dotted ones. */
export function beatUnitTicks({ numerator, denominator }: TimeSignature): number {
  const unit = TICKS_PER_WHOLE / denominator;
  return denominator >= 8 && numerator % 3 === 0 ? 3 * unit : unit;
}

/**
 * Says when a beat is played, in seconds: in one of the times that its bar is, by default the first. Null when it doesn't exist
 * or is never played. Behind its last beat a voice is silent up to the end of the bar.
 */
export function createBeatTimes(
  song: SongModel,
  { geometry, instances, tempos, tickShift = 0 }: PlayedTime & { readonly tickShift?: number },
): (
  address: BeatAddress & { readonly offset?: number },
  instance?: BarInstance,
) => { readonly start: number; readonly end: number } | null {
  const toSeconds = createTickToSeconds(tempos, tickShift);
  return (address, instance = instances.find(({ barIndex }) => barIndex === address.barIndex)) => {
    const { barIndex, beatIndex, offset = 0 } = address;
    const beats = voiceAt(song, address)?.beats ?? [];
    const { tripletFeel } = song.masterBars[barIndex] ?? {};
    const end = voiceTotalTicks({ beats });
    const place =
      beatIndex === beats.length
        ? { onsetTick: end, playTicks: Math.max(0, (geometry.durationTicks[barIndex] ?? 0) - end) }
        : playedPlaces(beats, tripletFeel, geometry.missingTicks[barIndex] ?? 0)[beatIndex];
    if (!instance || !place) return null;
    const start = instance.startTick + place.onsetTick;
    return {
      start: roundSeconds(toSeconds(start + offset)),
      end: roundSeconds(toSeconds(start + place.playTicks)),
    };
  };
}
