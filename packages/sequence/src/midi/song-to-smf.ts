import type { SongModel } from "@quavrelle/model";
import { playedSoundChanges } from "../build-document.ts";
import { WHEEL_CENTRE } from "../pitch-wheel.ts";
import {
  type PlayedNote,
  type PlayedSlide,
  type PlayedTrack,
  type SongPerformance,
  songPerformance,
} from "../song-performance.ts";
import { barLinesOf, type Metre } from "./bar-lines.ts";
import {
  channelSetup,
  clamp7,
  encodeSmf,
  type MidiEvent,
  noteOff,
  noteOn,
  pitchBend,
  programChange,
  tempoEvent,
  timeSignatureEvent,
  trackName,
} from "./smf.ts";

/**
 * The song as a Standard MIDI File, written out as it is played. Throws what `songPerformance` throws.
 */
export function encodeMidiExport(song: SongModel): Uint8Array {
  const played = songPerformance(song);
  const { tickShift, metres } = barLinesOf(played);
  const performance = { ...played, tickShift, tempos: fromStart(played, tickShift) };
  const channels = allocateChannels(
    song.tracks.map(({ isPercussion }, trackIndex) => ({
      isPercussion: isPercussion === true,
      needsSecondary: performance.tracks[trackIndex]!.notes.some(({ notated }) => notated.isPitchControlled),
    })),
  );
  return encodeSmf([
    conductor(song, performance, metres),
    ...channels.map((allocation, trackIndex) => trackEvents(song, trackIndex, performance, allocation)),
  ]);
}

/** Silence before the song has its tempo. Grace notes before it are played at their own, as in playback. */
const fromStart = (played: SongPerformance, tickShift: number): SongPerformance["tempos"] =>
  played.tickShift > 0
    ? played.tempos
    : played.tempos.map((point) => (point.tick === 0 ? { ...point, tick: -tickShift } : point));

function conductor(
  { title }: SongModel,
  { tempos, tickShift }: SongPerformance,
  metres: readonly Metre[],
): readonly MidiEvent[] {
  return [
    trackName(title),
    ...tempos.map(({ tick, bpm }) => tempoEvent(Math.round(tick + tickShift), bpm)),
    ...metres.map((metre) => timeSignatureEvent(metre.tick, metre)),
  ];
}

function trackEvents(
  song: SongModel,
  trackIndex: number,
  performance: SongPerformance,
  allocation: ChannelAllocation,
): readonly MidiEvent[] {
  const { name, midiProgram, isPercussion } = song.tracks[trackIndex]!;
  const played = performance.tracks[trackIndex]!;
  const { tickShift } = performance;
  const { primary, secondary } = allocation;
  const melodic = isPercussion ? [] : secondary === undefined ? [primary] : [primary, secondary];
  return [
    trackName(name),
    ...melodic.flatMap((channel) => channelSetup(channel, midiProgram)),
    ...playedSoundChanges(song, trackIndex, performance).flatMap((change) =>
      melodic.map((channel) =>
        programChange(Math.round(change.tick + tickShift), channel, change.midiProgram),
      ),
    ),
    ...bendEvents(played, allocation, tickShift),
    ...noteEvents(played, allocation, tickShift),
  ];
}

/** Which channels a track plays on, counted from 0. */
interface ChannelAllocation {
  readonly primary: number;
  /** For the notes that are bent, so that the wheel leaves the others alone. Absent: they share the primary. */
  readonly secondary?: number;
}

const channelOf = (
  { isPitchControlled }: PlayedNote["notated"],
  { primary, secondary = primary }: ChannelAllocation,
): number => (isPitchControlled ? secondary : primary);

/** General MIDI plays drums on this channel and on no other. */
const DRUM_CHANNEL = 9;
const MELODIC_CHANNELS = Array.from({ length: 16 }, (_, channel) => channel).filter(
  (channel) => channel !== DRUM_CHANNEL,
);

/**
 * Gives every track its channel first, and then a second one to those that bend, as long as there are any left.
 * With more tracks than channels they are shared.
 */
