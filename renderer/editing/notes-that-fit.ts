import {
  type BeatModel,
  compact,
  type GraceNoteModel,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepNotes,
  isIntegerInRange,
  isStringGraceNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  noteIdentityKey,
  type Selection,
  type SongModel,
  type StringGraceNoteModel,
  type StringNoteModel,
  type TrackKind,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";

/*
 * Which notes fit where: every kind of track has its own, and a beat holds one for each string, key or drum.
 */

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
  isIntegerInRange(octave, 0, 10) && isIntegerInRange(tone, 0, 11) && midiNumberOf({ octave, tone }) <= 127;

/** Whether one of the notes is on the string, key or drum that the note needs. */
export const isTaken = (notes: readonly NoteModel[], note: NoteModel): boolean =>
  notes.some((other) => noteIdentityKey(other) === noteIdentityKey(note));

/** The beat with one more note; it is no rest and no dead slap any more. The very same beat when the note's place is taken. */
export const appendNote = (beat: BeatModel, note: NoteModel): BeatModel =>
  isTaken(beat.notes, note)
    ? beat
    : compact<BeatModel>({
        ...beat,
        isRest: undefined,
        deadSlapped: undefined,
        notes: [...beat.notes, note],
      });

/** Which of the grace notes that sound together is shown and edited: the one on the cursor's string, else the first. */
export const graceNoteOnString = (
  notes: readonly GraceNoteModel[],
  string: number,
): GraceNoteModel | undefined => notes.find((note) => note.string === string) ?? notes[0];

/** The grace note under the cursor, or the beat's note on the cursor's string. Null off string tracks. */
export function stringNoteAtCursor(
  model: SongModel,
  { focus }: Selection,
): StringNoteModel | StringGraceNoteModel | null {
  if (focus.isGrace) {
    const grace = getGrace(model, focus);
    const note = grace && graceNoteOnString(graceStepNotes(grace, graceIndexOf(focus)), focus.string);
    return note && isStringGraceNote(note) ? note : null;
  }
  const notes = getBeat(model, focus)?.notes.filter(isStringNote) ?? [];
  return notes.find((note) => note.string === focus.string) ?? null;
}
