import type { PlayedTrack } from "../performance/played-track.ts";
import { WHEEL_CENTRE } from "../techniques/pitch-wheel.ts";
import { type MidiEvent, pitchBend } from "./events.ts";

/** The order within one tick: a curve that ends leaves its mark before notes that start there set theirs. */
const UNDER_WAY = 0;
const CENTRED = 1;
const STARTING = 2;

/** How a track's pitch wheel moves: centred for notes that start unbent, and along every bend and whammy bar. */
export function bendEvents(
  { notes, curves }: PlayedTrack,
  channel: number,
  tickShift: number,
): readonly MidiEvent[] {
  const centred = notes
    .filter(({ notated }) => notated.centresWheel)
    .map(({ start }) => ({ tick: start, wheel: WHEEL_CENTRE, order: CENTRED }));
  const drawn = curves.flatMap(({ notated: { points }, shift }) =>
    points.map(({ tick, wheel }) => ({
      tick: tick + shift,
      wheel,
      order: tick > points[0]!.tick ? UNDER_WAY : STARTING,
    })),
  );
  let last: number | undefined;
  return [...centred, ...drawn]
    .sort((a, b) => a.tick - b.tick || a.order - b.order)
    .filter(({ wheel }) => {
      const isMoved = wheel !== last;
      last = wheel;
      return isMoved;
    })
    .map(({ tick, wheel }) => pitchBend(Math.max(0, Math.round(tick + tickShift)), channel, wheel));
}
