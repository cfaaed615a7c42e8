/*
 * Turns a beat with a single note into a grace note of the beat that follows, and a grace step
 * back into a beat of its own. Both directions change the grace notes first and the voice's list
 * of beats second, because the second change shifts the beat indices that the first relies on. The
 * cursor is then set to the address that holds in the finished list. A null result means that the
 * conversion does not apply.
 */
import {
  collapseTo,
  compact,
  createRestBeat,
  type EditCommand,
  type GraceNoteModel,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepNotes,
  insertAt,
  isCollapsed,
  isPitchedNote,
  isStringGraceNote,
  isStringNote,
  type NoteModel,
  type NoteValue,
  nextBeat,
  removeAt,
  type StringGraceNoteModel,
  type StringNoteModel,
  toMainBeat,
  updateVoice,
  type VoiceModel,
  withGraceStepPrepended,
  withoutGraceStep,
} from "@quavrelle/model";
import { graceAt } from "../steps/index.ts";
import { updateGrace } from "./grace.ts";
import { appendNote } from "./places.ts";

/** Makes a grace note of the note under the cursor, or a note of the grace note there. */
export const toggleGrace = (): EditCommand => (state) =>
  (state.selection.focus.isGrace ? convertGraceToBeat() : convertBeatToGrace())(state);

/**
 * Moves a single note before the next one, as its first grace note, and the cursor with it. A bar that
 * loses its only beat keeps a rest.
 */
export const convertBeatToGrace =
  (): EditCommand =>
  ({ model, selection }) => {
    const { focus } = selection;
    const beat = getBeat(model, focus);
    const [note, ...others] = beat?.notes ?? [];
    const next = nextBeat(model, focus);
    // Grace notes of the beat's own would vanish with it, so such a beat is refused, as is a
    // chord.
    if (!isCollapsed(selection) || focus.isGrace || !beat || beat.grace || !note || others.length > 0) {
      return null;
    }
    if (!next || getBeat(model, next)?.isRest) return null;

    const notes = [graceNoteFromNote(note)];
    const received = updateGrace(model, next, (grace) =>
      grace
        ? withGraceStepPrepended(grace, notes)
        : { type: "beforeBeat", duration: graceDurationOf(beat.duration), notes },
    );
    // Removing the beat moves a next beat of the same bar down to the cursor's index: from beat 2,
    // the receiver at 3 becomes 2. A next beat in another bar keeps its address.
    const receiver = next.barIndex === focus.barIndex ? focus : next;
    return {
      model: updateVoice(received, focus, (voice) => removeBeatKeepingVoice(voice, focus.beatIndex)),
      selection: collapseTo(graceAt({ ...receiver, string: note.string ?? focus.string }, 0)),
      label: "command.convertToGrace",
    };
  };

/** Moves the grace notes under the cursor into a beat of their own before theirs, and the cursor with them. */
export const convertGraceToBeat =
  (): EditCommand =>
  ({ model, selection: { focus } }) => {
    const grace = getGrace(model, focus);
    const step = graceIndexOf(focus);
    const graceNotes = grace ? graceStepNotes(grace, step) : [];
    const [first] = graceNotes;
    if (!grace || !first) return null;

    const beat = graceNotes.map(noteFromGraceNote).reduce(appendNote, createRestBeat(grace.duration));
    // Must precede the insertion, after which the cursor's index means the new beat and the owner
    // of the grace notes stands one further on.
    const without = updateGrace(model, focus, () => withoutGraceStep(grace, step));
    return {
      model: updateVoice(without, focus, (voice) => ({
        ...voice,
        beats: insertAt(voice.beats, focus.beatIndex, beat),
      })),
      selection: collapseTo(toMainBeat({ ...focus, string: first.string ?? focus.string })),
      label: "command.convertGraceToBeat",
    };
  };

const GRACE_VALUES: readonly NoteValue[] = ["eighth", "sixteenth", "thirtySecond", "sixtyFourth"];

/**
 * An eighth stays an eighth; a quarter is not in the list and becomes a sixteenth.
 */
const graceDurationOf = (value: NoteValue): NoteValue => (GRACE_VALUES.includes(value) ? value : "sixteenth");

/** What a grace note can keep of a note. */
function graceNoteFromNote(note: NoteModel): GraceNoteModel {
  if (isStringNote(note)) {
    const { string, fret, hammerPullToNext, slide } = note;
    // Of a slide, `out` alone is kept, and just where it leads on to the next note.
    const isLeading = slide?.out === "shift" || slide?.out === "legato";
    return compact<StringGraceNoteModel>({
      string,
      fret,
      hammerPullToNext,
      slide: isLeading ? { out: slide.out } : undefined,
    });
  }
  return isPitchedNote(note) ? { octave: note.octave, tone: note.tone } : { articulation: note.articulation };
}

function noteFromGraceNote(graceNote: GraceNoteModel): NoteModel {
  if (!isStringGraceNote(graceNote)) return { ...graceNote };
  const { string, fret, hammerPullToNext, slide } = graceNote;
  return compact<StringNoteModel>({ string, fret, hammerPullToNext, slide });
}

/**
 * The rest takes its note value from the old list, so a lone half note leaves a half rest.
 */
function removeBeatKeepingVoice(voice: VoiceModel, index: number): VoiceModel {
  const beats = removeAt(voice.beats, index);
  return {
    ...voice,
    beats: beats.length > 0 ? beats : [createRestBeat(voice.beats[index]?.duration ?? "quarter")],
  };
}
