import type { SongModel, TimeSignature } from "@quavrelle/model";
import type { NotatedBar } from "../notated/notated-bar.ts";
import { notatedTrack } from "../notated/notated-track.ts";
import { type BarInstance, expandedBarInstances } from "../order/bar-instances.ts";
import { simileSourceBarIndex } from "../order/simile.ts";
import { type BarGeometry, songBarGeometry } from "../time/bar-geometry.ts";
import { barTempos, notatedTempoAt, type TempoPoint } from "../time/tempo.ts";
import { type PlayedTrack, playTrack } from "./played-track.ts";

/** A song as it is played, in ticks: repeats and jumps written out, every technique as notes and bends. */
export interface SongPerformance {
  readonly geometry: BarGeometry;
  readonly instances: readonly BarInstance[];
  readonly tempos: readonly TempoPoint[];
  readonly meters: readonly Meter[];
  /** How far the first sound lies before tick 0. */
  readonly tickShift: number;
  /** One for each track of the song. */
  readonly tracks: readonly PlayedTrack[];
}

export interface Meter extends TimeSignature {
  readonly tick: number;
}

/** More is no music: a small file of nested repeats could otherwise fill the memory. */
const MAX_EVENTS = 2_000_000;

/** Throws when the song would not end within reason, or when a track has more or fewer bars than the song. */
export function songPerformance(song: SongModel): SongPerformance {
  const geometry = songBarGeometry(song);
  const instances = expandedBarInstances(song, geometry);
  const tempoAt = notatedTempoAt(song, geometry);
  const notated = song.tracks.map((track, trackIndex) => {
    const bars = notatedTrack(song, trackIndex, geometry, tempoAt);
    return track.bars.map((_, barIndex) => {
      const source = simileSourceBarIndex(track, barIndex);
      return { bar: bars[source]!, startTick: geometry.startTicks[source]! };
    });
  });
  refuseEndless(song, geometry, instances, (barIndex) => notated.map((bars) => bars[barIndex]!.bar));

  const tracks = notated.map((bars) =>
    playTrack(
      instances.map(({ barIndex, startTick }) => {
        const { bar, startTick: writtenAt } = bars[barIndex]!;
        return { bar, startTick, shift: startTick - writtenAt };
      }),
    ),
  );
  const starts = tracks.map(({ notes }) => notes.reduce((first, { start }) => Math.min(first, start), 0));
  return {
    geometry,
    instances,
    tempos: playedTempos(song, geometry, instances),
    meters: playedMeters(geometry, instances),
    tickShift: 0 - Math.floor(Math.min(0, ...starts)),
    tracks,
  };
}

/** Every return to the first bar takes up the song's own tempo. */
const playedTempos = (
  song: SongModel,
  geometry: BarGeometry,
  instances: readonly BarInstance[],
): readonly TempoPoint[] =>
  instances.flatMap(({ barIndex, startTick }) => {
    const changes = barTempos(song, geometry, barIndex, startTick);
    return barIndex === 0 ? [{ tick: startTick, bpm: song.tempoBpm }, ...changes] : changes;
  });

/** The time signatures, where they differ from that of the bar played before. */
const playedMeters = ({ timeSignatures }: BarGeometry, instances: readonly BarInstance[]): readonly Meter[] =>
  instances.flatMap(({ barIndex, startTick }, index) => {
    const { numerator, denominator } = timeSignatures[barIndex]!;
    const before = timeSignatures[instances[index - 1]?.barIndex ?? -1];
    const isSame = before?.numerator === numerator && before.denominator === denominator;
    return isSame ? [] : [{ tick: startTick, numerator, denominator }];
  });

function refuseEndless(
  { tracks }: SongModel,
  { timeSignatures }: BarGeometry,
  instances: readonly BarInstance[],
  barsAt: (barIndex: number) => readonly NotatedBar[],
): void {
  const sizes = timeSignatures.map(({ numerator }, barIndex) => {
    const voices = tracks.flatMap(({ bars }) => bars[barIndex]!.voices);
    const sounds = barsAt(barIndex).map(({ notes, curves }) =>
      curves.reduce((sum, { points }) => sum + points.length, notes.length),
    );
    return [...voices.map(({ beats }) => beats.length), ...sounds].reduce((a, b) => a + b, numerator);
  });
  const size = instances.reduce((sum, { barIndex }) => sum + sizes[barIndex]!, 0);
  if (size > MAX_EVENTS) {
    throw new Error(`The song is too long to be played: it has more than ${MAX_EVENTS} notes and beats.`);
  }
}
