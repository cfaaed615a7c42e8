import { TICKS_PER_QUARTER } from "@quavrelle/model";
import { encodeVlq, uint16, uint32 } from "./bytes.ts";
import type { MidiEvent } from "./events.ts";

const END_OF_TRACK = [0, 0xff, 0x2f, 0];

function chunk(type: string, data: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(8 + data.length);
  bytes.set(new TextEncoder().encode(type));
  bytes.set(uint32(data.length), 4);
  bytes.set(data, 8);
  return bytes;
}

/** One track; the events may come in any order and keep theirs within one tick and rank. */
function encodeTrack(events: readonly MidiEvent[]): Uint8Array {
  const data: number[] = [];
  let last = 0;
  for (const { tick, bytes } of events.toSorted((a, b) => a.tick - b.tick || a.rank - b.rank)) {
    // Byte by byte: a long title has more than one call can take.
    for (const byte of encodeVlq(tick - last)) data.push(byte);
    for (const byte of bytes) data.push(byte);
    last = tick;
  }
  data.push(...END_OF_TRACK);
  return chunk("MTrk", data);
}

/** A Standard MIDI File of format 1. */
export function encodeSmf(tracks: readonly (readonly MidiEvent[])[]): Uint8Array {
  const header = chunk("MThd", [...uint16(1), ...uint16(tracks.length), ...uint16(TICKS_PER_QUARTER)]);
  const chunks = [header, ...tracks.map(encodeTrack)];
  const file = new Uint8Array(chunks.reduce((length, bytes) => length + bytes.length, 0));
  let end = 0;
  for (const bytes of chunks) {
    file.set(bytes, end);
    end += bytes.length;
  }
  return file;
}
