import {
  type BeatModel,
  barCapacityTicks,
  barLengthTicks,
  beatDurationTicks,
  type GraceModel,
  graceStepCount,
  leadingCount,
  resolveTimeSignatures,
  type SongModel,
  TICKS_PER_QUARTER,
  type TimeSignature,
  type TripletFeel,
} from "@quavrelle/model";

/** Where the bars lie when the song is played as it is written; one entry for each master bar. */
export interface BarGeometry {
  readonly startTicks: readonly number[];
  readonly durationTicks: readonly number[];
  /** What a pickup lacks of a whole bar: its beats are the last ones of it. */
  readonly missingTicks: readonly number[];
  readonly timeSignatures: readonly TimeSignature[];
}

/**
 * Bars last as long as their time signature, pickups and those in free time as long as their longest voice. Beats that
 * overfill any other bar reach into the next one. Throws when a track has more or fewer bars than the song.
 */
export function songBarGeometry(song: SongModel): BarGeometry {
  const { masterBars, tracks } = song;
  for (const { bars } of tracks) {
    if (bars.length === masterBars.length) continue;
    throw new Error(`A track has ${bars.length} bars, but the song has ${masterBars.length}.`);
  }
  const timeSignatures = resolveTimeSignatures(masterBars);
  const durationTicks = timeSignatures.map((timeSignature, barIndex) =>
    Math.round(barLengthTicks(song, barIndex, timeSignature)),
  );
  const missingTicks = timeSignatures.map((timeSignature, barIndex) =>
    masterBars[barIndex]?.isAnacrusis
      ? Math.max(0, timeSignatureTicks(timeSignature) - durationTicks[barIndex]!)
      : 0,
  );
  let next = 0;
  const startTicks = durationTicks.map((ticks) => {
    const start = next;
    next += ticks;
    return start;
  });
  return { startTicks, durationTicks, missingTicks, timeSignatures };
}

/** The bar in which a tick lies. */
export const barIndexAt = ({ startTicks }: Pick<BarGeometry, "startTicks">, tick: number): number =>
  Math.max(0, leadingCount(startTicks, (startTick) => startTick <= tick) - 1);

export const timeSignatureTicks = (timeSignature: TimeSignature): number =>
  Math.round(barCapacityTicks(timeSignature));

/** Beats of tuplets are rounded, so that a bar of them may end some ticks early. */
export const TUPLET_GAP = 10;

/** How long a beat is played: whole ticks, each beat rounded for itself. */
export const beatTicks = (beat: Pick<BeatModel, "duration" | "dots" | "tuplet">): number =>
  Math.round(beatDurationTicks(beat));

/** How long the grace notes of a beat are played. */
interface GraceTicks {
  /** The number of steps. */
  readonly size: number;
  readonly total: number;
}

/** How long each lasts where there is one, are two, or more. How they are drawn doesn't count. */
const GRACE_STEP_TICKS = [120, 60, 30] as const;

export function graceGroupTicksOf(grace: GraceModel): GraceTicks {
  const size = graceStepCount(grace);
  return { size, total: size * GRACE_STEP_TICKS[Math.min(size, 3) - 1]! };
}

/** A pair of equal notes is played long and short: the written length of each, and the played one of the first. */
interface Swing {
  readonly interval: number;
  readonly firstTicks: number;
}

const SWINGS: Readonly<Record<TripletFeel, Swing>> = {
  triplet8th: { interval: 480, firstTicks: 640 },
  dotted8th: { interval: 480, firstTicks: 720 },
  triplet16th: { interval: 240, firstTicks: 320 },
  dotted16th: { interval: 240, firstTicks: 360 },
};

const NO_SWING: Swing = { interval: 480, firstTicks: 480 };

interface PlayedPlace {
  readonly onsetTick: number;
  readonly playTicks: number;
}

/**
 * Where in its bar each beat of a voice is really played, and how long: the bar's feel swings its pairs of notes, and
 * every beat lasts until the next one. Those of a pickup are counted from the start of the whole bar that it ends.
 */
export function playedPlaces(
  beats: readonly BeatModel[],
  feel: TripletFeel | undefined,
  missingTicks: number,
): readonly PlayedPlace[] {
  const { interval, firstTicks } = feel ? SWINGS[feel] : NO_SWING;
  let end = 0;
  const onsets = beats.map((beat) => {
    const start = end;
    const ticks = beatTicks(beat);
    end += ticks;
    const isSecond = (missingTicks + start) % (2 * interval) === interval && ticks >= interval;
    return isSecond ? start + firstTicks - interval : start;
  });
  return onsets.map((onsetTick, index) => ({
    onsetTick,
    playTicks: (onsets[index + 1] ?? end) - onsetTick,
  }));
}

