import type { BeatModel } from "../records/beat.ts";
import type { GraceModel, GraceStepModel } from "../records/grace.ts";
import type { GraceNoteModel, NoteModel } from "../records/note.ts";
import { compact } from "./compact.ts";
import { mapRecords } from "./map-records.ts";

/** A text that two lists of notes share exactly when they hold the same pitches in the same order. */
export function pitchShapeOf(notes: readonly (NoteModel | GraceNoteModel)[]): string {
  return notes
    .map((note) => {
      if (note.string !== undefined) return `s${note.string}:${note.fret}`;
      if (note.octave !== undefined) return `p${note.octave}:${note.tone}`;
      return `a${note.articulation}`;
    })
    .join(",");
}

type Step = Pick<GraceStepModel, "notes" | "computedBeamDirection">;

const NO_NOTES: readonly GraceNoteModel[] = [];

const isOutdated = (before: readonly (NoteModel | GraceNoteModel)[], after: Step | BeatModel): boolean =>
  after.computedBeamDirection !== undefined && pitchShapeOf(before) !== pitchShapeOf(after.notes);

function invalidateGrace(before: GraceModel | undefined, after: GraceModel): GraceModel {
  const run =
    after.run &&
    mapRecords(after.run, (step, index) =>
      isOutdated(before?.run?.[index]?.notes ?? NO_NOTES, step)
        ? compact<GraceStepModel>({ ...step, computedBeamDirection: undefined })
        : step,
    );
  const isFirstOutdated = isOutdated(before?.notes ?? NO_NOTES, after);
  if (run === after.run && !isFirstOutdated) return after;
  return compact<GraceModel>({
    ...after,
    run,
    computedBeamDirection: isFirstOutdated ? undefined : after.computedBeamDirection,
  });
}

/**
 * The edited beat without the stem directions of an imported file that no longer hold, because the
 * pitches they were computed for have changed. The very same beat when all of them still hold.
 */
export function invalidateBeamDirection(before: BeatModel, after: BeatModel): BeatModel {
  const isStemOutdated = isOutdated(before.notes, after);
  const grace = after.grace && invalidateGrace(before.grace, after.grace);
  if (!isStemOutdated && grace === after.grace) return after;
  return compact<BeatModel>({
    ...after,
    grace,
    computedBeamDirection: isStemOutdated ? undefined : after.computedBeamDirection,
  });
}
