import type { BeatModel } from "@quavrelle/model";
import { bendPolyline, type CurvePoint, type WheelPoint } from "../techniques/curve.ts";
import { pitchWheel } from "../techniques/pitch-wheel.ts";
import type { PlacedBeat } from "./placed-beat.ts";
import type { PlacedNote } from "./placed-note.ts";

/** When a note is heard, and in which tempo. */
interface Played {
  readonly start: number;
  readonly ownTicks: number;
  readonly bpm: number;
}

/** The wheel's way for a note's bend; null without one. */
export function bendCurve(
  placedNote: PlacedNote,
  isDrawn: boolean,
  played: Played,
): readonly WheelPoint[] | null {
  const { note, previous } = placedNote;
  if (!note.bend) return null;
  const points = note.bend.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }));
  const goesOn = note.tiedToPrevious === true && previous?.note.bend !== undefined;
  const ownTicks = bendTicks(placedNote) ?? played.ownTicks;
  return curve(points, isDrawn, goesOn, { ...played, ownTicks });
}

/** The wheel's way for a beat's whammy bar; null without one. */
export function whammyCurve(
  { whammy }: BeatModel,
  before: PlacedBeat | undefined,
  isDrawn: boolean,
  played: Played,
): readonly WheelPoint[] | null {
  return whammy ? curve(whammy.points, isDrawn, before?.beat.whammy !== undefined, played) : null;
}

/**
 * The wheel stands at the first value when the note starts, and is then drawn along the curve. A curve that
 * starts raised begins a tick early, so that its note starts bent, unless the curve before leads up to it.
 */
function curve(
  points: readonly CurvePoint[],
  isDrawn: boolean,
  goesOn: boolean,
  { start, ownTicks, bpm }: Played,
): readonly WheelPoint[] {
  const first = points[0]?.value ?? 0;
  const own = { tick: start, wheel: pitchWheel(first) };
  if (!isDrawn) return [own];
  const isEarly = first > 0 && !goesOn && start > 0;
  return [own, ...bendPolyline(points, isEarly ? start - 1 : start, ownTicks, bpm)];
}

/** A bend takes as long as the notes tied to its own, up to one that is bent itself; null when none is. */
function bendTicks(bent: PlacedNote): number | null {
  let last = bent;
  for (
    let next = bent.next;
    next?.note.tiedToPrevious && !next.note.bend && !next.note.vibrato;
    next = next.next
  ) {
    last = next;
  }
  if (last === bent) return null;
  return last.placed.rawStartTick + last.placed.playbackTicks - bent.placed.rawStartTick;
}
