/*
 * Turns loose MIDI numbers into the run of keys to draw. Numbers that can't be used are dropped,
 * the rest is widened to octave bounds, then to the minimum span.
 */
import { isIntegerInRange, midiNoteName, pitchClass } from "@quavrelle/model";

export interface PianoRangeKey {
  readonly midi: number;
  readonly isBlack: boolean;
  readonly name: string;
  readonly isOctaveStart: boolean;
}

export interface PianoRange {
  readonly lowMidi: number;
  readonly highMidi: number;
  /** From low to high. */
  readonly keys: readonly PianoRangeKey[];
  readonly whiteCount: number;
}

const OCTAVE = 12;
const HIGHEST_MIDI = 127;
const MINIMUM_SPAN = 48;
const DEFAULT_LOW = 36;
const BLACK_KEYS = new Set([1, 3, 6, 8, 10]);

const isBlackKey = (midi: number): boolean => BLACK_KEYS.has(pitchClass(midi));

/** The keyboard that holds every one of the notes, in whole octaves, at least four where MIDI has them. */
export function pianoRange(midiNumbers: Iterable<number>, minimumSpan = MINIMUM_SPAN): PianoRange {
  const midis = [...midiNumbers].filter((midi) => isIntegerInRange(midi, 0, HIGHEST_MIDI));
  let low = midis.length > 0 ? OCTAVE * Math.floor(Math.min(...midis) / OCTAVE) : DEFAULT_LOW;
  // The added 1 gives a C at the top its own octave: 83 ends at 84, 84 at 96.
  let high =
    midis.length > 0 ? OCTAVE * Math.ceil((Math.max(...midis) + 1) / OCTAVE) : DEFAULT_LOW + MINIMUM_SPAN;
  // Grows upward while MIDI has room, then downward: 60 alone ends as 60 to 108, 120 alone as 84
  // to 132.
  while (high - low < minimumSpan) {
    if (high + OCTAVE <= HIGHEST_MIDI + 1) high += OCTAVE;
    else if (low >= OCTAVE) low -= OCTAVE;
    else break;
  }
  // `high` counts as a key from here on: 36 to 84 makes 49 keys, with a closing C.
  high = Math.min(HIGHEST_MIDI, high);
  const keys = Array.from({ length: high - low + 1 }, (_, index): PianoRangeKey => {
    const midi = low + index;
    return {
      midi,
      isBlack: isBlackKey(midi),
      name: midiNoteName(midi),
      isOctaveStart: pitchClass(midi) === 0,
    };
  });
  return { lowMidi: low, highMidi: high, keys, whiteCount: keys.filter((key) => !key.isBlack).length };
}
