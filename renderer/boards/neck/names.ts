import { midiToneName, stringTuningOf, type TunedStrings } from "@quavrelle/model";

/** Names what sounds at a fret, the capo counted as the staff counts it; empty without such a string. */
export function positionLabel(source: TunedStrings, string: number, fret: number): string {
  const open = stringTuningOf(source, string);
  return open === undefined ? "" : midiToneName(open + fret);
}

export const openStringLabel = (source: TunedStrings, string: number): string =>
  positionLabel(source, string, 0);
