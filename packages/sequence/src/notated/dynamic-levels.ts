import {
  type BeatAddress,
  type BeatModel,
  beatStarts,
  DYNAMICS,
  dynamicsAt,
  leadingCount,
  leadingVoice,
  type SongModel,
  simileMarkAt,
  voiceAt,
} from "@quavrelle/model";
import type { BarGeometry } from "../time.ts";

/**
 * How loud a beat is played, as a place in `DYNAMICS`. Along a hairpin it lies between two of them, and a long note may
 * be struck again some ticks later.
 */
export type LevelOf = (address: BeatAddress, later?: number) => number;

/** A voice without a level of its own swells with the one that leads it. */
export function dynamicLevels(song: SongModel, geometry: BarGeometry): LevelOf {
  const swells = song.tracks.map(({ bars }, trackIndex) => {
    const voiceCount = bars.reduce((count, { voices }) => Math.max(count, voices.length), 0);
    return Array.from({ length: voiceCount }, (_, voiceIndex) =>
      swellsOfVoice(song, geometry, trackIndex, voiceIndex),
    );
  });
  return (address, later = 0) => {
    const written = writtenLevel(song, address);
    const leader = leadingVoice(song, address);
    const own = swells[address.trackIndex]![address.voiceIndex]!;
    const led = swells[leader.trackIndex]![leader.voiceIndex]!;
    if (own.length === 0 && led.length === 0) return written;
    const tick = tickOf(song, geometry, address);
    const swell = swellDuring(own, tick, tick + later) ?? swellDuring(led, tick, tick + later);
    // Dynamics of its own inside the hairpin hold.
    if (swell?.written !== written) return written;
    const share = Math.min(1, (tick + later - swell.start) / (swell.end - swell.start));
    return swell.from + (swell.to - swell.from) * share;
  };
}

/** A hairpin: ticks of the song as it is written, and the levels at its ends. */
interface Swell {
  readonly start: number;
  readonly end: number;
  /** The level written where it starts. */
  readonly written: number;
  readonly from: number;
  readonly to: number;
  /** The next beat behind it that is no rest. */
  readonly next: LineBeat | undefined;
}

/** The last hairpin that a note meets from its start to a later tick. */
function swellDuring(swells: readonly Swell[], from: number, to: number): Swell | undefined {
  const last = swells[leadingCount(swells, ({ start }) => start <= to) - 1];
  return last && from < last.end ? last : undefined;
}

interface LineBeat {
  readonly beat: BeatModel;
  readonly address: BeatAddress;
}

/**
 * The hairpins of a voice. Each leads to the level behind it, or a little way when that lies in the other direction. One
 * that follows another begins where that ended.
 */
function swellsOfVoice(
  song: SongModel,
  geometry: BarGeometry,
  trackIndex: number,
  voiceIndex: number,
): readonly Swell[] {
  const swells: Swell[] = [];
  const line = beatsOfVoice(song, trackIndex, voiceIndex);
  for (let first = 0, end: number; first < line.length; first = end) {
    const { crescendo } = line[first]!.beat;
    end = first + 1;
    if (!crescendo) continue;
    while (line[end]?.beat.crescendo === crescendo) end += 1;
    const start = soundFrom(line, first);
    const next = soundFrom(line, end);
    if (!start || start === next) continue;
    const written = writtenLevel(song, start.address);
    const before = swells.at(-1);
    const from = before?.next === start && before.written === written ? before.to : written;
    const direction = crescendo === "crescendo" ? 1 : -1;
    const goal = next ? writtenLevel(song, next.address) : from;
    swells.push({
      start: tickOf(song, geometry, line[first]!.address),
      end: tickOf(song, geometry, afterwards(line[end - 1]!.address)),
      written,
      from,
      to: (goal - from) * direction > 0 ? goal : from + direction,
      next,
    });
  }
  return swells;
}

/** The first beat from an index on that is no rest. */
function soundFrom(line: readonly LineBeat[], index: number): LineBeat | undefined {
  let sound = index;
  while (line[sound]?.beat.isRest) sound += 1;
  return line[sound];
}

/** All beats that a voice plays from its own bars. */
function beatsOfVoice({ tracks }: SongModel, trackIndex: number, voiceIndex: number): readonly LineBeat[] {
  const { bars } = tracks[trackIndex]!;
  const hasHairpin = bars.some(({ voices }) => voices[voiceIndex]?.beats.some(({ crescendo }) => crescendo));
  if (!hasHairpin) return [];
  return bars.flatMap(({ voices }, barIndex) => {
    const beats = simileMarkAt(bars, barIndex) ? [] : (voices[voiceIndex]?.beats ?? []);
    return beats.map((beat, beatIndex) => ({
      beat,
      address: { trackIndex, barIndex, voiceIndex, beatIndex },
    }));
  });
}

const afterwards = (address: BeatAddress): BeatAddress => ({ ...address, beatIndex: address.beatIndex + 1 });

const writtenLevel = (song: SongModel, address: BeatAddress): number =>
  DYNAMICS.indexOf(dynamicsAt(song, address));

const tickOf = (song: SongModel, { startTicks }: BarGeometry, address: BeatAddress): number =>
  startTicks[address.barIndex]! + beatStarts(voiceAt(song, address)!)[address.beatIndex]!;
