import type { PlayedNote, PlayedSlide, PlayedTrack } from "../performance/played-track.ts";
import { clamp7 } from "./bytes.ts";
import type { ChannelAllocation } from "./channels.ts";
import { type MidiEvent, noteOff, noteOn } from "./events.ts";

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
export function noteEvents(
  { notes, slides }: PlayedTrack,
  { primary, secondary = primary }: ChannelAllocation,
  tickShift: number,
): readonly MidiEvent[] {
  const slidesOf = new Map<PlayedNote, PlayedSlide[]>();
  for (const slide of slides) slidesOf.set(slide.note, [...(slidesOf.get(slide.note) ?? []), slide]);
  const written = notes
    .flatMap((note) => {
      const channel = note.notated.isPitchControlled ? secondary : primary;
      return legsOf(note, slidesOf.get(note) ?? [], channel, tickShift);
    })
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
