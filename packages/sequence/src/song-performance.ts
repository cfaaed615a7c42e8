import {
  leadingCount,
  playingOrder,
  type SongModel,
  simileSourceBarIndex,
  withTrueTies,
} from "@quavrelle/model";
import { dynamicLevels } from "./notated/dynamic-levels.ts";
import {
  type CarriedNote,
  type NotatedBar,
  type NotatedNote,
  notatedTrack,
  type PitchCurve,
} from "./notated/notated-track.ts";
import {
  type BarGeometry,
  notatedTempoAt,
  notatedTempos,
  songBarGeometry,
  type TempoPoint,
  TUPLET_GAP,
} from "./time.ts";
import { UnplayableSongError } from "./unplayable.ts";

/** A bar, one of the times that it is played. */
export interface BarInstance {
  readonly barIndex: number;
  /** On the axis of what is played. */
  readonly startTick: number;
}

/** When the bars of a song are played, with repeats and jumps written out. */
export interface PlayedTime {
  readonly geometry: BarGeometry;
  readonly instances: readonly BarInstance[];
  readonly tempos: readonly TempoPoint[];
}

/** A song as it is played, in ticks: every technique as notes and bends. */
export interface SongPerformance extends PlayedTime {
  /** How far the first sound lies before tick 0. */
  readonly tickShift: number;
  /** One for each track of the song. */
  readonly tracks: readonly PlayedTrack[];
}

/** What one track sounds in the order in which the song is played. */
export interface PlayedTrack {
  readonly notes: readonly PlayedNote[];
  readonly curves: readonly PlayedCurve[];
  readonly slides: readonly PlayedSlide[];
}

/** A note, one of the times that it is played. */
export interface PlayedNote {
  /** Its place among the track's notes. */
  readonly index: number;
  readonly start: number;
  readonly end: number;
  readonly notated: NotatedNote;
}

/** A curve, one of the times that it is played. */
export interface PlayedCurve {
  /** What takes its points to where they are played. */
  readonly shift: number;
  readonly notated: PitchCurve;
  /** The sound that it belongs to. Only the whammy bar moves without one: then null. */
  readonly note: PlayedNote | null;
}

/** A sound goes on at another key. */
export interface PlayedSlide {
  readonly tick: number;
  readonly key: number;
  readonly note: PlayedNote;
}

/** Throws when the song would not end within reason, or when a track has more or fewer bars than the song. */
export function songPerformance(written: SongModel): SongPerformance {
  const song = withTrueTies(written);
  const geometry = songBarGeometry(song);
  const instances = barInstances(song, geometry);
  const tempos = notatedTempos(song, geometry);
  const tempoAt = notatedTempoAt(song, tempos);
  const levelOf = dynamicLevels(song, geometry);
  const notatedSong = { song, geometry, tempoAt, levelOf };
  const notated = song.tracks.map((track, trackIndex) => {
    const bars = notatedTrack(notatedSong, trackIndex);
    return track.bars.map((_, barIndex) => {
      const source = simileSourceBarIndex(track.bars, barIndex);
      return { bar: bars[source]!, startTick: geometry.startTicks[source]! };
    });
  });
  const barsAt = (barIndex: number) => notated.map((bars) => bars[barIndex]!.bar);
  refuseEndless(song, geometry, instances, tempos, barsAt);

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
    tempos: playedTempos(song, geometry, instances, tempos),
    tickShift: 0 - Math.floor(Math.min(0, ...starts)),
    tracks,
  };
}

/** The same without what is played, which takes most of the work. */
export function playedTime(song: SongModel): PlayedTime {
  const geometry = songBarGeometry(song);
  const instances = barInstances(song, geometry);
  return {
    geometry,
    instances,
    tempos: playedTempos(song, geometry, instances, notatedTempos(song, geometry)),
  };
}

/** Throws when the song never ends. */
function barInstances({ masterBars }: SongModel, { durationTicks }: BarGeometry): readonly BarInstance[] {
  const { bars, isEndless } = playingOrder(masterBars);
  if (isEndless)
    throw new UnplayableSongError(
      "endless-song",
      `The song never ends: its repeats and jumps lead through more than ${bars.length} bars.`,
    );
  let next = 0;
  return bars.map((barIndex) => {
    const startTick = next;
    next += durationTicks[barIndex]!;
    return { barIndex, startTick };
  });
}

/** Each bar has the tempo that holds there as written: a jump may change it, too. */
function playedTempos(
  song: SongModel,
  { startTicks }: BarGeometry,
  instances: readonly BarInstance[],
  tempos: readonly (readonly TempoPoint[])[],
): readonly TempoPoint[] {
  const tempoAt = notatedTempoAt(song, tempos);
  let last = Number.NaN;
  return instances.flatMap(({ barIndex, startTick }) => {
    const writtenAt = startTicks[barIndex]!;
    const changes = tempos[barIndex]!.map(({ tick, bpm }) => ({ tick: tick + startTick - writtenAt, bpm }));
    const held = barIndex === 0 ? song.tempoBpm : tempoAt(writtenAt);
    const isTakenUp = barIndex === 0 || (held !== last && changes[0]?.tick !== startTick);
    const played = isTakenUp ? [{ tick: startTick, bpm: held }, ...changes] : changes;
    last = played.at(-1)?.bpm ?? last;
    return played;
  });
}

/** More is no music: a small file of nested repeats could otherwise fill the memory. */
const MAX_EVENTS = 2_000_000;

