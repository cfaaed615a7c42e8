import {
  type BarModel,
  type BeatModel,
  beatStarts,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  compact,
  createRestBar,
  durationTicks,
  dynamicsOfNewNote,
  type EditCommand,
  NOTE_VALUES,
  type NoteValue,
  type SongModel,
  singleDuration,
  TICKS_PER_QUARTER,
  type TimeSignature,
  updateBar,
  voiceAt,
  type WrittenLength,
  withField,
} from "@quavrelle/model";
import {
  createCapacityResolver,
  createSignatureResolver,
  groupTicks,
  lengthenSong,
  restsBehind,
  spliceBeats,
} from "../../editing/index.ts";
import { RECORDING_SPEEDS, type RecordingGrid } from "../audio-input-store.ts";
import type { RecordedTake, TakeOnset } from "../input-stores.ts";
import type { FretPosition } from "../positions.ts";

/** A note on the grid, in ticks from the downbeat. */
interface QuantizedTakeNote extends Omit<TakeOnset, "time"> {
  readonly startTick: number;
  readonly endTick: number;
  /** Until when it was surely held. As the last note it takes no bar that begins later, since music may stand there. */
  readonly heldTick: number;
}

export const GRID_TICKS: Readonly<Record<RecordingGrid, number>> = {
  quarter: TICKS_PER_QUARTER,
  eighth: TICKS_PER_QUARTER / 2,
  sixteenth: TICKS_PER_QUARTER / 4,
};

/** Where notes follow each other faster, not all are heard, least of all the same one again. */
const SHORTEST_STEP_SECONDS = 0.125;

/** The fastest speed at which every line of the grid can have a note; the slowest one where none is slow enough. */
export function hearableSpeed(bpm: number, grid: RecordingGrid): number {
  const stepSeconds = (60 / bpm) * (GRID_TICKS[grid] / TICKS_PER_QUARTER);
  return Math.max(
    Math.min(...RECORDING_SPEEDS),
    ...RECORDING_SPEEDS.filter((speed) => stepSeconds / speed >= SHORTEST_STEP_SECONDS),
  );
}

/** Hands don't leave the strings right on a bar line, but so much later, or a quarter note. */
const RELEASE_SECONDS = 0.75;

/**
 * Moves every note to the nearest line of the grid; of several that land on one, the first stays. A note lasts until
 * the strings fall silent or the next one begins, and one step at least. What was played before the downbeat is left
 * out, unless it belongs there.
 */
export function quantizeTake(
  { onsets, silences, stoppedAt }: RecordedTake,
  { secondsPerQuarter, gridTicks }: { readonly secondsPerQuarter: number; readonly gridTicks: number },
): readonly QuantizedTakeNote[] {
  const ticksAt = (time: number) => (time / secondsPerQuarter) * TICKS_PER_QUARTER;
  const snap = (time: number) => Math.round(ticksAt(time) / gridTicks) * gridTicks + 0;
  const kept = onsets
    .toSorted((a, b) => a.time - b.time)
    .map((onset) => ({ ...onset, startTick: snap(onset.time) }))
    .filter(({ startTick }, index, all) => startTick >= 0 && all[index - 1]?.startTick !== startTick);
  return kept.map(({ time, ...note }, index) => {
    const next = kept[index + 1];
    const silence = silences.find((moment) => moment > time && (!next || moment < next.time));
    const end = silence === undefined ? (next?.startTick ?? snap(stoppedAt)) : snap(silence);
    // What rings on doesn't tell how long it was meant.
    const heldUntil = silence === undefined ? time : silence - Math.max(secondsPerQuarter, RELEASE_SECONDS);
    return {
      ...note,
      endTick: Math.max(note.startTick + gridTicks, end),
      heldTick: Math.max(note.startTick, ticksAt(heldUntil)),
    };
  });
}

/** A note with its place on the neck; null where the instrument has none: it is written as a rest. */
interface PlacedTakeNote extends QuantizedTakeNote {
  readonly place: FretPosition | null;
}

/**
 * Writes a take into one voice, from the start of the cursor's bar on and over what stands there, as loud as the notes
 * before; the song grows as it must. The cursor goes to where the take ends. Does not apply without a note that the
 * instrument has.
 */
export const recordTakeCommand =
  (notes: readonly PlacedTakeNote[], cursor: CursorPosition): EditCommand =>
  ({ model }) => {
    const { trackIndex, barIndex: startBar, voiceIndex } = cursor;
    const bars = takeBars(model, startBar, notes);
    if (bars.length === 0 || !model.tracks[trackIndex]) return null;
    const capacityOf = createCapacityResolver(model);
    const voices = bars.map((_, index) => ({
      trackIndex,
      barIndex: startBar + index,
      voiceIndex,
      beatIndex: 0,
    }));
    const ready = voices.reduce(
      (song, voice) =>
        updateBar(song, voice, (bar) => withVoice(bar, voiceIndex, capacityOf(voice.barIndex))),
      lengthenSong(model, startBar + bars.length),
    );
    const level = dynamicsOfNewNote(ready, voices[0]!);
    const inLevel = (beat: BeatModel) => (beat.isRest ? beat : withField(beat, "dynamics", level));
    const written = voices.reduce<CommandResult>(
      (result, voice, index) =>
        spliceBeats(result, voice, voiceAt(ready, voice)!.beats.length, bars[index]!.map(inLevel)),
      { model: ready, selection: collapseTo(cursor), label: "command.recordTake" },
    );
    return { ...written, selection: collapseTo(cursorAfter(written.model, cursor, bars, notes)) };
  };

