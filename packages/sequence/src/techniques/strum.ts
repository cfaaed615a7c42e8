import type { BeatModel, NoteModel } from "@quavrelle/model";

/** How much later than the first string each string is struck, in ticks. */
type StrumOffsets = ReadonlyMap<number, number>;

const SLOW_STRUM_TICKS = 60;
export const NO_OFFSETS: StrumOffsets = new Map();

/** Spreads the beat's strings over so many ticks, down from the lowest-sounding string or up from the highest. */
export function strumOffsets(beat: BeatModel, isDown: boolean, spreadTicks: number): StrumOffsets {
  const strings = beat.notes
    .flatMap(({ string, tiedToPrevious }) => (string === undefined || tiedToPrevious ? [] : [string]))
    .sort((a, b) => (isDown ? b - a : a - b));
  const step = strings.length > 1 ? Math.floor(spreadTicks / (strings.length - 1)) : 0;
  return new Map(strings.map((string, index) => [string, index * step]));
}

/** The strum written at the beat; only a slow one is heard as such. */
export function brushOffsets(beat: BeatModel): StrumOffsets {
  if (beat.strum?.speed !== "slow") return NO_OFFSETS;
  const { direction } = beat.strum;
  return strumOffsets(beat, direction === "down" || direction === "arpeggioDown", SLOW_STRUM_TICKS);
}

export const offsetOf = (offsets: StrumOffsets, { string }: NoteModel): number =>
  string === undefined ? 0 : (offsets.get(string) ?? 0);
