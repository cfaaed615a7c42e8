import type { BarModel, NoteModel, TrackModel } from "@quavrelle/model";
import { midiOfPitched } from "./note-entry.ts";

/**
 * Remembers what was found in a bar for as long as that bar lives: bars are replaced, never changed, so after
 * an edit only the new ones are searched.
 */
function perBar<Result>(search: (notes: readonly NoteModel[]) => Result): (bar: BarModel) => Result {
  const found = new WeakMap<BarModel, { readonly result: Result }>();
  return (bar) => {
    let entry = found.get(bar);
    if (!entry) {
      const notes = bar.voices.flatMap((voice) => voice.beats.flatMap((beat) => beat.notes));
      entry = { result: search(notes) };
      found.set(bar, entry);
    }
    return entry.result;
  };
}

const highestFretOfBar = perBar((notes) => Math.max(0, ...notes.map((note) => note.fret ?? 0)));

const pitchesOfBar = perBar((notes) => new Set(notes.flatMap((note) => midiOfPitched(note) ?? [])));

/** 0 when nothing is fretted. */
export const highestFretOf = (track: TrackModel): number => Math.max(0, ...track.bars.map(highestFretOfBar));

/** The MIDI numbers of all keyboard notes of the track. */
export const pitchesOf = (track: TrackModel): ReadonlySet<number> =>
  new Set(track.bars.flatMap((bar) => [...pitchesOfBar(bar)]));
