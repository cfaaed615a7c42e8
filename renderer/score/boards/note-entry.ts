import {
  type BarModel,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type GraceNoteModel,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepNotes,
  keyOf,
  type NoteModel,
  notesOfBar,
  pitchOfKey,
  remember,
  type SongModel,
  staffKeyAt,
  type TrackModel,
} from "@quavrelle/model";
import { useStore } from "zustand";
import {
  addPercussionNote,
  addPitchedNote,
  deleteGrace,
  deleteNoteAt,
  enterFret,
  inInputLength,
  scoreStore,
  setGraceArticulation,
  setGracePitch,
  trailingScore,
} from "../../editing/index.ts";
import { playbackStore } from "../../state/index.ts";

/*
 * What a click on an instrument writes at the cursor: the note, or, when it is there already, its removal.
 * A rest becomes a note of the palette's length, as it does when a fret is typed. Nothing while the music plays.
 */

/** The cursor goes to the string. */
export function toggleFret(string: number, fret: number): void {
  if (isPlaying()) return;
  const { model, selection } = scoreStore.getState();
  const focus = { ...selection.focus, string };
  const index = notesAtCursor(model, focus).findIndex((note) => note.string === string && note.fret === fret);
  // From selected beats the cursor first comes to this one: only there can any string be chosen.
  scoreStore.setSelection(collapseTo(selection.focus));
  scoreStore.setSelection(collapseTo(focus));
  if (index < 0) scoreStore.apply(enterFret(fret));
  else scoreStore.apply(getGrace(model, focus) ? deleteGrace() : deleteNoteAt(focus, index));
}

export const toggleDrum = (articulation: number): void =>
  toggleNote(
    (note) => note.articulation === articulation,
    (focus) => addPercussionNote(focus, articulation),
    setGraceArticulation(articulation),
  );

/** Writes the note that sounds the key, whatever the track makes of it. */
export function toggleKey(midi: number): void {
  const { model, selection } = scoreStore.getState();
  const track = model.tracks[selection.focus.trackIndex]!;
  const { octave, tone } = pitchOfKey(midi, track);
  toggleNote(
    (note) => keyOf(note, track) === midi,
    (focus) => addPitchedNote(focus, octave, tone),
    setGracePitch(octave, tone),
  );
}

/** A grace note under the cursor takes on the drum or key. */
function toggleNote(
  isMeant: (note: NoteModel | GraceNoteModel) => boolean,
  add: (focus: CursorPosition) => EditCommand,
  changeGrace: EditCommand,
): void {
  if (isPlaying()) return;
  const { model, selection } = scoreStore.getState();
  const { focus } = selection;
  const index = notesAtCursor(model, focus).findIndex(isMeant);
  if (getGrace(model, focus)) scoreStore.apply(index >= 0 ? deleteGrace() : changeGrace);
  else scoreStore.apply(index >= 0 ? deleteNoteAt(focus, index) : inInputLength(add));
}

const isPlaying = () => playbackStore.getState().isPlaying;

/** The notes that fret entry changes: those of the grace note under the cursor, or of its beat. */
export function notesAtCursor(
  song: SongModel,
  focus: CursorPosition,
): readonly (NoteModel | GraceNoteModel)[] {
  const grace = getGrace(song, focus);
  return grace ? graceStepNotes(grace, graceIndexOf(focus)) : (getBeat(song, focus)?.notes ?? NO_NOTES);
}

/**
 * One figure for each of the notes that a click changes; notes without one are left out. None while the music plays:
 * the instruments then show what sounds.
 */
export function useBeatNotes(
  figureOf: (note: NoteModel | GraceNoteModel) => number | undefined,
): ReadonlySet<number> {
  const isShown = useStore(playbackStore, (state) => !state.isPlaying);
  const notes = useStore(trailingScore, ({ model, selection }) =>
    isShown ? notesAtCursor(model, selection.focus) : NO_NOTES,
  );
  return new Set(notes.flatMap((note) => figureOf(note) ?? []));
}

const NO_NOTES: readonly NoteModel[] = [];

/** Whether the staff's key at the cursor has flats: the names of its black keys then have, too. */
export const useHasFlats = (): boolean =>
  useStore(
    trailingScore,
    ({ model, selection }) => (staffKeyAt(model, selection.focus)?.accidentals ?? 0) < 0,
  );

/** Found once for each bar: after an edit only the new ones are searched. */
const highestFretOfBar = remember((bar: BarModel) =>
  Math.max(0, ...notesOfBar(bar).map((note) => note.fret ?? 0)),
);

const pitchesOfBar = remember(
  (bar: BarModel) => new Set(notesOfBar(bar).flatMap((note) => keyOf(note, {}) ?? [])),
);

/** 0 when nothing is fretted. */
export const highestFretOf = (track: TrackModel): number => Math.max(0, ...track.bars.map(highestFretOfBar));

/** The keys that all notes of the track sound. */
export const keysOf = ({ bars, transposition = 0 }: TrackModel): ReadonlySet<number> =>
  new Set(bars.flatMap((bar) => [...pitchesOfBar(bar)].map((pitch) => pitch - transposition)));
