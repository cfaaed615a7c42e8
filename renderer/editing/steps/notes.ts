import {
  type BeatAddress,
  beatsInRange,
  type CommandResult,
  type EditState,
  getBeat,
  isCollapsed,
  isStringNote,
  isStringsTrack,
  type NoteModel,
  type Selection,
  type SongModel,
  updateNoteAt,
} from "@quavrelle/model";
import { withField } from "./fields.ts";
import { type EditLabel, editResult } from "./result.ts";

/** A note that an edit changes, with its place. */
export interface NoteTarget {
  readonly address: BeatAddress;
  readonly noteIndex: number;
  readonly note: NoteModel;
}

/**
 * The notes that a note edit acts on. A range: every note in it. A mere cursor: the note on its string,
 * or all notes of the beat on tracks without strings; none on a grace note.
 */
export function collectTargetNotes({ model, selection }: EditState): readonly NoteTarget[] {
  const { focus } = selection;
  if (!isCollapsed(selection)) return beatsInRange(model, selection).flatMap((at) => notesAt(model, at));
  if (focus.isGrace) return [];
  const track = model.tracks[focus.trackIndex];
  const targets = notesAt(model, focus);
  return track && isStringsTrack(track)
    ? targets.filter(({ note }) => isStringNote(note) && note.string === focus.string)
    : targets;
}

/** Those of `collectTargetNotes` that lie on a string. */
export const collectStringNoteTargets = (state: EditState): readonly NoteTarget[] =>
  collectTargetNotes(state).filter(({ note }) => isStringNote(note));

/** The notes alone of `collectTargetNotes`: what a panel shows as the state of the next edit. */
export const selectionNoteTargets = (model: SongModel, selection: Selection): readonly NoteModel[] =>
  collectTargetNotes({ model, selection }).map(({ note }) => note);

/** Changes each target; `change` returns the very same note where it has nothing to do. Null when none changed. */
export function applyToNotes(
  state: EditState,
  targets: readonly NoteTarget[],
  label: EditLabel,
  change: (note: NoteModel) => NoteModel,
): CommandResult | null {
  const changed = targets.reduce(
    (song, { address, noteIndex }) => updateNoteAt(song, address, noteIndex, change),
    state.model,
  );
  return editResult(state, changed, label);
}

/** Gives every target the value, or removes the field when it is null. */
export function setOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteTarget[],
  field: Field,
  value: NonNullable<NoteModel[Field]> | null,
  label: EditLabel,
): CommandResult | null {
  return applyToNotes(state, targets, label, (note) => withField(note, field, value));
}

/** Removes the value from every target when all have it; else gives it to those that lack it. */
export function toggleOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteTarget[],
  field: Field,
  value: NonNullable<NoteModel[Field]>,
  label: EditLabel,
): CommandResult | null {
  const allHaveIt = targets.every(({ note }) => note[field] === value);
  return setOnNotes(state, targets, field, allHaveIt ? null : value, label);
}

const notesAt = (model: SongModel, address: BeatAddress): NoteTarget[] =>
  (getBeat(model, address)?.notes ?? []).map((note, noteIndex) => ({ address, noteIndex, note }));