function allocateChannels(
  tracks: readonly { readonly isPercussion: boolean; readonly needsSecondary: boolean }[],
): readonly ChannelAllocation[] {
  let taken = 0;
  const take = (): number => {
    taken += 1;
    return MELODIC_CHANNELS[(taken - 1) % MELODIC_CHANNELS.length]!;
  };
  const primaries = tracks.map(({ isPercussion }) => (isPercussion ? DRUM_CHANNEL : take()));
  return tracks.map(({ isPercussion, needsSecondary }, index) => {
    const primary = primaries[index]!;
    const isGiven = needsSecondary && !isPercussion && taken < MELODIC_CHANNELS.length;
    return isGiven ? { primary, secondary: take() } : { primary };
  });
}

interface MidiNote {
  readonly channel: number;
  readonly key: number;
  readonly start: number;
  end: number;
  velocity: number;
}

/**
 * The notes of a track. A channel sounds each key only once: of notes that start together the longest and the
 * loudest count, and an earlier note ends where the next one begins.
 */
function noteEvents(
  { notes, slides }: PlayedTrack,
  allocation: ChannelAllocation,
  tickShift: number,
): readonly MidiEvent[] {
  const slidesOf = new Map<PlayedNote, PlayedSlide[]>();
  for (const slide of slides) slidesOf.set(slide.note, [...(slidesOf.get(slide.note) ?? []), slide]);
  const written = notes
    .flatMap((note) => legsOf(note, slidesOf.get(note) ?? [], channelOf(note.notated, allocation), tickShift))
    .sort((a, b) => a.start - b.start);

  const sounding = new Map<number, MidiNote>();
  const kept = written.filter((note) => {
    const voice = note.channel * 128 + note.key;
    const before = sounding.get(voice);
    if (before?.start === note.start) {
      before.end = Math.max(before.end, note.end);
      before.velocity = Math.max(before.velocity, note.velocity);
      return false;
    }
    if (before) before.end = Math.min(before.end, note.start);
    sounding.set(voice, note);
    return true;
  });
  return kept.flatMap(({ channel, key, start, end, velocity }) => [
    noteOn(start, channel, key, velocity),
    noteOff(end, channel, key),
  ]);
}

/** A sound that slides to other keys becomes a note for each: files have no other way to tell it. */
function legsOf(
  { start, end, notated }: PlayedNote,
  slides: readonly PlayedSlide[],
  channel: number,
  tickShift: number,
): readonly MidiNote[] {
  const first = Math.round(start + tickShift);
  const last = Math.max(first + 1, Math.round(end + tickShift));
  const arrivals = slides
    .map(({ tick, key }) => ({ tick: Math.round(tick + tickShift), key }))
    .filter(({ tick }) => tick > first && tick < last)
    .sort((a, b) => a.tick - b.tick);
  const legs = [{ tick: first, key: notated.key }, ...arrivals];
  return legs
    .map(({ tick, key }, index) => ({
      channel,
      key: clamp7(key),
      start: tick,
      end: legs[index + 1]?.tick ?? last,
      velocity: notated.velocity,
    }))
    .filter(({ start, end }) => start < end);
}

/** The order within one tick: a curve that ends leaves its mark before notes that start there set theirs. */
const UNDER_WAY = 0;
const CENTRED = 1;
const STARTING = 2;

/**
 * How the pitch wheel moves on the channel of the notes that bend: centred for those that start unbent, and along every
 * bend and whammy bar.
 */
function bendEvents(
  { notes, curves }: PlayedTrack,
  allocation: ChannelAllocation,
  tickShift: number,
): readonly MidiEvent[] {
  const channel = allocation.secondary ?? allocation.primary;
  const centred = notes
    .filter(({ notated }) => notated.centresWheel && channelOf(notated, allocation) === channel)
    .map(({ start }) => ({ tick: start, wheel: WHEEL_CENTRE, order: CENTRED }));
  const drawn = curves.flatMap(({ notated: { points }, shift }) =>
    points.map(({ tick, wheel }) => ({
      tick: tick + shift,
      wheel,
      // Those that start raised do so a tick early.
      order: tick > points[0]!.tick + 1 ? UNDER_WAY : STARTING,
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
