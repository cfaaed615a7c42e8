import {
  type BarModel,
  type BeatModel,
  compact,
  type GraceNoteModel,
  invalidateBeamDirection,
  mapBeats,
  mapGraceStepNotes,
  type NoteModel,
} from "@quavrelle/model";

/** Notes on strings that a track loses go, or the highest of them moves to the last string if that is free. */
export type LostStringRule = "delete" | "clamp";

/** The bar for a track with fewer strings; the very same one when none of its notes lay on the others. */
export const remapBarStrings = (bar: BarModel, stringCount: number, rule: LostStringRule): BarModel =>
  mapBeats(bar, (beat) => remapBeatStrings(beat, stringCount, rule));

function remapBeatStrings(beat: BeatModel, stringCount: number, rule: LostStringRule): BeatModel {
  const notes = remapNotes(beat.notes, stringCount, rule);
  const grace = beat.grace && mapGraceStepNotes(beat.grace, (step) => remapNotes(step, stringCount, rule));
  if (notes === beat.notes && grace === beat.grace) return beat;
  const isRest = notes.length === 0 ? true : undefined;
  return invalidateBeamDirection(beat, compact<BeatModel>({ ...beat, notes, grace, isRest }));
}

function remapNotes<Note extends NoteModel | GraceNoteModel>(
  notes: readonly Note[],
  stringCount: number,
  rule: LostStringRule,
): readonly Note[] {
  const isLost = ({ string = 0 }: Note) => string > stringCount;
  const [highest, ...others] = notes.filter(isLost);
  if (!highest) return notes;
  const kept = notes.filter((note) => !isLost(note));
  if (rule === "delete" || kept.some(({ string }) => string === stringCount)) return kept;
  const moved = others.reduce((best, note) => (note.string! < best.string! ? note : best), highest);
  return [...kept, { ...moved, string: stringCount }];
}
