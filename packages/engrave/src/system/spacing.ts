import type { EngraveMetrics } from "../metrics.ts";
import type { Gap, GapWidths, GridColumn, Spacing } from "../types/aligned.ts";

/*
 * How the notes of a bar share its room. A reader feels the rhythm from the distances: equal notes stand about equally
 * far apart, and a longer one never gets less than a shorter one. Lengths in staff spaces.
 */

/** What the gaps of a bar take as its room grows. */
export function spacingOf(
  gaps: readonly Gap[],
  columns: readonly (readonly GridColumn[])[],
  metrics: EngraveMetrics,
): Spacing {
  const values = valuesOf(gaps, columns);
  const least = gaps.map((gap) => gap.least);
  // No line takes fewer bars for the sake of grace notes.
  const withoutGraces = gaps.map((gap) => (isTimed(gap) ? gap.least : 0));
  const even = evened(least, gaps, values, EVEN);
  const growth = evened(
    gaps.map((gap) => weightOf(gap, metrics)),
    gaps,
    values,
    EVEN,
  );
  let unit = 0;
  for (const [index, width] of even.entries()) {
    if (gaps[index]!.ticks > 0) unit = Math.max(unit, width / growth[index]!);
  }
  const ample = even.map((width, index) => (isTimed(gaps[index]!) ? growth[index]! * unit : width));
  return {
    tight: summed(least),
    bearable: summed(
      evened(withoutGraces, gaps, values, BEARABLE).map((width, index) => Math.max(width, least[index]!)),
    ),
    even: summed(even),
    // Grace notes widen the step that they stand in.
    ample: summed(gaps.every(isTimed) ? ample : evened(ample, gaps, values, EVEN)),
    growth: summed(growth),
  };
}

/** How much wider than the narrowest of equal notes the widest may be where there is room, and where there is little. */
const EVEN = 1.25;
const BEARABLE = 1.5;

const summed = (gaps: readonly number[]): GapWidths => ({
  gaps,
  sum: gaps.reduce((sum, width) => sum + width, 0),
});

/** The widths of the gaps that fill the room, which must hold the least ones. */
export function fillGaps({ tight, bearable, even, ample, growth }: Spacing, room: number): readonly number[] {
  if (room < bearable.sum) return between(tight, bearable, room);
  if (room < even.sum) return between(bearable, even, room);
  if (room < ample.sum) return between(even, ample, room);
  const spare = room - ample.sum;
  return ample.gaps.map(
    (width, index) =>
      width + spare * (growth.sum > 0 ? growth.gaps[index]! / growth.sum : 1 / ample.gaps.length),
  );
}

/** What lies between two spacings stays as even as they are. */
function between(narrow: GapWidths, wide: GapWidths, room: number): readonly number[] {
  const growth = wide.sum - narrow.sum;
  const part = growth > 0 ? Math.max(0, room - narrow.sum) / growth : 0;
  return narrow.gaps.map((width, index) => width + (wide.gaps[index]! - width) * part);
}

/**
 * The part of the room that a gap asks for. A note that lasts through several gaps asks for no more than through
 * one, so that a triplet elsewhere does not push eighths apart.
 */
const weightOf = ({ ticks, shortest }: Gap, { rhythmPower }: EngraveMetrics): number =>
  ticks > 0 ? shortest ** rhythmPower * (ticks / shortest) : 0;

/** The gaps through which a note lasts: from the first one up to that of the next note. */
interface Note {
  readonly from: number;
  readonly to: number;
}

/** The notes and rests of all voices by their length, the shortest first. Those that last together count once. */
function valuesOf(
  gaps: readonly Gap[],
  columns: readonly (readonly GridColumn[])[],
): readonly (readonly Note[])[] {
  const starts = [0];
  for (const { ticks } of gaps) starts.push(starts.at(-1)! + ticks);
  const values = new Map<number, Map<number, Note>>();
  const add = (from: number, to: number) => {
    const ticks = starts[to]! - starts[from]!;
    const notes = values.get(ticks) ?? new Map<number, Note>();
    values.set(ticks, notes.set(from * starts.length + to, { from, to }));
  };
  for (const own of columns) {
    const sounding = new Map<number, number>();
    for (const { column, moment } of own) {
      for (const { voiceIndex, isGrace, uselessRest } of column.cells) {
        if (isGrace || uselessRest) continue;
        const from = sounding.get(voiceIndex);
        if (from !== undefined) add(from, moment);
        sounding.set(voiceIndex, moment);
      }
    }
    for (const from of sounding.values()) add(from, gaps.length);
  }
  return [...values].sort(([a], [b]) => a - b).map(([, notes]) => [...notes.values()]);
}

/**
 * Widens what is too narrow beside equal or shorter notes. Widening one note may leave another behind that sounds at
 * the same time, so this goes on until nothing changes. Grace notes keep their width.
 */
function evened(
  widths: readonly number[],
  gaps: readonly Gap[],
  values: readonly (readonly Note[])[],
  tolerance: number,
): readonly number[] {
  const result = [...widths];
  const widthOf = ({ from, to }: Note) => {
    let sum = 0;
    for (let index = from; index < to; index += 1) sum += result[index]!;
    return sum;
  };
  for (let round = 0, isChanged = true; isChanged && round < MOST_ROUNDS; round += 1) {
    isChanged = false;
    let shorter = 0;
    for (const notes of values) {
      const widest = Math.max(...notes.map(widthOf));
      const least = Math.max(shorter, widest / tolerance);
      for (const note of notes) {
        const missing = least - widthOf(note);
        if (missing <= NEGLIGIBLE * least) continue;
        // Its longest part takes most of that: short ones have more equals, which would have to follow.
        let parts = 0;
        for (let index = note.from; index < note.to; index += 1) parts += gaps[index]!.ticks ** 2;
        for (let index = note.from; index < note.to; index += 1) {
          if (!isTimed(gaps[index]!)) continue;
          const share = (missing * gaps[index]!.ticks ** 2) / parts;
          result[index] = Math.min(result[index]! + share, MOST_GROWTH * widths[index]!);
        }
        isChanged = true;
      }
      shorter = Math.max(shorter, widest);
    }
  }
  return result;
}

const isTimed = ({ ticks }: Gap): boolean => ticks > 0;

const MOST_ROUNDS = 12;
/** Voices of different lengths could widen each other without end. */
const MOST_GROWTH = 12;
const NEGLIGIBLE = 0.001;
