import {
  type BarModel,
  type BeatModel,
  beatStarts,
  type CursorPosition,
  collapseTo,
  createRestBar,
  type EditCommand,
  type SongModel,
  updateBar,
} from "@quavrelle/model";
import { createCapacityResolver, lengthenSong } from "../../editing/index.ts";
import { fillBar, type PlacedTakeNote } from "./take-bars.ts";

/**
 * Writes a take into one voice, from the start of the cursor's bar on and over what stands there; the song grows as
 * it must. The cursor goes to where the take ends. Does not apply without notes.
 */
export const recordTakeCommand =
  (notes: readonly PlacedTakeNote[], cursor: CursorPosition): EditCommand =>
  ({ model }) => {
    const { trackIndex, barIndex: startBar, voiceIndex } = cursor;
    const bars = takeBars(model, startBar, notes);
    if (bars.length === 0 || !model.tracks[trackIndex]) return null;
    const capacityOf = createCapacityResolver(model);
    const written = bars.reduce(
      (song, beats, index) =>
        updateBar(song, { trackIndex, barIndex: startBar + index }, (bar) =>
          withVoice(bar, voiceIndex, beats, capacityOf(startBar + index)),
        ),
      lengthenSong(model, startBar + bars.length),
    );
    return {
      model: written,
      selection: collapseTo(cursorAfter(written, cursor, bars, notes)),
      label: "command.recordTake",
    };
  };

/** How many bars the take covers. */
export const takeBarCount = (song: SongModel, startBar: number, notes: readonly PlacedTakeNote[]): number =>
  takeBars(song, startBar, notes).length;

function takeBars(
  song: SongModel,
  startBar: number,
  notes: readonly PlacedTakeNote[],
): readonly (readonly BeatModel[])[] {
  const capacityOf = createCapacityResolver(song);
  const end = notes.at(-1)?.endTick ?? 0;
  const bars: (readonly BeatModel[])[] = [];
  for (let start = 0; start < end; ) {
    const capacity = capacityOf(startBar + bars.length);
    bars.push(fillBar(notes, start, capacity));
    start += capacity;
  }
  return bars;
}

/** Voices that the bar lacks before it are filled with rests. */
function withVoice(
  bar: BarModel,
  voiceIndex: number,
  beats: readonly BeatModel[],
  capacity: number,
): BarModel {
  const voices = [...bar.voices];
  while (voices.length <= voiceIndex) voices.push(...createRestBar(capacity).voices);
  voices[voiceIndex] = { ...voices[voiceIndex], beats };
  return { ...bar, voices };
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
  const rest = beatStarts({ beats }).indexOf(notes.at(-1)!.endTick - start);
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
