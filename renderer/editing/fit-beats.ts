import {
  type BeatModel,
  beatDurationTicks,
  compact,
  copyOf,
  durationTicks,
  exactDurationsForTicks,
  isPercussionNote,
  isStringNote,
  mapList,
  type NoteModel,
  TICK_TOLERANCE,
  tupletAt,
  type WrittenLength,
  withField,
} from "@quavrelle/model";
import { withSlideOut } from "./techniques.ts";

/**
 * The beats that fit into so much time, and those that go on behind it. One that crosses the end is cut there, and a tuplet
 * stays together, unless it begins with the first beat. `kept` of them keep their place; one that is cut does, with its
 * first part. The first one begins at the tick `from` of its bar.
 */
export function fitBeats(
  beats: readonly BeatModel[],
  room: number,
  from = 0,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[]; readonly kept: number } {
  let total = 0;
  for (const [index, beat] of beats.entries()) {
    const before = total;
    total += beatDurationTicks(beat);
    if (total <= room + TICK_TOLERANCE) continue;
    const parts = splitBeat(beat, room - before, from + before);
    const kept = parts ? index + 1 : tupletAt({ beats }, index)[0] || index;
    return {
      head: parts ? [...beats.slice(0, index), ...parts.head] : beats.slice(0, kept),
      tail: [...(parts?.tail ?? []), ...beats.slice(kept)],
      kept,
    };
  }
  return { head: beats, tail: [], kept: beats.length };
}

/**
 * Cuts a beat: what still fits, and the rest, tied to it. Of a drum the stroke stays, with rests behind it. Null for beats
 * that move whole: tuplets, and lengths that no row of note values adds up to.
 */
function splitBeat(
  beat: BeatModel,
  fittingTicks: number,
  start: number,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[] } | null {
  if (fittingTicks <= TICK_TOLERANCE || beat.tuplet) return null;
  const fitting = exactDurationsForTicks(fittingTicks);
  const remaining = exactDurationsForTicks(beatDurationTicks(beat) - fittingTicks);
  // A long value that would hide the beats comes last, and ends with the bar; but drums, vibrato and whammy bar need the time.
  const needsTime = beat.whammy || beat.notes.some((note) => note.vibrato || isPercussionNote(note));
  const isOnBeat = fitting && start % durationTicks(fitting[0]!.duration) === 0;
  const [first, ...others] = (needsTime || isOnBeat ? fitting : fitting?.toReversed()) ?? [];
  if (!first || !remaining) return null;
  const held = [...others, ...remaining].map((value) => continuationBeat(beat, value));
  const parts = [headBeat(beat, first), ...held].map((part, index) =>
    mapList(part, "notes", (note, at) => leadingLike(index === held.length ? beat.notes[at]! : null, note)),
  );
  return { head: parts.slice(0, 1 + others.length), tail: parts.slice(1 + others.length) };
}

/** The note with the hammer-on or slide with which another one ends. */
export const leadingLike = (other: NoteModel | null, note: NoteModel): NoteModel =>
  withSlideOut(
    withField(note, "hammerPullToNext", other?.hammerPullToNext as undefined),
    other?.slide?.out ?? null,
  );

/** The beat itself, with all its techniques and texts, in another length. */
const headBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({ ...beat, duration, dots: dots || undefined, tuplet: undefined });

/** A beat that only holds on what sounds already. */
const continuationBeat = (beat: BeatModel, { duration, dots }: WrittenLength): BeatModel =>
  compact<BeatModel>({
    duration,
    dots: dots || undefined,
    isRest: beat.isRest || beat.notes.some(isPercussionNote) || undefined,
    dynamics: beat.dynamics,
    crescendo: beat.crescendo,
    ottava: beat.ottava,
    barre: copyOf(beat.barre),
    notes: beat.notes.filter((note) => !isPercussionNote(note)).map(tiedContinuationOf),
  });

const tiedContinuationOf = (note: NoteModel): NoteModel =>
  isStringNote(note)
    ? { string: note.string, fret: note.fret, tiedToPrevious: true }
    : ({ octave: note.octave, tone: note.tone, tiedToPrevious: true } as NoteModel);
