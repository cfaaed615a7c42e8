import { TICKS_PER_QUARTER } from "@quavrelle/model";
import type { PlacedBeat } from "./placed-beat.ts";
import type { PlacedNote } from "./placed-note.ts";

/** The ticks at which a note would stop sounding. */
export interface SoundingEnds {
  /** With its own beat. */
  readonly own: number;
  /** With the last note that it is tied or slid to. */
  readonly tied: number;
  /** When it may also ring on. */
  readonly ringing: number;
}

type TempoAt = (tick: number) => number;

const DEAD_NOTE_MS = 30;
const PALM_MUTE_MS = 80;

/** Says how long the notes of one line sound; `notes` are those of each beat. */
export function createSoundingEnds(
  line: readonly PlacedBeat[],
  notes: readonly (readonly PlacedNote[])[],
  tempoAt: TempoAt,
  autoLetRing: boolean,
): (index: number, note: PlacedNote) => SoundingEnds {
  const tiedEnds = new Map<PlacedNote, number>();
  // From the last one back, so that each finds the end of the next.
  for (const note of notes.flat().reverse()) {
    const soundsOn = !isDamped(note) && note.next?.origin;
    tiedEnds.set(note, soundsOn ? tiedEnds.get(note.next!)! : ownEnd(note, tempoAt));
  }
  return (index, note) => {
    const tied = Math.max(note.placed.startTick, tiedEnds.get(note)!);
    const rings = !isDamped(note) && (autoLetRing || note.note.isLetRing);
    const ringing = rings ? Math.max(tied, ringEnd(line, index, note)) : tied;
    return { own: ownEnd(note, tempoAt), tied, ringing };
  };
}

/** Whether the note is stopped early, whatever it is tied to. */
const isDamped = ({ note }: PlacedNote): boolean =>
  (note.isDead || note.isPalmMute || note.isStaccato) === true;

function ownEnd({ note, placed: { startTick, playTicks } }: PlacedNote, tempoAt: TempoAt): number {
  if (note.isDead || note.isPalmMute) {
    const millis = note.isDead ? DEAD_NOTE_MS : PALM_MUTE_MS;
    const ticks = Math.round((millis * tempoAt(startTick) * TICKS_PER_QUARTER) / 60_000);
    return startTick + Math.min(ticks, playTicks);
  }
  return startTick + (note.isStaccato ? Math.floor(playTicks / 2) : playTicks);
}

/** A note rings until a rest or the next note on its string, but no longer than a bar. */
function ringEnd(line: readonly PlacedBeat[], index: number, { note, placed }: PlacedNote): number {
  const longest = placed.startTick + placed.barDurationTicks;
  let end = placed.startTick + placed.playTicks;
  for (let later = index + 1; later < line.length && end < longest; later += 1) {
    const { beat, startTick, playTicks } = line[later]!;
    const isStopped = note.string !== undefined && beat.notes.some(({ string }) => string === note.string);
    if (beat.isRest || isStopped) break;
    end = Math.min(startTick + playTicks, longest);
  }
  return end;
}
