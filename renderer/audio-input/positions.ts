import {
  type CursorPosition,
  getBeat,
  isStringNote,
  prevBeat,
  type SongModel,
  stringTuningOf,
  type TrackModel,
} from "@quavrelle/model";
import { type StringStiffness, soundingInharmonicity, stringSetupOf } from "./guitars.ts";

/** A place on the neck; the fret counts from the capo, as in the tablature. */
export interface FretPosition {
  readonly string: number;
  readonly fret: number;
}

export interface ChoiceOfPosition {
  /** Where the hand is. */
  readonly string: number;
  readonly previousFret?: number | undefined;
  readonly stiffness?: StringStiffness | undefined;
  readonly measuredB?: number | undefined;
}

const MAX_FRET = 24;

/** To go on to the next string is as much as so many frets. */
const STRING_WEIGHT = 2.5;

/** How far a measured string may be from what is expected, and how far from the best of several; as logarithms. */
const MAX_MISMATCH = 0.7;
const MISMATCH_BAND = 0.25;

/** Where a pitch was most likely played: what the string's sound allows, nearest to the hand. Null for nowhere. */
export function choosePosition(
  midi: number,
  track: TrackModel,
  { string, previousFret, stiffness, measuredB }: ChoiceOfPosition,
): FretPosition | null {
  const all = positionsForPitch(midi, track);
  const sounding = stiffness && measuredB ? plausibleByStiffness(all, track, stiffness, measuredB) : all;
  const costOf = (position: FretPosition) =>
    Math.abs(position.fret - (previousFret ?? position.fret)) +
    STRING_WEIGHT * Math.abs(position.string - string);
  return sounding.reduce<FretPosition | null>(
    (best, position) => (best && costOf(best) <= costOf(position) ? best : position),
    null,
  );
}

/** The positions at which a string sounds about as stiff as was measured; all of them when none does. */
function plausibleByStiffness(
  positions: readonly FretPosition[],
  track: TrackModel,
  stiffness: StringStiffness,
  measuredB: number,
): readonly FretPosition[] {
  const setup = stringSetupOf(track);
  const mismatches = positions.map(({ string, fret }) => {
    const expected = setup && soundingInharmonicity(stiffness, string, fret, setup);
    return expected ? Math.abs(Math.log(measuredB / expected)) : Number.POSITIVE_INFINITY;
  });
  const least = Math.min(...mismatches);
  if (least > MAX_MISMATCH) return positions;
  return positions.filter((_, index) => mismatches[index]! <= least + MISMATCH_BAND);
}

/** The fret nearest to the cursor's string in the last beat before it that has one. */
export function previousFretOf(song: SongModel, focus: CursorPosition): number | undefined {
  for (let place = prevBeat(song, focus); place; place = prevBeat(song, place)) {
    const notes = getBeat(song, place)?.notes.filter(isStringNote) ?? [];
    const distance = (string: number) => Math.abs(string - focus.string);
    const [nearest] = notes.toSorted(
      (a, b) => distance(a.string) - distance(b.string) || a.string - b.string,
    );
    if (nearest) return nearest.fret;
  }
  return undefined;
}

/** Where a pitch can be played, string 1 first. */
export const positionsForPitch = (midi: number, track: TrackModel): readonly FretPosition[] =>
  stringsOf(track)
    .map((string) => ({ string, fret: midi - openStringPitch(string, track)! }))
    .filter(({ fret }) => fret >= 0 && fret <= MAX_FRET);

/** What an open string sounds with the capo. Null for a string that the track lacks. */
export function openStringPitch(string: number, track: TrackModel): number | null {
  const open = stringTuningOf(track, string);
  return open === undefined ? null : open - (track.transposition ?? 0);
}

/** Null without strings. */
export function lowestCapturableMidi(track: TrackModel): number | null {
  const pitches = stringsOf(track).map((string) => openStringPitch(string, track)!);
  return pitches.length > 0 ? Math.min(...pitches) : null;
}

const stringsOf = (track: TrackModel): readonly number[] =>
  Array.from({ length: track.tuning?.length ?? 0 }, (_, index) => index + 1);
