import { type BarModel, type NoteModel, remember, type TrackModel } from "@quavrelle/model";
import { midiOfPitched } from "./note-entry.ts";

const notesOf = ({ voices }: BarModel): readonly NoteModel[] =>
  voices.flatMap(({ beats }) => beats.flatMap(({ notes }) => notes));

/** Found once for each bar: after an edit only the new ones are searched. */
const highestFretOfBar = remember((bar: BarModel) =>
  Math.max(0, ...notesOf(bar).map((note) => note.fret ?? 0)),
);

const pitchesOfBar = remember(
  (bar: BarModel) => new Set(notesOf(bar).flatMap((note) => midiOfPitched(note) ?? [])),
);

/** 0 when nothing is fretted. */
export const highestFretOf = (track: TrackModel): number => Math.max(0, ...track.bars.map(highestFretOfBar));

/** The MIDI numbers of all keyboard notes of the track. */
export const pitchesOf = (track: TrackModel): ReadonlySet<number> =>
  new Set(track.bars.flatMap((bar) => [...pitchesOfBar(bar)]));
