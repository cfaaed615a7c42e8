import { clamp, isIntegerInRange, TICKS_PER_QUARTER, type TimeSignature } from "@quavrelle/model";
import { WHEEL_CENTRE, WHEEL_SEMITONES } from "../pitch-wheel.ts";

/** An event of a track. Its `bytes` don't tell when it is due. */
export interface MidiEvent {
  readonly tick: number;
  /** The order within one tick. */
  readonly rank: number;
  readonly bytes: readonly number[];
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

const END_OF_TRACK = [0, 0xff, 0x2f, 0];

function chunk(type: string, data: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(8 + data.length);
  bytes.set(new TextEncoder().encode(type));
  bytes.set(uint32(data.length), 4);
  bytes.set(data, 8);
  return bytes;
}

const META = 0;
const PROGRAM = 1;
const CONTROL = 2;
const PITCH_BEND = 3;
const NOTE_OFF = 4;
const NOTE_ON = 5;

export const trackName = (text: string): MidiEvent => meta(0, 0x03, new TextEncoder().encode(text));

export function tempoEvent(tick: number, bpm: number): MidiEvent {
  if (!(bpm > 0 && Number.isFinite(bpm))) throw new Error(`Invalid tempo: ${bpm} bpm`);
  const microseconds = clamp(Math.round(60_000_000 / bpm), 1, 0xffffff);
  return meta(tick, 0x51, [microseconds >>> 16, (microseconds >>> 8) & 0xff, microseconds & 0xff]);
}

/** The metre itself, or the one whose bars are most nearly as long where the format has no way to tell it. */
export function timeSignatureEvent(tick: number, metre: TimeSignature): MidiEvent {
  const { numerator, denominator } = canTell(metre) ? metre : nearestMetre(metre);
  return meta(tick, 0x58, [numerator, Math.log2(denominator), 24, 8]);
}

/** Numerators take a byte. */
export const LARGEST_NUMERATOR = 255;

/** Denominators are powers of 2. */
const canTell = ({ numerator, denominator }: TimeSignature): boolean =>
  numerator <= LARGEST_NUMERATOR && Number.isInteger(Math.log2(denominator));

function nearestMetre({ numerator, denominator }: TimeSignature): TimeSignature {
  const length = numerator / denominator;
  const metres = [1, 2, 4, 8, 16, 32].map((notes) => ({
    numerator: clamp(Math.round(length * notes), 1, LARGEST_NUMERATOR),
    denominator: notes,
  }));
  const distance = (metre: TimeSignature) => Math.abs(metre.numerator / metre.denominator - length);
  return metres.reduce((best, metre) => (distance(metre) < distance(best) ? metre : best));
}

const meta = (tick: number, type: number, data: Iterable<number>): MidiEvent => {
  const bytes = [...data];
  return { tick, rank: META, bytes: [0xff, type, ...encodeVlq(bytes.length), ...bytes] };
};

export const programChange = (tick: number, channel: number, program: number): MidiEvent => ({
  tick,
  rank: PROGRAM,
  bytes: [0xc0 | channel, clamp7(program)],
});

/** Selects the bend range, sets it, and selects nothing again. */
const BEND_RANGE_CONTROLS = [
  [101, 0],
  [100, 0],
  [6, WHEEL_SEMITONES],
  [38, 0],
  [101, 127],
  [100, 127],
] as const;

/** The channel's program, and how far its wheel bends. */
export const channelSetup = (channel: number, program: number): readonly MidiEvent[] => [
  programChange(0, channel, program),
  ...BEND_RANGE_CONTROLS.map(([controller, value]) => ({
    tick: 0,
    rank: CONTROL,
    bytes: [0xb0 | channel, controller, value],
  })),
];

export function pitchBend(tick: number, channel: number, wheel: number): MidiEvent {
  const value = clamp(Math.round(wheel), 0, 2 * WHEEL_CENTRE - 1);
  return { tick, rank: PITCH_BEND, bytes: [0xe0 | channel, value & 0x7f, value >>> 7] };
}

export const noteOff = (tick: number, channel: number, key: number): MidiEvent => ({
  tick,
  rank: NOTE_OFF,
  bytes: [0x80 | channel, key, 0],
});

export const noteOn = (tick: number, channel: number, key: number, velocity: number): MidiEvent => ({
  tick,
  rank: NOTE_ON,
  bytes: [0x90 | channel, key, clamp(Math.round(velocity), 1, 127)],
});

/** What a data byte can hold. */
export const clamp7 = (value: number): number => clamp(Math.round(value), 0, 127);

type Bytes = readonly number[];

const uint32 = (value: number): Bytes =>
  [value >>> 24, value >>> 16, value >>> 8, value].map((byte) => byte & 0xff);

const uint16 = (value: number): Bytes => [(value >>> 8) & 0xff, value & 0xff];

/** A variable-length quantity: groups of seven bits, all but the last marked. Throws beyond the four that there may be. */
function encodeVlq(value: number): Bytes {
  if (!isIntegerInRange(value, 0, 2 ** 28 - 1))
    throw new Error(`A MIDI file can't hold the length ${value}.`);
  const bytes = [value % 128];
  for (let rest = Math.floor(value / 128); rest > 0; rest = Math.floor(rest / 128)) {
    bytes.unshift(0x80 | (rest % 128));
  }
  return bytes;
}
