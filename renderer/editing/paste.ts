import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  beatDurationTicks,
  collapseTo,
  compact,
  createFollowingBar,
  createRestBeat,
  type EditCommand,
  type GraceNoteModel,
  graceStepsOf,
  mapGraceStepNotes,
  type NoteModel,
  type PercussionArticulation,
  restsToFillBar,
  TICK_TOLERANCE,
  type TrackModel,
  toMainBeat,
  trackKind,
  voiceTotalTicks,
} from "@quavrelle/model";
import type { BeatClipboardPayload, SourceArticulation } from "./clipboard-payload.ts";
import { createCapacityResolver, lengthenSong, spliceAt, withVoiceBeats } from "./steps.ts";

/**
 * Writes copied beats, as `parsePayload` gives them, from the cursor on and goes to the last of them. Adds
 * bars to the song where it ends too early. Null when the track under the cursor cannot hold them.
 */
export const pasteBeats =
  (payload: BeatClipboardPayload): EditCommand =>
  ({ model, selection }) => {
    const focus = toMainBeat(selection.focus);
    const track = model.tracks[focus.trackIndex];
    const beats = track && prepareBeatsForPaste(payload, track);
    if (!track || !beats?.length) return null;
    // Copies, because the same beats may be pasted again and every place needs records of its own.
    const copies = beats.map((beat) => structuredClone(beat));
    const { bars, splices, ...last } = writeBeats(track.bars, focus, copies, createCapacityResolver(model));
    const written = { ...model, tracks: model.tracks.with(focus.trackIndex, { ...track, bars }) };
    return {
      model: lengthenSong(written, bars.length),
      selection: collapseTo({ ...focus, ...last }),
      label: "command.paste",
      change: { beats: splices },
    };
  };

/*
 * Where the beats go.
 */

/**
 * Writes the beats into one voice of a track, from the given place on. Beats replace beats one for one;
 * bars of rests and empty voices take as many as they have time for; past the last bar new ones are added.
 */
function writeBeats(
  track: readonly BarModel[],
  { trackIndex, voiceIndex, ...from }: BeatAddress,
  beats: Beats,
  capacityOf: (barIndex: number) => number,
): Written {
  const bars = [...track];
  const firstBarIndex = Math.min(from.barIndex, bars.length);
  let barIndex = firstBarIndex;
  let last = { barIndex, beatIndex: from.beatIndex };
  const splices: BeatSplice[] = [];
  for (let done = 0; done < beats.length; barIndex += 1) {
    const capacity = capacityOf(barIndex);
    const before = bars[barIndex]?.voices[voiceIndex]?.beats ?? [];
    const start = barIndex === firstBarIndex && before.length > 0 ? from.beatIndex : 0;
    const isFree = start === 0 && before.every((beat) => beat.isRest);
    const chunk = isFree
      ? packUpToCapacity(beats, done, capacity)
      : beats.slice(done, done + Math.max(0, before.length - start));
    if (chunk.length === 0) continue;

    const { removed, added } = isFree
      ? replaceRestsByTime(before, chunk)
      : { removed: chunk.length, added: chunk };
    const bar = bars[barIndex] ?? createFollowingBar(bars.at(-1), capacity);
    bars[barIndex] = withVoiceBeats(bar, voiceIndex, before.toSpliced(start, removed, ...added));
    splices.push(spliceAt({ trackIndex, barIndex, voiceIndex }, start, removed, added.length));
    last = { barIndex, beatIndex: start + chunk.length - 1 };
    done += chunk.length;
  }
  return { bars, ...last, splices };
}

interface Written {
  readonly bars: readonly BarModel[];
  /** Where the last beat went. */
  readonly barIndex: number;
  readonly beatIndex: number;
  /** What made way for them. */
  readonly splices: readonly BeatSplice[];
}

type Beats = readonly BeatModel[];

/** The next beats that fit the bar together; always one, however long it is. */
function packUpToCapacity(beats: Beats, start: number, capacity: number): Beats {
  let ticks = beatDurationTicks(beats[start]!);
  let end = start + 1;
  for (; end < beats.length; end += 1) {
    ticks += beatDurationTicks(beats[end]!);
    if (ticks > capacity + TICK_TOLERANCE) break;
  }
  return beats.slice(start, end);
}

/** How many of the rests make way for the beats, which what they leave of that time follows. */
function replaceRestsByTime(rests: Beats, chunk: Beats): { removed: number; added: Beats } {
  const needed = voiceTotalTicks({ beats: chunk });
  let consumed = 0;
  let count = 0;
  while (count < rests.length && consumed < needed - TICK_TOLERANCE) {
    consumed += beatDurationTicks(rests[count]!);
    count += 1;
  }
  return { removed: count, added: [...chunk, ...restsToFillBar(needed - consumed).map(createRestBeat)] };
}

/*
 * What of them the track can hold.
 */

/**
 * The copied beats as the track can hold them, grace notes included: without notes on strings that it lacks, and
 * with its own kit's drums. Null when their notes are of another kind or a drum is missing.
 */
function prepareBeatsForPaste(
  { beats, sourceArticulations }: BeatClipboardPayload,
  track: TrackModel,
): readonly BeatModel[] | null {
  const kind = trackKind(track);
  if (kind === "percussion") {
    return withDrumsOf(beats, sourceArticulations, track.percussionArticulations ?? []);
  }
  const key = kind === "strings" ? "string" : "octave";
  if (!beats.every((beat) => notesOf(beat).every((note) => key in note))) return null;
  return kind === "strings" ? beats.map((beat) => fitBeatToStrings(beat, track.tuning!.length)) : beats;
}

const notesOf = ({ notes, grace }: BeatModel): readonly (NoteModel | GraceNoteModel)[] => [
  ...notes,
  ...graceStepsOf(grace).flat(),
];

function fitBeatToStrings(beat: BeatModel, stringCount: number): BeatModel {
  const isThere = ({ string }: NoteModel | GraceNoteModel) => string! <= stringCount;
  if (notesOf(beat).every(isThere)) return beat;
  const notes = beat.notes.filter(isThere);
  if (notes.length === 0 && beat.notes.length > 0) return toRestBeat(beat);
  return withGrace({ ...beat, notes }, (steps) => steps.filter(isThere));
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
