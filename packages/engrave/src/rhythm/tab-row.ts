import {
  type BarModel,
  type BeatModel,
  beatStartingAt,
  beatStarts,
  singleDuration,
  type VoiceModel,
} from "@quavrelle/model";
import { type BeamGroup, staffBeatKey, type TupletGroup } from "../types/measured.ts";
import { buildBeamGroups, type Metre } from "./beams.ts";

/**
 * The rhythm of two voices as the one row of stems under a tablature, which adds up to the bar: every note lasts until
 * the next one of either voice, or until a rest that fills the time up to it.
 */
export interface TabRow {
  readonly voice: VoiceModel;
  /** By beat of the row: the one at whose frets its stem stands. */
  readonly places: readonly RowPlace[];
}

interface RowPlace {
  readonly voiceIndex: number;
  readonly beatIndex: number;
}

/** Undefined unless both voices play, and where the row would need a length that no note has. */
export function tabRowOf(bar: BarModel): TabRow | undefined {
  const voices = bar.voices.slice(0, 2);
  if (voices.length < 2 || !voices.every((voice) => voice.beats.some(isStruck))) return undefined;
  const starting = startingBeats(voices);
  const ticks = [...starting.keys()].sort((a, b) => a - b);
  const end = Math.max(...voices.map((voice) => beatStarts(voice).at(-1)!));
  const beats: BeatModel[] = [];
  const places: RowPlace[] = [];
  for (const [index, tick] of ticks.entries()) {
    const next = ticks[index + 1] ?? end;
    const here = starting.get(tick)!;
    const asLong = here.find((beat) => beat.end === next);
    const { beat, voiceIndex, beatIndex } = asLong ?? here[0]!;
    const written = asLong ? beat : lasting(next - tick, beat);
    if (!written) return undefined;
    const tremolo = [beat, ...here.map((other) => other.beat)].find(({ tremoloPicking }) => tremoloPicking);
    beats.push(tremolo ? { ...written, tremoloPicking: tremolo.tremoloPicking! } : written);
    places.push({ voiceIndex, beatIndex });
  }
  return { voice: { beats }, places };
}

interface TimedBeat extends RowPlace {
  readonly beat: BeatModel;
  readonly tick: number;
  readonly end: number;
}

/** By tick, what the row has there: the notes, or a rest during which none begins. */
function startingBeats(voices: readonly VoiceModel[]): ReadonlyMap<number, readonly TimedBeat[]> {
  const all = voices.flatMap((voice, voiceIndex) => {
    const starts = beatStarts(voice);
    return voice.beats.map((beat, beatIndex): TimedBeat => {
      return { voiceIndex, beatIndex, beat, tick: starts[beatIndex]!, end: starts[beatIndex + 1]! };
    });
  });
  const row = new Map<number, TimedBeat[]>();
  const add = (beat: TimedBeat) => row.set(beat.tick, [...(row.get(beat.tick) ?? []), beat]);
  const notes = all.filter(({ beat }) => isStruck(beat));
  for (const note of notes) add(note);
  for (const rest of all.filter(({ beat }) => !isStruck(beat)).sort((a, b) => b.tick - a.tick)) {
    const isBroken = notes.some(({ tick }) => tick >= rest.tick && tick < rest.end);
    const isLast = rest.beatIndex === voices[rest.voiceIndex]!.beats.length - 1;
    if (!isBroken && (isLast || row.has(rest.end))) add(rest);
  }
  return row;
}

/** Dead slaps are played, too, though files write them as rests. */
const isStruck = ({ isRest, deadSlapped }: BeatModel): boolean => !isRest || deadSlapped === true;

/** The beat as a plain note or rest of that length; undefined when none lasts so long. */
function lasting(ticks: number, { isRest, deadSlapped, notes }: BeatModel): BeatModel | undefined {
  const length = singleDuration(ticks);
  if (!length) return undefined;
  const { duration, dots } = length;
  return {
    duration,
    notes,
    ...(dots !== 0 && { dots }),
    ...(isRest && { isRest }),
    ...(deadSlapped && { deadSlapped }),
  };
}

/** What the row has on the stem at a beat of one of the voices; undefined where the other voice has it, or none. */
export const rowBeatAt = ({ voice, places }: TabRow, at: RowPlace): BeatModel | undefined =>
  voice.beats.find((_, index) => {
    const { voiceIndex, beatIndex } = places[index]!;
    return voiceIndex === at.voiceIndex && beatIndex === at.beatIndex;
  });

/** Its stems and beams. */
export const rowBeams = ({ voice, places }: TabRow, metre: Metre): readonly BeamGroup[] =>
  buildBeamGroups({ voices: [voice] }, metre, undefined).map((group) => ({
    ...group,
    beats: group.beats.map((stem) => ({ ...stem, ...places[stem.beatIndex]! })),
  }));

/** Those tuplets of a bar that the row has: others are hidden by shorter notes of the other voice. */
export function rowTuplets({ voice }: TabRow, tuplets: readonly TupletGroup[]): readonly TupletGroup[] {
  return tuplets.filter(({ beats, numerator, denominator }) =>
    beats.every(({ tick }) => {
      const tuplet = beatStartingAt(voice, tick)?.tuplet;
      return tuplet?.numerator === numerator && tuplet.denominator === denominator;
    }),
  );
}

/** The dots of its notes, by `staffBeatKey`. */
export const rowDots = ({ voice, places }: TabRow): ReadonlyMap<string, number> =>
  new Map(
    places.map((place, index) => [
      staffBeatKey(place.voiceIndex, place.beatIndex),
      voice.beats[index]!.dots ?? 0,
    ]),
  );
