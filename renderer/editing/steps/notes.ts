import {
  beatsInRange,
  type CommandResult,
  type EditState,
  getBeat,
  isCollapsed,
  isPercussionNote,
  isStringNote,
  isStringsTrack,
  mapList,
  type NoteModel,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import { forEachBeatInRange } from "./beats.ts";
import { withField } from "./fields.ts";
import type { EditLabel } from "./result.ts";

/**
 * The notes that a note edit acts on. A range: every note in it. A mere cursor: the note on its string,
 * or all notes of the beat on tracks without strings; none on a grace note.
 */
export function collectTargetNotes({ model, selection }: EditState): readonly NoteModel[] {
  const { focus } = selection;
  if (!isCollapsed(selection)) {
    return beatsInRange(model, selection).flatMap((address) => getBeat(model, address)?.notes ?? []);
  }
  if (focus.isGrace) return [];
  const track = model.tracks[focus.trackIndex];
  const notes = getBeat(model, focus)?.notes ?? [];
  return track && isStringsTrack(track) ? notes.filter((note) => note.string === focus.string) : notes;
}

/** Those of `collectTargetNotes` that lie on a string. */
export const collectStringNoteTargets = (state: EditState): readonly NoteModel[] =>
  collectTargetNotes(state).filter(isStringNote);

/** Those of `collectTargetNotes` that have a pitch: all but drums. */
export const collectPitchTargets = (state: EditState): readonly NoteModel[] =>
  collectTargetNotes(state).filter((note) => !isPercussionNote(note));

/** `collectTargetNotes` for panels, which show the state of the notes that the next edit changes. */
export const selectionNoteTargets = (model: SongModel, selection: Selection): readonly NoteModel[] =>
  collectTargetNotes({ model, selection });

/**
 * Changes those notes of the selection that are among the targets; `change` returns the very same note
 * where it has nothing to do. Null when none changed.
 */
export function applyToNotes(
  state: EditState,
  targets: readonly NoteModel[],
  label: EditLabel,
  change: (note: NoteModel) => NoteModel,
): CommandResult | null {
  const isTarget = new Set(targets);
  return forEachBeatInRange(state, label, (beat) =>
    mapList(beat, "notes", (note) => (isTarget.has(note) ? change(note) : note)),
  );
}

/** Gives every target the value, or removes the field when it is null. */
export function setOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteModel[],
  field: Field,
  value: NonNullable<NoteModel[Field]> | null,
  label: EditLabel,
): CommandResult | null {
  return applyToNotes(state, targets, label, (note) => withField(note, field, value));
}

/** Removes the value from every target when all have it; else gives it to those that lack it. */
export function toggleOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteModel[],
  field: Field,
  value: NonNullable<NoteModel[Field]>,
  label: EditLabel,
): CommandResult | null {
  const allHaveIt = targets.every((note) => note[field] === value);
  return setOnNotes(state, targets, field, allHaveIt ? null : value, label);
}
