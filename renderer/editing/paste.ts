import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  beatDurationTicks,
  collapseTo,
  compact,
  createFollowingBar,
  createRestBar,
  type EditCommand,
  type GraceNoteModel,
  graceStepsOf,
  isExemptBar,
  isPlainRest,
  isSameValue,
  isWholeRest,
  type MasterBarModel,
  mapGraceStepNotes,
  type NoteModel,
  normalizeRange,
  type PercussionArticulation,
  pitchClass,
  type SongModel,
  TICK_TOLERANCE,
  type TrackModel,
  toMainBeat,
  trackKind,
  tupletAt,
  updateTrack,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { lengthenSong } from "./bar-list.ts";
import type { BeatClipboardPayload, SourceArticulation } from "./clipboard-payload.ts";
import { fitBeats } from "./finish/reflow.ts";
import { isTupletOpen, restsLasting, restsToComplete, restsToFollow } from "./rests.ts";
import { createCapacityResolver, spliceAt, withVoiceBeats } from "./steps.ts";

/**
 * Writes copied beats, as `parsePayload` gives them, from the first selected beat on and goes to the last of them. Whole
 * bars bring all their voices; from a further voice, the others only where they are silent. Adds bars to the song where it
 * ends too early. Null when the track under the cursor cannot hold them.
 */
export const pasteBeats =
  (payload: BeatClipboardPayload): EditCommand =>
  ({ model, selection }) => {
    const { startBarIndex: barIndex, startBeatIndex: beatIndex } = normalizeRange(selection);
    const start = { ...toMainBeat(selection.focus), barIndex, beatIndex };
    const track = model.tracks[start.trackIndex];
    // Without a voice like the cursor's own, the one in which they were copied goes there alone.
    const { voices = [] } = payload.voices?.[start.voiceIndex]?.length ? payload : {};
    const own = track && prepareBeatsForPaste(voices[start.voiceIndex] ?? payload.beats, payload, track);
    if (!track || !own?.length) return null;

    const { last, ...written } = writeBeats(model, track.bars, start, own);
    const splices = [...written.splices];
    let { bars } = written;
    const time = sumOf(voiceAt(model, start)?.beats.slice(0, beatIndex) ?? []);
    const replaced = written.splices.map((splice) => track.bars[splice.barIndex]);
    for (const [voiceIndex, copied] of voices.entries()) {
      const isPlayed = replaced.some((bar) => bar?.voices[voiceIndex]?.beats.some(({ isRest }) => !isRest));
      const isLeftAlone = start.voiceIndex > 0 && isPlayed;
      if (voiceIndex === start.voiceIndex || copied.length === 0 || isLeftAlone) continue;
      const beats = prepareBeatsForPaste(copied, payload, track);
      if (!beats) return null;
      const { at, ahead } = cutAt(voiceAt(model, { ...start, voiceIndex })?.beats ?? [], time);
      const place = { ...start, voiceIndex, beatIndex: at };
      const beside = writeBeats(model, bars, place, [...ahead, ...beats], true);
      ({ bars } = beside);
      splices.push(...beside.splices);
    }
    const changed = updateTrack(model, start.trackIndex, (old) => ({ ...old, bars }));
    return {
      model: lengthenSong(changed, bars.length),
      selection: collapseTo({ ...start, ...last }),
      label: "command.paste",
      change: { beats: splices },
    };
  };

/*
 * Where the beats go.
 */

/**
 * Writes the beats into one voice of a track, from the given place on, bar by bar. They replace as much time as they
 * last: a beat that is only partly covered gives way to rests. One that crosses a bar line is cut there. Past the last
 * bar new ones are added. A voice that only comes along is not begun for the sake of rests.
 */
