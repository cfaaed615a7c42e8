import {
  type BeatModel,
  beatDurationTicks,
  compact,
  exactDurationsForTicks,
  isPercussionNote,
  isStringNote,
  type NoteModel,
  TICK_TOLERANCE,
  type WrittenLength,
} from "@quavrelle/model";

/**
 * Cuts a beat at a bar line: what still fits, and the rest, tied to it. Null for beats that move whole:
 * tuplets, drums, and lengths that no row of note values adds up to.
 */
export function splitBeat(
  beat: BeatModel,
  fittingTicks: number,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[] } | null {
  if (fittingTicks <= TICK_TOLERANCE || beat.tuplet || beat.notes.some(isPercussionNote)) return null;
  const fitting = exactDurationsForTicks(fittingTicks);
  const remaining = exactDurationsForTicks(beatDurationTicks(beat) - fittingTicks);
  const [first, ...others] = fitting ?? [];
  if (!first || !remaining) return null;
  return {
    head: [headBeat(beat, first), ...others.map((value) => continuationBeat(beat, value))],
    tail: remaining.map((value) => continuationBeat(beat, value)),
  };
}

/** The beat itself, with all its techniques and texts, in another length. */
const headBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({ ...beat, duration, dots: dots || undefined, tuplet: undefined });

/** A beat that only holds on what sounds already. */
const continuationBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({
    duration,
    dots: dots || undefined,
    isRest: beat.isRest,
    dynamics: beat.dynamics,
    notes: beat.notes.map(tiedContinuationOf),
  });

const tiedContinuationOf = (note: NoteModel): NoteModel =>
  isStringNote(note)
    ? { string: note.string, fret: note.fret, tiedToPrevious: true }
    : ({ octave: note.octave, tone: note.tone, tiedToPrevious: true } as NoteModel);
