import type { BarModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import type { SongModel } from "../records/song.ts";
import { restsToFillBar } from "../time/durations.ts";
import type { NoteValue } from "../time/ticks.ts";
import { compact } from "./compact.ts";

/** Lowest string first. */
export const STANDARD_GUITAR_TUNING: readonly number[] = Object.freeze([40, 45, 50, 55, 59, 64]);

export const createEmptyMasterBar = (): MasterBarModel => ({});

export const createRestBeat = (duration: NoteValue): BeatModel => ({ duration, isRest: true, notes: [] });

/** One voice of the rests that fill so many ticks; a whole rest when no length is given or nothing fits. */
export function createRestBar(capacityTicks?: number): BarModel {
  const values = capacityTicks === undefined ? [] : restsToFillBar(-capacityTicks);
  return { voices: [{ beats: (values.length > 0 ? values : (["whole"] as const)).map(createRestBeat) }] };
}

/** A bar of rests that keeps the clef of the one before it. */
export function createFollowingBar(previous?: BarModel, capacityTicks?: number): BarModel {
  return compact<BarModel>({
    ...createRestBar(capacityTicks),
    clef: previous?.clef,
    clefOttava: previous?.clefOttava,
  });
}

interface EmptySongOptions {
  readonly title?: string;
  readonly tempoBpm?: number;
  readonly trackName?: string;
  readonly midiProgram?: number;
  readonly tuning?: readonly number[];
}

/** A song of one bar's rest for one string track, a guitar unless the options say otherwise. */
export function createEmptySong({
  title = "Untitled Song",
  tempoBpm = 120,
  trackName = "Guitar",
  midiProgram = 25,
  tuning = STANDARD_GUITAR_TUNING,
}: EmptySongOptions = {}): SongModel {
  return {
    title,
    tempoBpm,
    masterBars: [createEmptyMasterBar()],
    tracks: [{ name: trackName, midiProgram, tuning: [...tuning], bars: [createRestBar()] }],
  };
}