function writeBeats(
  song: SongModel,
  track: readonly BarModel[],
  { trackIndex, voiceIndex, ...from }: BeatAddress,
  beats: Beats,
  isBeside = false,
): Written {
  const capacityOf = createCapacityResolver(song);
  const bars = [...track];
  const firstBarIndex = Math.min(from.barIndex, bars.length);
  let barIndex = firstBarIndex;
  let last = { barIndex, beatIndex: from.beatIndex };
  const splices: BeatSplice[] = [];
  // Copies, because the same beats may be pasted again and every place needs records of its own.
  for (let queue: Beats = beats.map((beat) => structuredClone(beat)); queue.length > 0; barIndex += 1) {
    const capacity = capacityOf(barIndex);
    bars[barIndex] ??= createFollowingBar(bars.at(-1), capacity);
    const bar = bars[barIndex]!;
    const old = bar.voices[voiceIndex]?.beats ?? [];
    // A whole rest stands for shorter bars, too.
    const isSilent = old.length === 0 || (isWholeRest({ beats: old }) && sumOf(old) > capacity);
    const before = isSilent ? createRestBar(capacity).voices[0]!.beats : old;
    const start = barIndex === firstBarIndex ? Math.min(from.beatIndex, old.length) : 0;
    const lacking = restsAhead(before, start, queue);
    const passed = sumOf([...before.slice(0, start), ...lacking]);
    const room = lengthOf(before, capacity, song.masterBars[barIndex]) - passed;
    const { head, tail } = fitBeats(queue, room);
    // What doesn't even fit a whole bar is too long for any.
    const chunk = head.length > 0 || start > 0 ? head : queue.slice(0, 1);
    queue = chunk === head ? tail : queue.slice(1);
    if (chunk.length === 0 || (isBeside && old.length === 0 && chunk.every(isPlainRest))) continue;

    const written = [...lacking, ...chunk];
    const time = queue.length > 0 ? sumOf(lacking) + room : sumOf(written);
    const { removed, rests } = makeWay(before, start, time, written);
    const after = before.toSpliced(start, removed, ...written, ...rests);
    bars[barIndex] = withVoiceBeats(bar, voiceIndex, after);
    const [at, gone] = isSilent ? [0, old.length] : [start, removed];
    splices.push(spliceAt({ trackIndex, barIndex, voiceIndex }, at, gone, after.length - old.length + gone));
    last = { barIndex, beatIndex: start + written.length - 1 };
  }
  return { bars, last, splices };
}

interface Written {
  readonly bars: readonly BarModel[];
  /** Where the last beat went. */
  readonly last: BeatOfTrack;
  /** What made way for them. */
  readonly splices: readonly BeatSplice[];
}

type BeatOfTrack = Pick<BeatAddress, "barIndex" | "beatIndex">;

type Beats = readonly BeatModel[];

const sumOf = (beats: Beats): number => voiceTotalTicks({ beats });

/** Pickups and bars in free time are as long as what they hold, others at least as long as their time signature. */
const lengthOf = (beats: Beats, capacity: number, masterBar: MasterBarModel | undefined): number =>
  isExemptBar(masterBar) ? sumOf(beats) : Math.max(capacity, sumOf(beats));

/** The beat that a time falls on or into, and what has to be written there so that the next one begins at that time. */
function cutAt(beats: Beats, time: number): { readonly at: number; readonly ahead: Beats } {
  const { head, kept } = fitBeats(beats, time);
  const isCut = head[kept - 1] !== beats[kept - 1];
  const at = isCut ? kept - 1 : kept;
  return { at, ahead: [...head.slice(at), ...(restsLasting(time - sumOf(head)) ?? [])] };
}

/** The rests that complete a tuplet which is written over from the middle on, unless the written beats go on with it. */
function restsAhead(before: Beats, start: number, written: Beats): Beats {
  if (!tupletAt({ beats: before }, start).includes(start - 1)) return [];
  const begun = before.slice(0, start);
  const end = written.findIndex(({ tuplet }) => !isSameValue(tuplet, begun.at(-1)!.tuplet));
  const goesOn = end < 0 || (end > 0 && !isTupletOpen([...begun, ...written.slice(0, end)]));
  return goesOn ? [] : restsToComplete(begun);
}

/**
 * How many beats make way for the written ones within a time, and the rests for what these don't need of it. Where no rests
 * last so long, those behind make way, too.
 */
function makeWay(
  beats: Beats,
  start: number,
  time: number,
  written: Beats,
): { readonly removed: number; readonly rests: Beats } {
  const ahead = [...beats.slice(0, start), ...written];
  let covered = 0;
  for (let end = start; ; end += 1) {
    const next = beats[end];
    const left = covered - sumOf(written);
    const rests = left > TICK_TOLERANCE ? restsToFollow(ahead, left, beats[end - 1]!.tuplet) : [];
    const isExact = left - sumOf(rests) <= TICK_TOLERANCE;
    const isEnough = covered >= time - TICK_TOLERANCE && (isExact || (next && !isPlainRest(next)));
    if (!next || isEnough) return { removed: end - start, rests };
    covered += beatDurationTicks(next);
  }
}

/*
 * What of them the track can hold.
 */

/**
 * The copied beats as the track can hold them, grace notes included: without notes on strings that it lacks, and
 * with its own kit's drums. Null when their notes are of another kind or a drum is missing.
 */
function prepareBeatsForPaste(
  beats: Beats,
  { sourceArticulations, sourceTuning }: BeatClipboardPayload,
  track: TrackModel,
): Beats | null {
  const kind = trackKind(track);
  if (kind === "percussion") {
    return withDrumsOf(beats, sourceArticulations, track.percussionArticulations ?? []);
  }
  const key = kind === "strings" ? "string" : "octave";
  if (!beats.every((beat) => notesOf(beat).every((note) => key in note))) return null;
  if (kind !== "strings") return beats;
  const stringOn = stringFinder(sourceTuning, track.tuning!);
  return beats.map((beat) => fitBeatToStrings(beat, stringOn));
}

