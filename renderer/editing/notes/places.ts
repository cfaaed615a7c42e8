import {
  isIntegerInRange,
  isPitchedNote,
  type NoteModel,
  type PitchedNoteModel,
  type SongModel,
  type TrackKind,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";

/** The track, if it holds notes of that kind. */
export function trackAt(
  model: SongModel,
  { trackIndex }: { readonly trackIndex: number },
  kind: TrackKind,
): TrackModel | undefined {
  const track = model.tracks[trackIndex];
  return track && trackKind(track) === kind ? track : undefined;
}

/** Whether the track's drum kit has an entry of that index. */
export const isValidArticulation = (track: TrackModel, index: number): boolean =>
  isIntegerInRange(index, 0, (track.percussionArticulations?.length ?? Number.POSITIVE_INFINITY) - 1);

/** Whether there is such a key, up to the highest MIDI note. */
export const isValidPitch = (octave: number, tone: number): boolean =>
  isIntegerInRange(octave, 0, 10) && isIntegerInRange(tone, 0, 11) && octave * 12 + tone <= 127;

export const hasArticulation = (notes: readonly NoteModel[], index: number): boolean =>
  notes.some((note) => note.articulation === index);

export const hasPitch = (notes: readonly NoteModel[], octave: number, tone: number): boolean =>
  notes.some((note) => isPitchedNote(note) && midiNumberOf(note) === octave * 12 + tone);

const midiNumberOf = ({ octave, tone }: PitchedNoteModel): number => octave * 12 + tone;

/** Whether both need the same string, key or drum. A beat holds only one of such notes. */
export const isSamePlace = (a: NoteModel, b: NoteModel): boolean =>
  isPitchedNote(a)
    ? hasPitch([b], a.octave, a.tone)
    : a.string === b.string && a.articulation === b.articulation;
