import type { Whammy } from "@quavrelle/model";
import { bendPolyline, type CurvePoint, type WheelPoint } from "../techniques/curve.ts";
import { pitchWheel, WHEEL_CENTRE } from "../techniques/pitch-wheel.ts";
import { hasReplacingEffect } from "../techniques/strikes.ts";
import type { PitchCurve } from "./notated-bar.ts";
import { isSlideEnd, type PlacedNote } from "./placed-note.ts";

/** When a note is heard, without what is tied to it. */
interface Heard {
  readonly start: number;
  readonly end: number;
  readonly tempoAt: (tick: number) => number;
}

/** The whammy bar of a beat, and that of the beat before. */
interface Whammies {
  readonly own?: Whammy | undefined;
  readonly before?: Whammy | undefined;
}

type Curve = Pick<PitchCurve, "isWhammy" | "points">;

/**
 * How a note's bend and the whammy bar that comes with it move the pitch. Notes of several strikes only start bent,
 * and a bent string is let go where a slide ends.
 */
export function curvesOf(placedNote: PlacedNote, whammy: Whammies, heard: Heard): readonly Curve[] {
  const { note, placed, previous } = placedNote;
  const isDrawn = !hasReplacingEffect(placed.beat, note);
  const curves: Curve[] = [];
  if (note.bend) {
    const points = note.bend.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }));
    const goesOn = note.tiedToPrevious === true && previous?.note.bend !== undefined;
    const end = tiedBendEnd(placedNote) ?? heard.end;
    curves.push({ isWhammy: false, points: drawn(points, isDrawn, goesOn, { ...heard, end }) });
  } else if (isSlideEnd(placedNote) && isBentBefore(placedNote)) {
    curves.push({ isWhammy: false, points: [{ tick: heard.start, wheel: WHEEL_CENTRE }] });
  }
  if (whammy.own) {
    const goesOn = whammy.before !== undefined;
    curves.push({ isWhammy: true, points: drawn(whammy.own.points, isDrawn && !note.bend, goesOn, heard) });
  }
  return curves;
}

/**
 * The wheel stands at the first value when the note starts, and is then drawn along the curve. A curve that
 * starts raised begins a tick early, so that its note starts bent, unless the curve before leads up to it.
 */
function drawn(
  points: readonly CurvePoint[],
  isDrawn: boolean,
  goesOn: boolean,
  { start, end, tempoAt }: Heard,
): readonly WheelPoint[] {
  const first = points[0]?.value ?? 0;
  const atStart = { tick: start, wheel: pitchWheel(first) };
  if (!isDrawn) return [atStart];
  const isEarly = first > 0 && !goesOn && start > 0;
  const length = Math.max(0, end - start);
  return [atStart, ...bendPolyline(points, isEarly ? start - 1 : start, length, tempoAt(start))];
}

/** A bend goes on through the notes tied to its own, up to one that is bent itself; null when there are none. */
function tiedBendEnd(bent: PlacedNote): number | null {
  let last = bent;
  for (
    let next = bent.next;
    next?.note.tiedToPrevious && !next.note.bend && !next.note.vibrato;
    next = next.next
  ) {
    last = next;
  }
  return last === bent ? null : last.placed.startTick + last.placed.playTicks;
}

/** Whether the note before it, or one that is tied into that, is bent. */
function isBentBefore({ previous }: PlacedNote): boolean {
  let bent = previous;
  while (bent?.note.tiedToPrevious && !bent.note.bend) bent = bent.previous;
  return bent?.note.bend !== undefined;
}
