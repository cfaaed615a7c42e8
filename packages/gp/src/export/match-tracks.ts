import { type TrackModel, trackKind } from "@quavrelle/model";
import { barKey } from "./identity.ts";

/** The staves of one instrument. */
export type Staves = readonly TrackModel[];

/** What makes two instruments the same, from certain to likely. The kinds of their staves must always agree. */
const LIKENESSES: readonly ((staves: Staves) => string)[] = [
  (staves) => JSON.stringify([soundOf(staves), staves.map(({ bars }) => bars.map(barKey))]),
  soundOf,
  ([head]) => head!.name,
  () => "",
];

function soundOf(staves: Staves): string {
  return JSON.stringify(staves.map(({ midiProgram, name, tuning }) => [name, midiProgram, tuning]));
}

/**
 * Finds for each instrument the one that it was in the file: tracks may have been moved, added and taken away
 * since, and each must keep its own sounds. Undefined for a new instrument.
 */
export function matchTracks(
  instruments: readonly Staves[],
  before: readonly Staves[],
): readonly (number | undefined)[] {
  const matches: (number | undefined)[] = instruments.map(() => undefined);
  const free = new Set(before.keys());
  for (const likeness of LIKENESSES) {
    const keyOf = (staves: Staves): string => `${staves.map(trackKind).join()} ${likeness(staves)}`;
    const keys = new Map([...free].map((index) => [index, keyOf(before[index]!)]));
    instruments.forEach((staves, index) => {
      if (matches[index] !== undefined || free.size === 0) return;
      const key = keyOf(staves);
      const alike = [...free].filter((candidate) => keys.get(candidate) === key);
      const match = alike.includes(index) ? index : alike[0];
      if (match === undefined) return;
      matches[index] = match;
      free.delete(match);
    });
  }
  return matches;
}
