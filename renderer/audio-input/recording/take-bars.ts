import {
  type BeatModel,
  compact,
  createRestBeat,
  type Dots,
  durationTicks,
  NOTE_VALUES,
  type NoteValue,
  type WrittenLength,
} from "@quavrelle/model";
import type { FretPosition } from "../strings/positions.ts";
import type { QuantizedTakeNote } from "./quantize.ts";

/** A note with its place on the neck; null where the instrument has none: it is written as a rest. */
export interface PlacedTakeNote extends QuantizedTakeNote {
  readonly place: FretPosition | null;
}

const DOT_FACTORS = [1, 1.5, 1.75] as const;

/** The beats of one bar of a take: its notes, tied where they cross a bar line, and rests between them. */
export function fillBar(
  notes: readonly PlacedTakeNote[],
  start: number,
  capacity: number,
): readonly BeatModel[] {
  const end = start + capacity;
  const beats: BeatModel[] = [];
  let position = start;
  const fillTo = (tick: number, place: FretPosition | null, isTied: boolean) => {
    alignedLengths(position - start, tick - position).forEach((length, index) => {
      beats.push(place ? noteBeat(length, place, isTied || index > 0) : restBeat(length));
    });
    position = tick;
  };
  for (const { startTick, endTick, place } of notes) {
    if (endTick <= start || startTick >= end) continue;
    fillTo(Math.max(startTick, position), null, false);
    fillTo(Math.min(endTick, end), place, startTick < start);
  }
  fillTo(end, null, false);
  return beats;
}

const restBeat = ({ duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({ ...createRestBeat(duration), dots: dots || undefined });

const noteBeat = (
  { duration, dots }: WrittenLength,
  { string, fret }: FretPosition,
  isTied: boolean,
): BeatModel =>
  compact<BeatModel>({
    duration,
    dots: dots || undefined,
    notes: [{ string, fret, ...(isTied && { tiedToPrevious: true }) }],
  });

/**
 * Note values for a length at a place in the bar: one, dotted if need be, when it begins where a note of its value
 * may; else undotted ones that show the beats.
 */
function alignedLengths(offset: number, ticks: number): readonly WrittenLength[] {
  for (const duration of valuesAt(offset))
    for (const dots of [0, 1, 2] satisfies Dots[])
      if (durationTicks(duration) * DOT_FACTORS[dots] === ticks) return [{ duration, dots }];

  const lengths: WrittenLength[] = [];
  const end = offset + ticks;
  for (let position = offset; position < end; ) {
    const duration = valuesAt(position).find((value) => position + durationTicks(value) <= end);
    if (!duration) break;
    lengths.push({ duration, dots: 0 });
    position += durationTicks(duration);
  }
  return lengths;
}

/** The note values whose notes may begin there, longest first. */
const valuesAt = (offset: number): readonly NoteValue[] =>
  NOTE_VALUES.filter((value) => offset % durationTicks(value) === 0);
