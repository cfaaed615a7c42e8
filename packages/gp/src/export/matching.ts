import {
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  isBassTrack,
  type NoteModel,
  noteIdentityKey,
  remember,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";

/**
 * Finds for each of the new entries the old one that it was: as many equal ones as possible in their order,
 * and between them the others one by one. Undefined for an entry that is new.
 */
export function align<Entry>(
  entries: readonly Entry[],
  old: readonly Entry[],
): readonly (number | undefined)[] {
  const result: (number | undefined)[] = entries.map(() => undefined);
  const shorter = Math.min(entries.length, old.length);
  let start = 0;
  while (start < shorter && entries[start] === old[start]) start += 1;
  let tail = 0;
  while (tail < shorter - start && entries.at(-1 - tail) === old.at(-1 - tail)) tail += 1;

  const equal: [index: number, oldIndex: number][] = Array.from({ length: start }, (_, index) => [
    index,
    index,
  ]);
  equal.push(
    ...longestCommon(entries.slice(start, entries.length - tail), old.slice(start, old.length - tail), start),
  );
  // The last pair lies behind both ends, so that what is left before it gets paired as well.
  for (let back = tail; back >= 0; back -= 1) equal.push([entries.length - back, old.length - back]);

  let next = 0;
  let oldNext = 0;
  for (const [index, oldIndex] of equal) {
    while (next < index && oldNext < oldIndex) result[next++] = oldNext++;
    if (index < entries.length) result[index] = oldIndex;
    next = index + 1;
    oldNext = oldIndex + 1;
  }
  return result;
}

/** More comparisons than this aren't worth their time: what lies between the equal ends is paired in order. */
const MAX_COMPARISONS = 4_000_000;

/** The pairs of the longest common subsequence, their indexes counted from `offset`. */
function longestCommon<Entry>(
  entries: readonly Entry[],
  old: readonly Entry[],
  offset: number,
): readonly [number, number][] {
  const width = old.length + 1;
  if (entries.length * old.length > MAX_COMPARISONS) return [];
  // lengths[index * width + oldIndex]: of the longest common subsequence from there on.
  const lengths = new Uint16Array((entries.length + 1) * width);
  for (let index = entries.length - 1; index >= 0; index -= 1) {
    for (let oldIndex = old.length - 1; oldIndex >= 0; oldIndex -= 1) {
      const at = index * width + oldIndex;
      lengths[at] =
        entries[index] === old[oldIndex]
          ? lengths[at + width + 1]! + 1
          : Math.max(lengths[at + width]!, lengths[at + 1]!);
    }
  }
  const pairs: [number, number][] = [];
  for (let index = 0, oldIndex = 0; index < entries.length && oldIndex < old.length; ) {
    const at = index * width + oldIndex;
    if (entries[index] === old[oldIndex]) pairs.push([offset + index++, offset + oldIndex++]);
    else if (lengths[at + width]! >= lengths[at + 1]!) index += 1;
    else oldIndex += 1;
  }
  return pairs;
}

/*
 * What music is recognised by when a song is compared with the file that it came from: where its notes are and
 * how long they last, whatever else was changed about them.
 */

export const noteKey = (note: NoteModel | GraceNoteModel): string =>
  `${noteIdentityKey(note as NoteModel)}:${note.fret ?? ""}`;

const notesKey = (notes: readonly (NoteModel | GraceNoteModel)[]): string => notes.map(noteKey).join(",");

export const beatKey = ({ dots, duration, grace, notes }: BeatModel): string =>
  `${graceStepsOf(grace).map(notesKey).join("/")}>${duration}${dots ?? ""} ${notesKey(notes)}`;

export const barKey = remember(({ voices }: BarModel): string =>
  voices.map(({ beats }) => beats.map(beatKey).join(" ")).join("|"),
);

/** The staves of one instrument. */
export type Staves = readonly TrackModel[];

/** What makes two instruments the same, from certain to likely. The kinds of their staves must always agree. */
const LIKENESSES: readonly ((staves: Staves) => string)[] = [
  (staves) => JSON.stringify([soundOf(staves), staves.map(({ bars }) => bars.map(barKey))]),
  soundOf,
  ([head]) => head!.name,
  ([head]) => String(isBassTrack(head!)),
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
  const match = (index: number, source: number): void => {
    matches[index] = source;
    free.delete(source);
  };
  for (const likeness of LIKENESSES) {
    const keyOf = (staves: Staves): string => `${staves.map(trackKind).join()} ${likeness(staves)}`;
    const known = new Map([...free].map((index) => [index, keyOf(before[index]!)]));
    const missing = [...instruments.keys()].filter((index) => matches[index] === undefined);
    const keys = new Map(missing.map((index) => [index, keyOf(instruments[index]!)]));
    // An instrument that plays what another one plays, too, is still the one at its place.
    for (const [index, key] of keys) if (free.has(index) && known.get(index) === key) match(index, index);
    for (const [index, key] of keys) {
      const source = [...free].find((candidate) => known.get(candidate) === key);
      if (matches[index] === undefined && source !== undefined) match(index, source);
    }
  }
  return matches;
}