function refuseEndless(
  { tracks }: SongModel,
  { timeSignatures }: BarGeometry,
  instances: readonly BarInstance[],
  tempos: readonly (readonly TempoPoint[])[],
  barsAt: (barIndex: number) => readonly NotatedBar[],
): void {
  const sizes = timeSignatures.map(({ numerator }, barIndex) => {
    const voices = tracks.flatMap(({ bars }) => bars[barIndex]!.voices);
    const sounds = barsAt(barIndex).map(({ notes, curves }) =>
      curves.reduce((sum, { points }) => sum + points.length, notes.length),
    );
    const beats = voices.map((voice) => voice.beats.length);
    return [...beats, ...sounds, tempos[barIndex]!.length].reduce((a, b) => a + b, numerator);
  });
  const size = instances.reduce((sum, { barIndex }) => sum + sizes[barIndex]!, 0);
  if (size > MAX_EVENTS) {
    throw new UnplayableSongError(
      "song-too-long",
      `The song is too long to be played: it has more than ${MAX_EVENTS} notes and beats.`,
    );
  }
}

/** A bar's sounds, one of the times that it is played. */
interface PlayedBar {
  readonly bar: NotatedBar;
  readonly startTick: number;
  /** How far its sounds move from where they are written. */
  readonly shift: number;
}

interface OpenNote extends PlayedNote {
  end: number;
  /** At which it sounds by now: a slide may have moved it. */
  key: number;
}

/**
 * Lays the bars of a track one behind the other. What moves an earlier sound finds the one that was really
 * played last on its string: after a jump that is not the one written before it.
 */
function playTrack(bars: readonly PlayedBar[]): PlayedTrack {
  let index = 0;
  /** Where the last jump led to. */
  let jumpTick = 0;
  /** What has been played since then, and what sounded there: a tie may hold that up to the next one. */
  let recent: OpenNote[] = [];
  /** What sounded at the last jump, by its lane, until that is struck again. */
  const held = new Map<string, OpenNote>();
  const notesByBar = bars.map(({ bar, startTick, shift }, barCount) => {
    const last = bars[barCount - 1];
    if (shift !== last?.shift) {
      jumpTick = startTick;
      recent = soundingAtJump(startTick, recent, last?.startTick);
      for (const note of recent) held.set(note.notated.lane, note);
    }
    const struck = bar.carried
      .filter((note) => note.sourceBarStart + shift < jumpTick && !isHeldInto(note, shift, held, bar))
      .map((note) => note.struck);
    const notes = [...bar.notes, ...struck].map((notated): OpenNote => {
      const start = notated.start + shift;
      const before = held.get(notated.lane);
      if (before) before.end = Math.min(before.end, start);
      held.delete(notated.lane);
      return { index: index++, start, end: start + notated.length, key: notated.key, notated };
    });
    recent.push(...notes);
    for (const { lane, tick, key } of bar.slides) {
      const moved = recent.findLast(({ notated, start }) => notated.lane === lane && start < tick + shift);
      if (moved) moved.key = key;
    }
    return notes;
  });
  const notes = notesByBar.flat();
  const soundingAt = createSoundingAt(notes);
  return {
    notes,
    curves: bars.flatMap(({ bar, shift }, barCount) =>
      bar.curves.flatMap((notated): PlayedCurve[] => {
        const { isWhammy, noteIndex, lane, points } = notated;
        const note =
          noteIndex === null ? soundingAt(lane, points[0]!.tick + shift) : notesByBar[barCount]![noteIndex];
        return note || isWhammy ? [{ shift, notated, note: note ?? null }] : [];
      }),
    ),
    slides: bars.flatMap(({ bar, shift }) =>
      bar.slides.flatMap(({ tick, key, lane }): PlayedSlide[] => {
        const note = soundingAt(lane, tick + shift);
        return note && note.start < tick + shift ? [{ tick: tick + shift, key, note }] : [];
      }),
    ),
  };
}

/** The notes that reach a jump. They end there, unless they were struck in the bar before and ring, or a tie holds them. */
function soundingAtJump(tick: number, notes: readonly OpenNote[], lastStartTick = 0): OpenNote[] {
  const sounding = notes.filter(({ start, end }) => end >= tick - TUPLET_GAP && start < tick);
  for (const note of sounding) {
    const isRinging = note.notated.articulation?.letRing && note.start >= lastStartTick;
    if (!isRinging) note.end = Math.min(note.end, tick);
  }
  return sounding;
}

/**
 * Holds on what still sounds of the same note. Tells whether there is any: else the note is struck, as it is after a grace
 * note on its own string.
 */
function isHeldInto(
  { start, end, sourceKey, struck }: CarriedNote,
  shift: number,
  held: ReadonlyMap<string, OpenNote>,
  { notes }: NotatedBar,
): boolean {
  const source = held.get(struck.lane);
  if (source?.key !== sourceKey || source.end < start + shift - TUPLET_GAP) return false;
  if (notes.some((note) => note.lane === struck.lane && note.start < struck.start)) return false;
  source.end = Math.max(source.end, end + shift);
  return true;
}

/** Finds the last note of a lane that starts at or before a tick. */
function createSoundingAt(
  notes: readonly PlayedNote[],
): (lane: string, tick: number) => PlayedNote | undefined {
  /** Made when it is first asked for: most tracks never do. */
  let byLane: Map<string, PlayedNote[]> | undefined;
  return (lane, tick) => {
    byLane ??= groupByLane(notes);
    const sounds = byLane.get(lane) ?? [];
    return sounds[leadingCount(sounds, ({ start }) => start <= tick) - 1];
  };
}

function groupByLane(notes: readonly PlayedNote[]): Map<string, PlayedNote[]> {
  const lanes = new Map<string, PlayedNote[]>();
  for (const note of notes) {
    const lane = lanes.get(note.notated.lane);
    if (lane) lane.push(note);
    else lanes.set(note.notated.lane, [note]);
  }
  for (const lane of lanes.values()) lane.sort((a, b) => a.start - b.start);
  return lanes;
}