/** How many of the copied notes are on strings that the track lacks. */
export function notesWithoutString(
  { beats, voices = [], sourceTuning }: BeatClipboardPayload,
  track?: TrackModel,
): "none" | "some" | "all" {
  const stringOn = stringFinder(sourceTuning, track?.tuning ?? []);
  const strings = [...beats, ...voices.flat()].flatMap(notesOf).map(({ string }) => string);
  const lacking = strings.filter((string) => string !== undefined && stringOn(string) === null);
  if (lacking.length === 0) return "none";
  return lacking.length < strings.length ? "some" : "all";
}

/**
 * Where the track has a copied string; null when it lacks it. Strings count from the highest. But where an instrument has
 * more or fewer, and most of them elsewhere, each goes to its namesake: a riff on a guitar's low strings to the same ones
 * of a bass.
 */
function stringFinder(
  source: readonly number[] = [],
  tuning: readonly number[],
): (string: number) => number | null {
  const from = source.map(pitchClass).reverse();
  const to = tuning.map(pitchClass).reverse();
  const sharedAt = (shift: number) => from.filter((note, index) => note === to[index + shift]).length;
  const shifts = [...to.keys(), ...from.map((_, index) => -index)];
  const isShared = (shift: number) => 2 * sharedAt(shift) > Math.min(from.length, to.length);
  const shift = from.length === to.length ? 0 : (shifts.find(isShared) ?? 0);
  return (string) => (to[string - 1 + shift] === undefined ? null : string + shift);
}

const notesOf = ({ notes, grace }: BeatModel): readonly (NoteModel | GraceNoteModel)[] => [
  ...notes,
  ...graceStepsOf(grace).flat(),
];

function fitBeatToStrings(beat: BeatModel, stringOn: (string: number) => number | null): BeatModel {
  const fitted = <Note extends NoteModel | GraceNoteModel>(all: readonly Note[]): readonly Note[] =>
    all.flatMap((note) => {
      const string = stringOn(note.string!);
      return string === null ? [] : [{ ...note, string }];
    });
  const notes = fitted(beat.notes);
  if (notes.length === 0 && beat.notes.length > 0) return toRestBeat(beat);
  return withGrace({ ...beat, notes }, fitted);
}

/** A rest as long and as loud as the beat, with nothing else of it. */
export const toRestBeat = ({ duration, dots, tuplet, dynamics }: BeatModel): BeatModel =>
  compact<BeatModel>({ duration, dots, tuplet, dynamics, isRest: true, notes: [] });

const withGrace = (
  beat: BeatModel,
  change: (notes: readonly GraceNoteModel[]) => readonly GraceNoteModel[],
): BeatModel =>
  beat.grace ? compact<BeatModel>({ ...beat, grace: mapGraceStepNotes(beat.grace, change) }) : beat;

function withDrumsOf(
  beats: readonly BeatModel[],
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): readonly BeatModel[] | null {
  const indexOf = drumFinder(source, kit);
  const prepared: BeatModel[] = [];
  const inKit = <Note extends NoteModel | GraceNoteModel>(notes: readonly Note[]): readonly Note[] =>
    notes.map((note) => ({ ...note, articulation: indexOf(note.articulation ?? -1) }));
  for (const beat of beats) {
    const found = withGrace({ ...beat, notes: inKit(beat.notes) }, inKit);
    const drums = new Set(found.notes.map((note) => note.articulation));
    const isMissing = notesOf(found).some((note) => note.articulation === -1);
    if (isMissing || drums.size < found.notes.length) return null;
    prepared.push(found);
  }
  return prepared;
}

/**
 * Where the track's kit has the drum that a copied index means, or −1. Drums are the same by id, the last
 * one where a kit repeats it; within one kit every index means itself.
 */
function drumFinder(
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): (articulation: number) => number {
  if (!source || isSameKit(source, kit)) return (articulation) => (kit[articulation] ? articulation : -1);
  const lastWinsIndexById = new Map(kit.map(({ id }, index) => [id, index]));
  return (articulation) => lastWinsIndexById.get(source[articulation]?.id ?? Number.NaN) ?? -1;
}

const isSameKit = (a: readonly SourceArticulation[], b: readonly SourceArticulation[]): boolean =>
  a.length === b.length &&
  a.every(({ id, outputMidiNumber }, at) => {
    const other = b[at];
    return id === other?.id && outputMidiNumber === other.outputMidiNumber;
  });
