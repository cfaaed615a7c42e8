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
  /** The ends of the notes that sound on from others. From the last one back, so that each finds its next. */
  const tiedEnds = new Map<PlacedNote, number>();
  const tiedEnd = ({ next }: PlacedNote): number | undefined =>
    next && next.struck !== next ? tiedEnds.get(next) : undefined;
  for (const note of notes.flat().reverse()) {
    if (note.struck === note) continue;
    const { rawStartTick, playbackTicks } = note.placed;
    const damped = dampedTicks(note, playbackTicks, tempoAt);
    const end = damped === null ? tiedEnd(note) : undefined;
    tiedEnds.set(note, end ?? rawStartTick + (damped ?? playbackTicks));
  }

  return (index, note) => {
    const { onsetTick, playTicks } = note.placed;
    const damped = dampedTicks(note, playTicks, tempoAt);
    if (damped !== null) {
      const end = onsetTick + damped;
      return { own: end, tied: end, ringing: end };
    }
    const own = onsetTick + playTicks;
    const tied = Math.max(onsetTick, tiedEnd(note) ?? own);
    const rings = autoLetRing || note.note.isLetRing;
    return { own, tied, ringing: rings ? Math.max(tied, ringEnd(line, index, note)) : tied };
  };
}

/** How long a note sounds that is stopped early; null for all others. */
function dampedTicks({ note, placed }: PlacedNote, playTicks: number, tempoAt: TempoAt): number | null {
  if (note.isStaccato && !note.isDead && !note.isPalmMute) return Math.floor(playTicks / 2);
  if (!note.isDead && !note.isPalmMute) return null;
  const millis = note.isDead ? DEAD_NOTE_MS : PALM_MUTE_MS;
  const ticks = Math.round((millis * tempoAt(placed.rawStartTick) * TICKS_PER_QUARTER) / 60_000);
  return Math.min(ticks, playTicks);
}

/** A note rings until a rest or the next note on its string, but no longer than a bar. */
function ringEnd(line: readonly PlacedBeat[], index: number, { note, placed }: PlacedNote): number {
  const longest = placed.rawStartTick + placed.barDurationTicks;
  let end = placed.onsetTick + placed.playTicks;
  for (let later = index + 1; later < line.length && end < longest; later += 1) {
    const { beat, rawStartTick, playbackTicks } = line[later]!;
    const isStopped = note.string !== undefined && beat.notes.some(({ string }) => string === note.string);
    if (beat.isRest || isStopped) break;
    end = Math.min(rawStartTick + playbackTicks, longest);
  }
  return end;
}