/** How many bars the take covers. */
export const takeBarCount = (song: SongModel, startBar: number, notes: readonly PlacedTakeNote[]): number =>
  takeBars(song, startBar, notes).length;

/** Up to the last note that the instrument has: what a microphone hears behind it, as clicks, takes no music. */
function takeBars(
  song: SongModel,
  startBar: number,
  notes: readonly PlacedTakeNote[],
): readonly (readonly BeatModel[])[] {
  const capacityOf = createCapacityResolver(song);
  const signatureOf = createSignatureResolver(song);
  const { heldTick } = notes.findLast(({ place }) => place) ?? { heldTick: -1 };
  const bars: (readonly BeatModel[])[] = [];
  for (let start = 0; start <= heldTick; ) {
    const barIndex = startBar + bars.length;
    const capacity = capacityOf(barIndex);
    bars.push(fillBar(notes, start, capacity, signatureOf(barIndex)));
    start += capacity;
  }
  return bars;
}

/** The beats of one bar of a take: its notes, tied where they cross a bar line, and rests between them. */
function fillBar(
  notes: readonly PlacedTakeNote[],
  start: number,
  capacity: number,
  signature: TimeSignature,
): readonly BeatModel[] {
  const end = start + capacity;
  const beats: BeatModel[] = [];
  let position = start;
  const fillTo = (tick: number, place: FretPosition | null, isTied: boolean) => {
    const ticks = tick - position;
    beats.push(
      ...(place
        ? alignedLengths(position - start, ticks, groupTicks(signature)).map((length, index) =>
            noteBeat(length, place, isTied || index > 0),
          )
        : restsBehind(beats, ticks, signature)),
    );
    position = tick;
  };
  for (const { startTick, endTick, place } of notes) {
    if (endTick <= start || startTick >= end) continue;
    fillTo(Math.max(startTick, position), null, false);
    fillTo(Math.min(endTick, end), place, startTick < start);
  }
  fillTo(end, null, false);
  return beats;
}

const noteBeat = (
  { duration, dots }: WrittenLength,
  { string, fret }: FretPosition,
  isTied: boolean,
): BeatModel =>
  compact<BeatModel>({
    duration,
    dots: dots || undefined,
    notes: [{ string, fret, ...(isTied && { tiedToPrevious: true }) }],
  });

/**
 * Note values for a length at a place in the bar: one, dotted if need be, when it begins where a note of its value
 * may; else undotted ones that show the beats. In 6/8 and its like each dotted beat is a group of its own.
 */
function alignedLengths(offset: number, ticks: number, group: number): readonly WrittenLength[] {
  const place = offset % group;
  const room = group - place;
  const single = singleDuration(ticks);
  const fits = ticks <= room || (place === 0 && ticks % group === 0);
  if (single && fits && valuesAt(place, group).includes(single.duration)) return [single];
  if (ticks > room)
    return [...alignedLengths(offset, room, group), ...alignedLengths(offset + room, ticks - room, group)];

  const lengths: WrittenLength[] = [];
  const end = place + ticks;
  for (let position = place; position < end; ) {
    const duration = valuesAt(position, group).find((value) => position + durationTicks(value) <= end);
    if (!duration) break;
    lengths.push({ duration, dots: 0 });
    position += durationTicks(duration);
  }
  return lengths;
}

/** The note values whose notes may begin there, longest first. In a group of three the last two may be one note. */
const valuesAt = (place: number, group: number): readonly NoteValue[] =>
  NOTE_VALUES.filter((value) => {
    const length = durationTicks(value);
    return place % length === 0 || (length === 2 * place && place + length === group);
  });

/** The bar with that voice, be it without beats. Those that it lacks before it are filled with rests. */
function withVoice(bar: BarModel, voiceIndex: number, capacity: number): BarModel {
  const missing = Array.from(
    { length: voiceIndex - bar.voices.length },
    () => createRestBar(capacity).voices,
  );
  const voices = [...bar.voices, ...missing.flat()];
  return voices[voiceIndex] ? bar : { ...bar, voices: [...voices, { beats: [] }] };
}

/** The rest behind the last note, or the next bar; at the end of the song the last beat. */
function cursorAfter(
  song: SongModel,
  cursor: CursorPosition,
  bars: readonly (readonly BeatModel[])[],
  notes: readonly PlacedTakeNote[],
): CursorPosition {
  const capacityOf = createCapacityResolver(song);
  const lastBar = cursor.barIndex + bars.length - 1;
  const beats = bars.at(-1)!;
  const start = bars.slice(0, -1).reduce((ticks, _, index) => ticks + capacityOf(cursor.barIndex + index), 0);
  const starts = beatStarts({ beats });
  const rest = starts.indexOf(Math.min(notes.at(-1)!.endTick - start, starts.at(-1)!));
  const { trackIndex, voiceIndex, string } = cursor;
  const at = (barIndex: number, beatIndex: number) => ({
    trackIndex,
    barIndex,
    voiceIndex,
    beatIndex,
    string,
  });
  if (rest < beats.length) return at(lastBar, rest);
  return song.masterBars[lastBar + 1] ? at(lastBar + 1, 0) : at(lastBar, beats.length - 1);
}