export const ticksPerMs = (bpm: number): number => (bpm * TICKS_PER_QUARTER) / 60_000;

/** Holds from its tick until the next point. */
export interface TempoPoint {
  readonly tick: number;
  readonly bpm: number;
}

/** A gradual change of tempo takes so many steps: a MIDI file has no other way to tell it. */
const GLIDE_STEP_TICKS = TICKS_PER_QUARTER / 4;

/** The tempos written in each bar. A gradual change glides to the next one, wherever in the song that stands. */
export function notatedTempos(
  { masterBars }: SongModel,
  { startTicks, durationTicks }: BarGeometry,
): readonly (readonly TempoPoint[])[] {
  const tempos = masterBars.map((): TempoPoint[] => []);
  const changes = byTick(
    masterBars.flatMap(({ tempoChanges = [] }, barIndex) =>
      tempoChanges.map(({ position, bpm, isLinear }) => {
        const tick = startTicks[barIndex]! + durationTicks[barIndex]! * position;
        return { barIndex, tick, bpm, isLinear };
      }),
    ),
  );
  changes.forEach(({ barIndex, tick, bpm, isLinear }, index) => {
    tempos[barIndex]!.push({ tick, bpm });
    const next = changes[index + 1];
    if (!isLinear || !next || next.bpm === bpm) return;
    for (let step = tick + GLIDE_STEP_TICKS; step < next.tick; step += GLIDE_STEP_TICKS) {
      const share = (step - tick) / (next.tick - tick);
      tempos[barIndexAt({ startTicks }, step)]!.push({ tick: step, bpm: bpm + share * (next.bpm - bpm) });
    }
  });
  return tempos;
}

/** The tempo at every tick of the song as it is written, in quarter notes per minute. */
export function notatedTempoAt(
  { tempoBpm }: SongModel,
  tempos: readonly (readonly TempoPoint[])[],
): (tick: number) => number {
  const points = byTick([{ tick: 0, bpm: tempoBpm }, ...tempos.flat()]);
  return (tick) => pointAt(points, tick)!.bpm;
}

/** The tempo with which a bar begins, as the song is written. Behind the song's end the last one goes on. */
export function tempoAtBarStart(song: SongModel, barIndex: number): number {
  const geometry = songBarGeometry(song);
  const tempoAt = notatedTempoAt(song, notatedTempos(song, geometry));
  return tempoAt(geometry.startTicks[barIndex] ?? Number.POSITIVE_INFINITY);
}

/** A tick as seconds. */
type TickToSeconds = (tick: number) => number;

/**
 * The time of every tick. `tickShift` is how far the first sound lies before tick 0: that sound gets 0 s, as does
 * a bend that begins a little before it, and what comes before the first tempo is played at 120.
 */
export function createTickToSeconds(tempos: readonly TempoPoint[], tickShift: number): TickToSeconds {
  const shifted = byTick(tempos).map(({ tick, bpm }) => ({ tick: tick + tickShift, bpm }));
  if (!(shifted[0] && shifted[0].tick <= 0)) shifted.unshift({ tick: 0, bpm: DEFAULT_TEMPO_BPM });

  let end = { tick: shifted[0]!.tick, seconds: 0, secondsPerTick: 0 };
  const points = shifted.map(({ tick, bpm }) => {
    const seconds = end.seconds + (tick - end.tick) * end.secondsPerTick;
    end = { tick, seconds, secondsPerTick: 60 / bpm / TICKS_PER_QUARTER };
    return end;
  });
  return (tick) => {
    const shiftedTick = Math.max(0, tick + tickShift);
    const point = pointAt(points, shiftedTick)!;
    return point.seconds + (shiftedTick - point.tick) * point.secondsPerTick;
  };
}

const DEFAULT_TEMPO_BPM = 120;

/** Points of one tick stay in their order: the last of them governs. */
const byTick = <Point extends TempoPoint>(points: readonly Point[]): readonly Point[] =>
  points.toSorted((a, b) => a.tick - b.tick);

/** The last point at or before the tick; the first one when all lie after it. */
const pointAt = <Point extends { readonly tick: number }>(
  points: readonly Point[],
  tick: number,
): Point | undefined => points[Math.max(0, leadingCount(points, (point) => point.tick <= tick) - 1)];

/** Moments of a performance are told in whole microseconds, so that equal moments compare as equal. */
export const roundSeconds = (seconds: number): number => round(seconds, 6);

export const roundSemitones = (semitones: number): number => round(semitones, 4);

/** Rounds halves up, and never gives minus zero. */
function round(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale + 0;
}
