import { leadingCount } from "../leading-count.ts";
import type { NotatedBar, NotatedNote, PitchCurve } from "../notated/notated-bar.ts";

/** Beats of tuplets are rounded, so that a bar of them may end some ticks early. */
const TUPLET_GAP = 10;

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

interface OpenNote extends PlayedNote {
  end: number;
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

/** A bar's sounds, one of the times that it is played. */
interface PlayedBar {
  readonly bar: NotatedBar;
  readonly startTick: number;
  /** How far its sounds move from where they are written. */
  readonly shift: number;
}

/**
 * Lays the bars of a track one behind the other. What moves an earlier sound finds the one that was really
 * played last on its string: after a jump that is not the one written before it.
 */
export function playTrack(bars: readonly PlayedBar[]): PlayedTrack {
  let index = 0;
  /** What has been played since the last jump. */
  let recent: OpenNote[] = [];
  const notesByBar = bars.map(({ bar, shift }, barCount) => {
    if (shift !== bars[barCount - 1]?.shift) {
      tieInto(bars[barCount]!, recent);
      recent = [];
    }
    const notes = bar.notes.map((notated): OpenNote => {
      const start = notated.start + shift;
      return { index: index++, start, end: start + notated.length, notated };
    });
    recent.push(...notes);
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
        return note ? [{ tick: tick + shift, key, note }] : [];
      }),
    ),
  };
}

/**
 * After a jump, notes that reach it sound on into the bar that really follows, where that begins with a tie. The
 * others end with the bar before, unless they ring.
 */
function tieInto({ bar, shift, startTick }: PlayedBar, notes: readonly OpenNote[]): void {
  const tiedEnds = new Map(bar.ties.map(({ lane, end }) => [lane, end + shift]));
  for (const note of notes) {
    if (note.end < startTick - TUPLET_GAP || note.start >= startTick) continue;
    const { lane, articulation } = note.notated;
    const end = articulation?.letRing ? note.end : startTick;
    note.end = Math.max(tiedEnds.get(lane) ?? 0, Math.min(note.end, end));
  }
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
