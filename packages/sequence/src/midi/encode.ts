import { TICKS_PER_QUARTER } from "@quavrelle/model";
import { encodeVlq, uint16, uint32 } from "./bytes.ts";
import type { MidiEvent } from "./events.ts";

const END_OF_TRACK = [0, 0xff, 0x2f, 0];

const chunk = (type: string, data: readonly number[]): readonly number[] => [
  ...new TextEncoder().encode(type),
  ...uint32(data.length),
  ...data,
];

/** One track; the events may come in any order and keep theirs within one tick and rank. */
function encodeTrack(events: readonly MidiEvent[]): readonly number[] {
  let last = 0;
  const data = events
    .toSorted((a, b) => a.tick - b.tick || a.rank - b.rank)
    .flatMap(({ tick, bytes }) => {
      const delta = encodeVlq(tick - last);
      last = tick;
      return [...delta, ...bytes];
    });
  return chunk("MTrk", [...data, ...END_OF_TRACK]);
}

/** A Standard MIDI File of format 1. */
export function encodeSmf(tracks: readonly (readonly MidiEvent[])[]): Uint8Array {
  const header = chunk("MThd", [...uint16(1), ...uint16(tracks.length), ...uint16(TICKS_PER_QUARTER)]);
  return Uint8Array.from([header, ...tracks.map(encodeTrack)].flat());
}
