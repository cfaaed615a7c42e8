import {
  getBeat,
  graceIndexOf,
  graceStepNotes,
  graceStepsOf,
  isStringNote,
  type NoteModel,
  nextBeat,
  prevBeat,
  type SongModel,
  type StringNoteModel,
} from "@quavrelle/model";
import type { SoundingAddress } from "@quavrelle/sequence";

/** A note on a string, and the beat or step of grace notes that it stands in. */
export interface FrettedPlace {
  readonly address: SoundingAddress;
  readonly note: StringNoteModel;
}

const onString = (notes: readonly NoteModel[], string: number): StringNoteModel | undefined =>
  notes.filter(isStringNote).find((note) => note.string === string);

/** The notes of a beat, or of one step of its grace notes. */
export function notesAt(song: SongModel, address: SoundingAddress): readonly NoteModel[] {
  const beat = getBeat(song, address);
  if (!address.isGrace) return beat?.notes ?? [];
  return beat?.grace ? graceStepNotes(beat.grace, graceIndexOf(address)) : [];
}

/** The next note on the same string of the voice, also over bar lines; null when there is none. */
export function nextOnString(
  song: SongModel,
  { address, note: { string } }: FrettedPlace,
): FrettedPlace | null {
  const { isGrace, graceIndex: _, ...main } = address;
  if (isGrace) {
    const steps = graceStepsOf(getBeat(song, main)?.grace);
    for (let graceIndex = graceIndexOf(address) + 1; graceIndex < steps.length; graceIndex += 1) {
      const note = onString(steps[graceIndex]!, string);
      if (note) return { address: { ...main, isGrace, graceIndex }, note };
    }
  }
  for (let place = isGrace ? main : nextBeat(song, main); place; place = nextBeat(song, place)) {
    const note = onString(getBeat(song, place)!.notes, string);
    if (note) return { address: place, note };
  }
  return null;
}

/** The note before it on the same string of the same bar; undefined when there is none. */
export function previousOnString(
  song: SongModel,
  { address, note: { string } }: FrettedPlace,
): StringNoteModel | undefined {
  let place = prevBeat<SoundingAddress>(song, address);
  for (; place?.barIndex === address.barIndex; place = prevBeat(song, place)) {
    const note = onString(getBeat(song, place)!.notes, string);
    if (note) return note;
  }
  return undefined;
}
