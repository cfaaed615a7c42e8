import {
  type BeatAddress,
  type BeatModel,
  barCapacityTicks,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  createRestBeat,
  type Dots,
  dynamicsAt,
  dynamicsOfNewNote,
  type EditCommand,
  type EditState,
  type GraceNoteModel,
  getBeat,
  heldGraceNote,
  isCollapsed,
  isExemptBar,
  isIntegerInRange,
  isPercussionNote,
  isPitchedNote,
  isPlayableString,
  leadingVoice,
  MAX_FRET,
  mapGraceStepNotes,
  mapRecords,
  type NoteModel,
  type NoteValue,
  noteIdentityKey,
  removeAt,
  replaceAt,
  restsToFillBar,
  type SongModel,
  type StringNoteModel,
  showsStrings,
  simileMarkAt,
  timeSignatureAt,
  updateBeat,
  updateVoice,
  withField,
  withTrueTies,
} from "@quavrelle/model";
import { asRest, deleteSilentVoice, withLength } from "./beats.ts";
import { deleteGrace, setGraceFret } from "./grace-notes.ts";
import { appendNote, isTaken, isValidArticulation, isValidPitch, trackAt } from "./notes-that-fit.ts";
import { endPickupBefore } from "./rests.ts";
import { setSimileMark, withoutSelectedSimiles } from "./similes.ts";
import {
  asDeed,
  changeFocusedBeat,
  editResult,
  forEachBeatInRange,
  keyOfPlace,
  startOfSelection,
} from "./steps.ts";
import { marksOfChord } from "./techniques.ts";
import { soundStart } from "./ties.ts";

/*
 * Notes are entered, changed and deleted.
 */

/**
 * Puts the fret on the cursor's string: a rest becomes a note, a chord gains one, and a note that is there moves with all its
 * techniques and all that it is tied to. The length is for rests only. Frets typed at one place in quick succession make one
 * step of the history. On a grace note it changes that one.
 */
export const setFret =
  (fret: number, duration?: NoteValue, dots?: Dots): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    if (focus.isGrace) return setGraceFret(fret)(state);
    const track = state.model.tracks[focus.trackIndex];
    if (!isIntegerInRange(fret, 0, MAX_FRET) || !track || !isPlayableString(track, focus.string)) return null;
    const present = getBeat(state.model, focus)?.notes.find((note) => note.string === focus.string);
    const target = present ? soundStart(state.model, focus, present) : focus;
    const song = withMaterializedVoice(state.model, focus, duration, dots);
    const heard = getBeat(withTrueTies(state.model), target)?.notes.find(
      ({ string }) => string === focus.string,
    );
    const model = updateBeat(song, target, (beat) =>
      withFret(
        beat.isRest ? withLength(asLoudAsBefore(song, focus, beat), duration, dots) : beat,
        { string: focus.string, fret },
        heard?.tiedToPrevious === true,
      ),
    );
    const result = editResult(state, model, "command.setFret", `fret:${keyOfPlace(focus)}`);
    return asDeed(state, result, { fret }, present && { fret: present.fret });
  };

/** The rest in the dynamics that its first note gets. */
function asLoudAsBefore(song: SongModel, address: BeatAddress, rest: BeatModel): BeatModel {
  const level = dynamicsOfNewNote(song, address);
  const { trackIndex, voiceIndex } = leadingVoice(song, address);
  const isLed = trackIndex !== address.trackIndex || voiceIndex !== address.voiceIndex;
  // Unsaid, it would be that of another voice.
  const isNamed = level !== "f" || (isLed && dynamicsAt(song, address) !== "f");
  return withField(withField(rest, "chosenDynamics", null), "dynamics", isNamed ? level : null);
}

