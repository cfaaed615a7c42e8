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
        const { noteIndex, line, points } = notated;
        const own =
          noteIndex === null ? soundingAt(line, points[0]!.tick + shift) : notesByBar[barCount]![noteIndex];
        return { shift, notated, note: own ?? null };
      }),
    ),
    slides: bars.flatMap(({ bar, shift }) =>
      bar.slides.flatMap(({ tick, key, line }): PlayedSlide[] => {
        const note = soundingAt(line, tick + shift);
        return note ? [{ tick: tick + shift, key, note }] : [];
      }),
    ),
  };
}

/** Finds the last note of a line that starts at or before a tick. */
function createSoundingAt(
  notes: readonly PlayedNote[],
): (line: string, tick: number) => PlayedNote | undefined {
  /** Made when it is first asked for: most tracks never do. */
  let byLine: Map<string, PlayedNote[]> | undefined;
  return (line, tick) => {
    byLine ??= groupByLine(notes);
    const sounds = byLine.get(line) ?? [];
    return sounds[leadingCount(sounds, ({ start }) => start <= tick) - 1];
  };
}

function groupByLine(notes: readonly PlayedNote[]): Map<string, PlayedNote[]> {
  const lines = new Map<string, PlayedNote[]>();
  for (const note of notes) {
    const line = lines.get(note.notated.line);
    if (line) line.push(note);
    else lines.set(note.notated.line, [note]);
  }
  for (const line of lines.values()) line.sort((a, b) => a.start - b.start);
  return lines;
}
