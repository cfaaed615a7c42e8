import { leadingCount } from "../leading-count.ts";
import type { NotatedBar, NotatedNote, PitchCurve } from "../notated/notated-bar.ts";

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
  readonly notated: NotatedNote;
}

/** A curve, one of the times that it is played. */
export interface PlayedCurve {
  /** What takes its points to where they are played. */
  readonly shift: number;
  readonly notated: PitchCurve;
  /** The sound that it belongs to; null when there is none. */
  readonly note: PlayedNote | null;
}

/** A sound goes on at another key. */
export interface PlayedSlide {
  readonly tick: number;
  readonly key: number;
  readonly note: PlayedNote;
}

/** A bar's sounds, and how far they move to where the bar is played. */
export interface PlayedBar {
  readonly bar: NotatedBar;
  readonly shift: number;
}

/**
 * Lays the bars of a track one behind the other. What moves an earlier sound finds the one that was really
 * played last on its string: after a jump that is not the one written before it.
 */
export function playTrack(bars: readonly PlayedBar[]): PlayedTrack {
  let index = 0;
  const notesByBar = bars.map(({ bar, shift }) =>
    bar.notes.map((notated): PlayedNote => {
      index += 1;
      return { index: index - 1, start: notated.start + shift, notated };
    }),
  );
  const notes = notesByBar.flat();
  const soundingAt = createSoundingAt(notes);
  return {
    notes,
    curves: bars.flatMap(({ bar, shift }, barCount) =>
      bar.curves.map((notated): PlayedCurve => {
        const { noteIndex, lane, points } = notated;
        const own =
          noteIndex === null ? soundingAt(lane, points[0]!.tick + shift) : notesByBar[barCount]![noteIndex];
        return { shift, notated, note: own ?? null };
      }),
    ),
    slides: bars.flatMap(({ bar, shift }) =>
      bar.slides.flatMap(({ tick, key, lane }): PlayedSlide[] => {
        const note = soundingAt(lane, tick + shift);
        return note ? [{ tick: tick + shift, key, note }] : [];
      }),
    ),
  };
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