/** A note that is struck stays so, also where its tie leads nowhere until then. */
function withFret(beat: BeatModel, { string, fret }: StringNoteModel, isHeld: boolean): BeatModel {
  const index = beat.notes.findIndex((note) => note.string === string);
  const present = beat.notes[index];
  if (!present) return withNote(beat, { string, fret });
  const moved = withField(present, "fret", fret);
  const heard = withField(beat, "deadSlapped", null);
  if (moved === present) return heard;
  const grace = present.tiedToPrevious && heldGraceNote(beat, present);
  const sounding = grace ? withGraceFret(heard, grace, fret) : heard;
  const typed = isHeld ? moved : withField(moved, "tiedToPrevious", null);
  return { ...sounding, notes: replaceAt(beat.notes, index, typed) };
}

const withGraceFret = (beat: BeatModel, note: GraceNoteModel, fret: number): BeatModel =>
  withField(
    beat,
    "grace",
    mapGraceStepNotes(beat.grace!, (notes) =>
      mapRecords(notes, (other) => (other === note ? withField(other, "fret", fret) : other)),
    ),
  );

/**
 * A voice without beats, be it in its bar or not, gets a rest to write on and further rests that fill its bar. The very same
 * song when the position is not the start of such a voice.
 */
export function withMaterializedVoice(
  model: SongModel,
  position: CursorPosition,
  duration: NoteValue = "quarter",
  dots?: Dots,
): SongModel {
  const { barIndex, beatIndex } = position;
  return updateVoice(model, position, (voice) => {
    const signature = timeSignatureAt(model.masterBars, barIndex);
    if (voice.beats.length > 0 || beatIndex !== 0 || !signature) return voice;
    const first = withLength(createRestBeat(duration), duration, dots);
    const missing = isExemptBar(model.masterBars[barIndex])
      ? []
      : restsToFillBar(beatDurationTicks(first) - barCapacityTicks(signature));
    return { ...voice, beats: [first, ...missing.map(createRestBeat)] };
  });
}

/** Does nothing when the beat has that drum already. */
export const addPercussionNote =
  (address: BeatAddress, articulation: number): EditCommand =>
  (state) => {
    const track = trackAt(state.model, address, "percussion");
    return track && isValidArticulation(track, articulation)
      ? addNote(state, address, { articulation })
      : null;
  };

/** Does nothing when the beat has that key already. */
export const addPitchedNote =
  (address: BeatAddress, octave: number, tone: number): EditCommand =>
  (state) =>
    trackAt(state.model, address, "pitched") && isValidPitch(octave, tone)
      ? addNote(state, address, { octave, tone })
      : null;

const addNote = (state: EditState, address: BeatAddress, note: NoteModel): CommandResult | null =>
  editResult(
    state,
    updateBeat(state.model, address, (beat) =>
      withNote(beat.isRest ? asLoudAsBefore(state.model, address, beat) : beat, note),
    ),
    "command.addNote",
  );

/** The beat with one more note, which is struck as the rest of the chord is. */
const withNote = (beat: BeatModel, note: NoteModel): BeatModel =>
  appendNote(beat, { ...note, ...marksOfChord(beat.notes) });

/**
 * What Delete does: removes the note or grace note under the cursor, or all notes of a range, on whose first beat the cursor
 * then stands. A further voice that is silent goes itself. Of a bar that repeats others, only the sign goes: no note is seen.
 */
export const deleteNote = (): EditCommand => (state) => {
  const { selection } = state;
  if (!isCollapsed(selection)) {
    const start = startOfSelection(selection);
    const deleted = endPickupBefore(state, deleteBeatsInRange(state)) ?? deleteSilentVoice(state);
    return { model: state.model, label: "command.deleteSelection", ...deleted, selection: start };
  }
  if (selection.focus.isGrace) return deleteGrace()(state);
  const { trackIndex, barIndex } = selection.focus;
  const { bars = [] } = state.model.tracks[trackIndex] ?? {};
  if (simileMarkAt(bars, barIndex)) return setSimileMark(null)(state);
  return endPickupBefore(state, deleteNoteAtCursor(state)) ?? deleteSilentVoice(state);
};

