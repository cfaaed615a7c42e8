/*
 * Repairs one beat by running its notes, grace notes and whammy through the checks below, each of
 * which logs what it corrects. Every step hands back its input when nothing was wrong, and
 * repairBeat relies on that to tell by identity whether a new beat is needed.
 */
import { compact } from "../edit/compact.ts";
import { mapGraceStepNotes } from "../edit/grace-steps.ts";
import { mapRecords } from "../edit/map-records.ts";
import { invalidateBeamDirection } from "../edit/stems.ts";
import { isIntegerInRange } from "../plain-values.ts";
import type { BeatModel, Whammy } from "../records/beat.ts";
import type { GraceNoteModel, NoteModel } from "../records/note.ts";
import { BEND_RANGE, WHAMMY_RANGE } from "../validate/curves.ts";
import { repairCurve } from "./curve.ts";
import type { RepairLog } from "./repair-log.ts";

/**
 * Removes notes from strings that the track does not have, which may leave a rest, and corrects bends and
 * whammies. Without a string count the strings are left alone.
 */
export function repairBeat(beat: BeatModel, stringCount: number | undefined, log: RepairLog): BeatModel {
  // Shared by the beat's own notes and each grace step. Outsiders go first, so a bend on a removed
  // note is neither corrected nor counted.
  const repairNotes = <Note extends NoteModel | GraceNoteModel>(notes: readonly Note[]): readonly Note[] =>
    mapRecords(withoutOutsiders(notes, stringCount, log), (note) => repairBend(note, log));

  const notes = repairNotes(beat.notes);
  const grace = beat.grace && mapGraceStepNotes(beat.grace, repairNotes);
  const whammy = beat.whammy && repairWhammy(beat.whammy, log);
  if (notes === beat.notes && grace === beat.grace && whammy === beat.whammy) return beat;

  // Only a beat that lost its last note here becomes a rest; one that came without notes keeps its
  // `isRest` as it was.
  const isSilenced = notes.length === 0 && beat.notes.length > 0;
  const repaired = compact<BeatModel>({ ...beat, notes, grace, whammy, ...(isSilenced && { isRest: true }) });
  return invalidateBeamDirection(beat, repaired);
}

function withoutOutsiders<Note extends NoteModel | GraceNoteModel>(
  notes: readonly Note[],
  stringCount: number | undefined,
  log: RepairLog,
): readonly Note[] {
  if (stringCount === undefined) return notes;
  // Notes without a `string` field pass. With six strings, 0 and 7 are both removed and counted
  // one by one.
  const kept = notes.filter((note) => !("string" in note) || isIntegerInRange(note.string, 1, stringCount));
  for (let removed = kept.length; removed < notes.length; removed += 1) log.add("string-out-of-range");
  return kept.length < notes.length ? kept : notes;
}

function repairBend<Note extends NoteModel | GraceNoteModel>(note: Note, log: RepairLog): Note {
  const { bend } = note;
  if (!bend) return note;
  const points = repairCurve(bend.points, "quarterTones", BEND_RANGE);
  if (points === bend.points) return note;
  // Once per note, however many of its points were moved.
  log.add("bend-points");
  return { ...note, bend: { ...bend, points } };
}

/** Undefined when the whammy has no points. */
function repairWhammy(whammy: Whammy, log: RepairLog): Whammy | undefined {
  const points = repairCurve(whammy.points, "value", WHAMMY_RANGE);
  // An empty list comes back from repairCurve as the same list, so the length has to be checked
  // too; otherwise a whammy without points would pass as sound.
  if (points === whammy.points && points.length > 0) return whammy;
  log.add("whammy-points");
  return points.length > 0 ? { ...whammy, points } : undefined;
}
