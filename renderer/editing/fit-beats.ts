import {
  type BeatModel,
  barCapacityTicks,
  beatDurationTicks,
  compact,
  copyOf,
  DEFAULT_TIME_SIGNATURE,
  durationTicks,
  exactDurationsForTicks,
  isPercussionNote,
  isStringNote,
  mapList,
  type NoteModel,
  TICK_TOLERANCE,
  TICKS_PER_QUARTER,
  type TimeSignature,
  tupletAt,
  type WrittenLength,
  withField,
} from "@quavrelle/model";
import { groupTicks } from "./rests.ts";
import { withSlideOut } from "./techniques.ts";

/**
 * The beats that fit into so much time, and those that go on behind it. One that crosses the end is cut there, and a tuplet
 * stays together, unless it begins with the first beat. `kept` of them keep their place; one that is cut does, with its
 * first part. The first one begins at the tick `from` of its bar, whose beats a cut one shows.
 */
export function fitBeats(
  beats: readonly BeatModel[],
  room: number,
  signature = DEFAULT_TIME_SIGNATURE,
  from = 0,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[]; readonly kept: number } {
  let total = 0;
  for (const [index, beat] of beats.entries()) {
    const before = total;
    total += beatDurationTicks(beat);
    if (total <= room + TICK_TOLERANCE) continue;
    const parts = splitBeat(beat, room - before, signature, from + before);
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
  signature: TimeSignature,
  start: number,
): { readonly head: readonly BeatModel[]; readonly tail: readonly BeatModel[] } | null {
  if (fittingTicks <= TICK_TOLERANCE || beat.tuplet) return null;
  // Drums, vibrato and whammy bar need the time.
  const isLongestFirst = beat.whammy || beat.notes.some((note) => note.vibrato || isPercussionNote(note));
  const lengthsOf = (ticks: number, from: number) =>
    isLongestFirst ? exactDurationsForTicks(ticks) : lengthsOnBeats(ticks, signature, from);
  const [first, ...others] = lengthsOf(fittingTicks, start) ?? [];
  const remaining = lengthsOf(beatDurationTicks(beat) - fittingTicks, 0);
  if (!first || !remaining) return null;
  const held = [...others, ...remaining].map((value) => continuationBeat(beat, value));
  const parts = [headBeat(beat, first), ...held].map((part, index) =>
    mapList(part, "notes", (note, at) => leadingLike(index === held.length ? beat.notes[at]! : null, note)),
  );
  return { head: parts.slice(0, 1 + others.length), tail: parts.slice(1 + others.length) };
}

/**
 * What lasts so long from there on: where it takes several notes, two that meet on a beat, else the longest one next to the bar
 * line. Null when no notes do.
 */
function lengthsOnBeats(
  ticks: number,
  signature: TimeSignature,
  start: number,
): readonly WrittenLength[] | null {
  const lengths = exactDurationsForTicks(ticks);
  const group = groupTicks(signature);
  const isCompound = group < barCapacityTicks(signature);
  if (!lengths?.[1] || (start === 0 && !isCompound)) return lengths;
  const beat = isCompound ? Math.max(group, durationTicks("sixtyFourth")) : TICKS_PER_QUARTER;
  for (let at = start - (start % beat) + beat; at < start + ticks; at += beat) {
    const [before, behind] = [at - start, start + ticks - at].map(exactDurationsForTicks);
    if (before?.length === 1 && behind?.length === 1) return [...before, ...behind];
  }
  return start === 0 ? lengths : lengths.toReversed();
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
