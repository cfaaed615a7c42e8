import { leadingCount } from "../leading-count.ts";
import { roundSemitones } from "../time/rounding.ts";
import type { BendEvent } from "./sequence-document.ts";

/** Where a track's whammy bar is moved to. */
export interface WhammyPoint {
  readonly at: number;
  readonly semitones: number;
  /** When the note sounds out that it was written for; absent when there was none. */
  readonly noteEnd?: number;
}

/** The time in which a note sounds that follows the whammy bar. */
interface CarriedNote {
  readonly at: number;
  readonly end: number;
}

const AUDIBLE_SEMITONES = 0.01;

const isOffCentre = (point: WhammyPoint | undefined): point is WhammyPoint =>
  point !== undefined && Math.abs(point.semitones) > AUDIBLE_SEMITONES;

/** The last point before a time. */
const heldBefore = (points: readonly WhammyPoint[], at: number): WhammyPoint | undefined =>
  points[leadingCount(points, (point) => point.at < at) - 1];

/**
 * Lets go of a whammy bar that the score leaves pressed: when the last note that follows it has ended, and
 * before the next one when it was held beyond its own. The points ascend by time.
 */
export function whammyReleases(
  trackIndex: number,
  points: readonly WhammyPoint[],
  notes: readonly CarriedNote[],
): readonly BendEvent[] {
  const releases: BendEvent[] = [];
  const turns = notes
    .flatMap(({ at, end }) => [
      { at, change: 1 },
      { at: end, change: -1 },
    ])
    .sort((a, b) => a.at - b.at || a.change - b.change);
  let sounding = 0;
  for (const { at, change } of turns) {
    sounding += change;
    const isFirst = change > 0 && sounding === 1;
    const isLast = change < 0 && sounding === 0;
    if (!isFirst && !isLast) continue;
    const held = heldBefore(points, at);
    if (!isOffCentre(held) || held.at < (releases.at(-1)?.at ?? Number.NEGATIVE_INFINITY)) continue;
    const isOutlived = held.noteEnd !== undefined && held.noteEnd <= held.at;
    if (isLast || isOutlived)
      releases.push({ kind: "bend", at, trackIndex, semitones: 0, supply: "release" });
  }
  return releases;
}

/** Says again at the start of each bar where the whammy bar stands, for those who begin to play there. */
export function whammyRedeclarations(
  trackIndex: number,
  points: readonly WhammyPoint[],
  barStarts: readonly number[],
): readonly BendEvent[] {
  const times = new Set(points.map(({ at }) => at));
  return barStarts.flatMap((at): BendEvent[] => {
    const held = times.has(at) ? undefined : heldBefore(points, at);
    if (!isOffCentre(held)) return [];
    const semitones = roundSemitones(held.semitones);
    return [{ kind: "bend", at, trackIndex, semitones, supply: "redeclare" }];
  });
}
