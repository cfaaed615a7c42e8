import { clamp } from "@quavrelle/model";
import type { StringSetup } from "../strings/stiffness.ts";

/** What to play on a string; the fret counts from the capo. */
export interface CalibrationTarget {
  readonly string: number;
  readonly fret: number;
  readonly midi: number;
}

export const MAX_CALIBRATION_FRET = 12;
/** High enough for partials to be far apart, and low enough for many of them. */
const BEST_MIDI = 62;

/** The frets of the string, the nearest to the given one first, and of two the lower. */
const fretsAround = (fret: number): readonly number[] =>
  Array.from({ length: MAX_CALIBRATION_FRET + 1 }, (_, other) => other).sort(
    (a, b) => Math.abs(a - fret) - Math.abs(b - fret) || a - b,
  );

/**
 * One place on each string, lowest string first, that sounds like no other: so a note tells its string. Null where
 * none is left.
 */
export function calibrationTargets({ openMidi, capo }: StringSetup): readonly (CalibrationTarget | null)[] {
  const targets: (CalibrationTarget | null)[] = openMidi.map(() => null);
  const taken = new Set<number>();
  const highestFirst = openMidi
    .map((midi, index) => ({ open: midi + capo, index }))
    .sort((a, b) => b.open - a.open || b.index - a.index);
  for (const { open, index } of highestFirst) {
    const best = clamp(BEST_MIDI - open, 0, MAX_CALIBRATION_FRET);
    const fret = fretsAround(best).find((candidate) => !taken.has(open + candidate));
    if (fret === undefined) continue;
    taken.add(open + fret);
    targets[index] = { string: openMidi.length - index, fret, midi: open + fret };
  }
  return targets;
}
