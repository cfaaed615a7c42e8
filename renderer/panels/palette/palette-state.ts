import {
  type BeatModel,
  type EditState,
  getBeat,
  isPercussionNote,
  isStringNote,
  isStringsTrack,
  type NoteModel,
  type StringNoteModel,
} from "@quavrelle/model";
import { bendEditorTarget, selectionNoteTargets, toggleGrace } from "../../editing/index.ts";

/** What a tool may need to work on. */
export type Need =
  "beat" | "graceOrBeat" | "notes" | "stringNotes" | "pitchedNotes" | "oneStringNote" | "bend";

/** What the palette shows and which of its tools work, for one song and selection. */
export interface PaletteState extends EditState {
  readonly beat: BeatModel | undefined;
  readonly isOnStrings: boolean;
  readonly notes: readonly NoteModel[];
  readonly stringNotes: readonly StringNoteModel[];
  /** Whether a tool with this need works. None does while the song plays. */
  readonly has: Readonly<Record<Need, boolean>>;
}

export function readPaletteState(edit: EditState, isPlaying: boolean): PaletteState {
  const { model, selection } = edit;
  const track = model.tracks[selection.focus.trackIndex];
  const beat = getBeat(model, selection.focus);
  const notes = selectionNoteTargets(model, selection);
  const stringNotes = notes.filter(isStringNote);
  const canEdit = !isPlaying;
  return {
    ...edit,
    beat,
    isOnStrings: track !== undefined && isStringsTrack(track),
    notes,
    stringNotes,
    has: {
      beat: canEdit && beat !== undefined,
      graceOrBeat: canEdit && toggleGrace()(edit) !== null,
      notes: canEdit && notes.length > 0,
      stringNotes: canEdit && stringNotes.length > 0,
      pitchedNotes: canEdit && notes.some((note) => !isPercussionNote(note)),
      oneStringNote: canEdit && stringNotes.length === 1,
      bend: canEdit && bendEditorTarget(model, selection) !== null,
    },
  };
}
