import type { BarModel, BeatModel, NoteValue, PitchedNoteModel } from "@quavrelle/model";
import type { BeatExtras } from "./strings.ts";

type PitchedExtras = Omit<PitchedNoteModel, "octave" | "tone">;

/** The note of a MIDI number: 60 is middle C. */
function pitchedNote(midi: number, extras?: PitchedExtras): PitchedNoteModel {
  const octave = Math.floor(midi / 12);
  return { octave, tone: midi - 12 * octave, ...extras };
}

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