/** Removes the note on the cursor's string, or the whole chord where the page shows no strings. */
function deleteNoteAtCursor(state: EditState): CommandResult | null {
  const { focus } = state.selection;
  const track = state.model.tracks[focus.trackIndex];
  if (track && !showsStrings(track)) {
    const result = deleteBeatsInRange(state);
    return result && { ...result, label: "command.deleteNote" };
  }
  return changeFocusedBeat(state, "command.deleteNote", (beat) =>
    withoutNote(
      beat,
      beat.notes.findIndex((note) => note.string === focus.string),
    ),
  );
}

/** Makes rests of all selected beats, and of what bars repeat there. */
function deleteBeatsInRange(state: EditState): CommandResult | null {
  const label = "command.deleteSelection";
  const deleted = forEachBeatInRange(state, label, asRest)?.model ?? state.model;
  return editResult(state, withoutSelectedSimiles(state, deleted), label);
}

/** A bar that repeated others shows the notes that are left. */
export const deleteNoteAt =
  (place: CursorPosition, noteIndex: number): EditCommand =>
  (state) => {
    const there = { ...state, selection: collapseTo(place) };
    const deleted = updateBeat(state.model, place, (beat) => withoutNote(beat, noteIndex));
    const model = deleted === state.model ? deleted : withoutSelectedSimiles(there, deleted);
    return endPickupBefore(there, editResult(state, model, "command.deleteNote"));
  };

/** A beat that loses its last note becomes a mere rest, as does a dead slap. The very same beat when there is no such note. */
function withoutNote(beat: BeatModel, noteIndex: number): BeatModel {
  if (beat.isRest) return asRest(beat);
  if (!beat.notes[noteIndex]) return beat;
  return beat.notes.length === 1 ? asRest(beat) : { ...beat, notes: removeAt(beat.notes, noteIndex) };
}

/*
 * Another drum or key for a note that keeps its techniques; a key takes along all that it is tied to. Neither applies
 * when the beat has that drum or key already.
 */

export const setNoteArticulation =
  (address: BeatAddress, noteIndex: number, articulation: number): EditCommand =>
  (state) => {
    const track = trackAt(state.model, address, "percussion");
    if (!track || !isValidArticulation(track, articulation)) return null;
    const model = replaceNote(state.model, address, noteIndex, (note) =>
      isPercussionNote(note) && note.articulation !== articulation ? { ...note, articulation } : note,
    );
    return editResult(state, model, "command.setArticulation");
  };

export const setNotePitch =
  (address: BeatAddress, noteIndex: number, octave: number, tone: number): EditCommand =>
  (state) => {
    if (!trackAt(state.model, address, "pitched") || !isValidPitch(octave, tone)) return null;
    const chord = getBeat(state.model, address)?.notes ?? [];
    const played = chord[noteIndex];
    const isFree = ({ notes }: Pick<BeatModel, "notes">) => !isTaken(notes, { octave, tone });
    if (!played || !isFree({ notes: chord })) return null;
    const start = soundStart(state.model, address, played, isFree);
    const first = getBeat(state.model, start)!.notes.findIndex(
      (note) => noteIdentityKey(note) === noteIdentityKey(played),
    );
    const model = replaceNote(state.model, start, first, (note) =>
      isPitchedNote(note) && !(note.octave === octave && note.tone === tone)
        ? { ...note, octave, tone }
        : note,
    );
    return editResult(state, model, "command.setPitch");
  };

const replaceNote = (
  model: SongModel,
  address: BeatAddress,
  noteIndex: number,
  change: (note: NoteModel) => NoteModel,
): SongModel =>
  updateBeat(model, address, (beat) => {
    const note = beat.notes[noteIndex];
    const changed = note && change(note);
    if (!changed || changed === note) return beat;
    if (isTaken(removeAt(beat.notes, noteIndex), changed)) return beat;
    return { ...beat, notes: replaceAt(beat.notes, noteIndex, changed) };
  });
