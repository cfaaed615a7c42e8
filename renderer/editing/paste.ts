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
  createRestBeat,
  type EditCommand,
  type GraceNoteModel,
  graceStepsOf,
  isExemptBar,
  isPercussionNote,
  isSameValue,
  type MasterBarModel,
  mapGraceStepNotes,
  type NoteModel,
  type PercussionArticulation,
  restsToFillBar,
  type SongModel,
  TICK_TOLERANCE,
  type TrackModel,
  type Tuplet,
  toMainBeat,
  trackKind,
  tupletAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { lengthenSong } from "./bar-list.ts";
import { asRest } from "./beats.ts";
import type { BeatClipboardPayload, SourceArticulation } from "./clipboard-payload.ts";
import { splitBeat } from "./reflow.ts";
import { restsLasting } from "./rests.ts";
import { createCapacityResolver, spliceAt, withVoiceBeats } from "./steps.ts";
import { restsToComplete } from "./tuplets.ts";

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
    const { bars, splices, ...last } = writeBeats(model, track.bars, focus, copies);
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
 * Writes the beats into one voice of a track, from the given place on, bar by bar. They replace as much time as they
 * last: a beat that is only partly covered gives way to rests. One that crosses a bar line is cut there. Past the last
 * bar new ones are added.
 */
function writeBeats(
  song: SongModel,
  track: readonly BarModel[],
  { trackIndex, voiceIndex, ...from }: BeatAddress,
  beats: Beats,
): Written {
  const capacityOf = createCapacityResolver(song);
  const bars = [...track];
  const firstBarIndex = Math.min(from.barIndex, bars.length);
  let barIndex = firstBarIndex;
  let last = { barIndex, beatIndex: from.beatIndex };
  const splices: BeatSplice[] = [];
  for (const queue = beats.toReversed(); queue.length > 0; barIndex += 1) {
    const capacity = capacityOf(barIndex);
    const bar = bars[barIndex] ?? createFollowingBar(bars.at(-1), capacity);
    const old = bar.voices[voiceIndex]?.beats ?? [];
    const before = old.length > 0 ? old : createRestBar(capacity).voices[0]!.beats;
    const start = barIndex === firstBarIndex ? Math.min(from.beatIndex, old.length) : 0;
    const goesOn = queue.every(({ tuplet }) => isSameValue(tuplet, before[start]?.tuplet));
    const lacking = goesOn ? [] : restsAhead(before, start);
    const passed = sumOf([...before.slice(0, start), ...lacking]);
    const room = lengthOf(before, capacity, song.masterBars[barIndex]) - passed;
    const chunk = takeFitting(queue, room, start === 0);
    if (chunk.length === 0) continue;

    const written = [...lacking, ...chunk];
    const time = queue.length > 0 ? sumOf(lacking) + room : sumOf(written);
    const { removed, rests } = makeWay(before, start, time, written);
    const after = before.toSpliced(start, removed, ...written, ...rests);
    bars[barIndex] = withVoiceBeats(bar, voiceIndex, after);
    const gone = old.length > 0 ? removed : 0;
    splices.push(
      spliceAt({ trackIndex, barIndex, voiceIndex }, start, gone, after.length - old.length + gone),
    );
    last = { barIndex, beatIndex: start + written.length - 1 };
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

const sumOf = (beats: Beats): number => voiceTotalTicks({ beats });

/** Pickups and bars in free time are as long as what they hold, others at least as long as their time signature. */
const lengthOf = (beats: Beats, capacity: number, masterBar: MasterBarModel | undefined): number =>
  isExemptBar(masterBar) ? sumOf(beats) : Math.max(capacity, sumOf(beats));

/**
 * Takes the next beats that fit the room from the end of the queue, and cuts the one that crosses its border. What
 * can't be cut stays for the next bar, unless it has a whole one and still doesn't fit.
 */
function takeFitting(queue: BeatModel[], room: number, isWholeBar: boolean): Beats {
  const taken: BeatModel[] = [];
  let left = room;
  while (queue.length > 0 && left > TICK_TOLERANCE) {
    const beat = queue.pop()!;
    const ticks = beatDurationTicks(beat);
    const parts = ticks <= left + TICK_TOLERANCE ? { head: [beat], tail: [] } : cutBeat(beat, left);
    if (!parts && (taken.length > 0 || !isWholeBar)) {
      queue.push(beat);
      break;
    }
    taken.push(...(parts?.head ?? [beat]));
    queue.push(...(parts?.tail ?? []).toReversed());
    left -= ticks;
  }
  return taken;
}

/** `splitBeat`, and of a drum the stroke with rests behind it. */
function cutBeat(beat: BeatModel, ticks: number): ReturnType<typeof splitBeat> {
  if (!beat.notes.some(isPercussionNote)) return splitBeat(beat, ticks);
  const rests = splitBeat(asRest(beat), ticks);
  if (!rests) return null;
  const [first, ...others] = rests.head;
  return {
    ...rests,
    head: [compact<BeatModel>({ ...first!, isRest: undefined, notes: beat.notes }), ...others],
  };
}

/** The rests that complete a tuplet which is written over from the middle on. */
const restsAhead = (beats: Beats, start: number): Beats =>
  tupletAt({ beats }, start).includes(start - 1) ? restsToComplete(beats.slice(0, start)) : [];

/** How many beats make way for the written ones within a time, and the rests for what these don't need of it. */
function makeWay(
  beats: Beats,
  start: number,
  time: number,
  written: Beats,
): { readonly removed: number; readonly rests: Beats } {
  let covered = 0;
  let end = start;
  for (; end < beats.length && covered < time - TICK_TOLERANCE; end += 1)
    covered += beatDurationTicks(beats[end]!);
  const left = covered - sumOf(written);
  const ahead = [...beats.slice(0, start), ...written];
  const rests = left > TICK_TOLERANCE ? restsBehind(ahead, left, beats[end - 1]!.tuplet) : [];
  return { removed: end - start, rests };
}

/** Rests that last so long, in the tuplet that was partly covered. Behind a part of a tuplet, the rest of it comes first. */
function restsBehind(ahead: Beats, ticks: number, covered: Tuplet | undefined): Beats {
  const rests = restsLasting(ticks, covered);
  if (rests) return rests;
  const lacking = restsToComplete(ahead);
  const left = ticks - sumOf(lacking);
  if (left < -TICK_TOLERANCE) return restsLasting(ticks, ahead.at(-1)!.tuplet) ?? [];
  return [...lacking, ...restsToFillBar(-left).map(createRestBeat)];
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
