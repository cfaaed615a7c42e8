import type { BarModel, BeatModel, NoteValue, PitchedNoteModel } from "@quavrelle/model";
import { pitchOfMidi } from "@quavrelle/model";
import type { BeatExtras } from "./strings.ts";

type PitchedExtras = Omit<PitchedNoteModel, "octave" | "tone">;

/** The note of a MIDI number: 60 is middle C. */
const pitchedNote = (midi: number, extras?: PitchedExtras): PitchedNoteModel => ({
  ...pitchOfMidi(midi),
  ...extras,
});

export const keysBeat = (
  midis: readonly number[],
  duration: NoteValue,
  extras?: PitchedExtras,
  beatExtras?: BeatExtras,
): BeatModel => ({
  duration,
  ...beatExtras,
  notes: midis.toSorted((a, b) => a - b).map((midi) => pitchedNote(midi, extras)),
});

/** The bar with the sustain pedal down until shortly before its end. */
export const sustained = (bar: BarModel): BarModel => ({
  ...bar,
  sustainPedals: [
    { position: 0, type: "down" },
    { position: 0.875, type: "up" },
  ],
});
